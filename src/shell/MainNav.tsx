import type { LucideIcon } from 'lucide-react';
import Compass from 'lucide-react/icons/globe';
import Grid from 'lucide-react/icons/layout-grid';
import House from 'lucide-react/icons/house';
import Pickaxe from 'lucide-react/icons/pickaxe';
import Server from 'lucide-react/icons/server';
import Gear from 'lucide-react/icons/settings';
import Wallet from 'lucide-react/icons/wallet-cards';
import { type ReactNode, useEffect } from 'react';
import { versionLine, versionTag } from '../connection/versions';
import '../i18n/en/start';
import { useT } from '../i18n/translate';
import { isDesktop } from '../platform/platformKind';
import { Badge } from '../ui/Badge';
import { Nav, NavItem } from '../ui/Nav';
import { navigate, useRoute } from '../ui/route';
import { isCurrent, type NavEntry, shortcut } from './navModel';

const ICONS: Record<string, LucideIcon> = {
  '/': Wallet,
  '/node': Server,
  '/mine': Pickaxe,
  '/explore': Compass,
  '/services': Grid,
  '/self-host': House,
  '/settings': Gear,
};

/** The frame of all screens. */
export function MainNav({ entries, children }: { entries: readonly NavEntry[]; children: ReactNode }) {
  const t = useT();
  const { path, query } = useRoute();
  const desktop = isDesktop();
  const address = `${path}?${query}`;

  useEffect(() => {
    window.scrollTo(0, 0);
  }, [address]);
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      const entry = shortcut(entries, event);
      if (!entry) return;
      event.preventDefault();
      navigate(entry.path);
    };
    document.addEventListener('keydown', press);
    return () => document.removeEventListener('keydown', press);
  }, [entries]);

  const foot = desktop && (
    <Badge>
      <span title={versionLine()} aria-label={versionLine()}>
        {versionTag()}
      </span>
    </Badge>
  );
  return (
    <div className="shell">
      <Nav label={t('mainNav.mainAria')} homeLabel={t('mainNav.homeAria')} foot={foot}>
        {entries.map((entry, place) => {
          const label = t(entry.label);
          return (
            <NavItem
              key={entry.path}
              icon={ICONS[entry.path]!}
              href={`#${entry.path}`}
              title={desktop ? t('mainNav.tabShortcut', { label, n: place + 1 }) : label}
              current={isCurrent(entry.path, path)}
              onClick={(event) => {
                if (path !== '/' || entry.path !== '/') return;
                event.preventDefault(); // the address stays, but its tools may stand in the wallet's place
                navigate('/?tab=history', { replace: true });
              }}
              data-diag={`nav-${entry.path.slice(1) || 'wallet'}`}
            >
              {label}
            </NavItem>
          );
        })}
      </Nav>
      {children}
    </div>
  );
}
