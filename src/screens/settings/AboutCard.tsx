import { BUILD_STAMP, platformLabel, versionLine, versionTag } from '../../connection/versions';
import '../../i18n/en/app-settings';
import { useT } from '../../i18n/translate';
import { settings } from '../../platform/settings';
import { CopyButton } from '../../ui/CopyButton';

export function AboutCard() {
  const t = useT();
  const links = [
    { name: t('aboutCard.sourceCode'), url: settings.sourceCode },
    { name: t('aboutCard.explorer'), url: settings.explorerSite },
  ].filter(({ url }) => url);
  return (
    <div className="stack">
      <div>
        <div className="between">
          <span>
            <b dir="ltr">{versionTag()}</b> · {platformLabel()}
          </span>
          <CopyButton text={versionLine()} labels={[t('aboutCard.copyVersion'), t('aboutCard.copied')]} />
        </div>
        {BUILD_STAMP && <p className="note">{t('aboutCard.built', { built: BUILD_STAMP })}</p>}
      </div>
      <p className="note">{t('aboutCard.blurb')}</p>
      {links.length > 0 && (
        <div className="helpers">
          {links.map(({ name, url }) => (
            <a key={url} className="link" href={url} target="_blank" rel="noreferrer">
              {name}
            </a>
          ))}
        </div>
      )}
    </div>
  );
}
