import { settings } from '../platform/settings';
import '../ui/Button.css';
import { Card } from '../ui/Card';
import { Heading } from './Heading';

interface NeedsDesktopProps {
  eyebrow: string;
  title: string;
  intro?: string;
  what: string;
  why: string;
  /** Words of the link to the app. */
  download?: string;
}

/** Browsers and phones can't run these services. */
export function NeedsDesktop({ eyebrow, title, intro, what, why, download }: NeedsDesktopProps) {
  return (
    <main className="page">
      <div className="narrow stack">
        <Heading eyebrow={eyebrow} title={title} intro={intro} />
        <Card>
          <h2 className="title">{what}</h2>
          <p className="quiet">{why}</p>
          {download && settings.downloads && (
            <a className="btn" href={settings.downloads} target="_blank" rel="noreferrer">
              {download}
            </a>
          )}
        </Card>
      </div>
    </main>
  );
}
