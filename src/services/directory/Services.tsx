// Services around the coin: wallets, pools, tools for builders.
import type { LucideIcon } from 'lucide-react';
import Book from 'lucide-react/icons/book-open';
import Bot from 'lucide-react/icons/bot';
import Code from 'lucide-react/icons/code-xml';
import CreditCard from 'lucide-react/icons/credit-card';
import FileKey from 'lucide-react/icons/file-key';
import Git from 'lucide-react/icons/git-branch';
import Pickaxe from 'lucide-react/icons/pickaxe';
import Search from 'lucide-react/icons/search';
import Server from 'lucide-react/icons/server';
import Terminal from 'lucide-react/icons/terminal';
import Users from 'lucide-react/icons/users';
import Wallet from 'lucide-react/icons/wallet';
import { useEffect, useState } from 'react';
import '../../i18n/en/pages';
import '../../i18n/en/start';
import { type MessageKey, useT } from '../../i18n/translate';
import { isDesktop } from '../../platform/platformKind';
import '../../ui/Chips.css';
import { Empty } from '../../ui/Empty';
import { Icon } from '../../ui/Icon';
import '../../ui/LinkButton.css';
import { navigate, screenExists, useRoute } from '../../ui/route';
import { CATEGORIES, type ServiceCategory, type ServiceEntry } from './directoryDocument';
import { type Chip, chosenChip, mergeServices, routeOf, servicesOf } from './directoryModel';
import './Services.css';
import { fetchServicesDirectory, readCachedServices } from './servicesDirectory';

const CHIPS: Record<Chip, MessageKey> = {
  all: 'services.catAll',
  store: 'services.catStore',
  use: 'services.catUse',
  earn: 'services.catEarn',
  verify: 'services.catVerify',
  build: 'services.catBuild',
};
const CHIP_ORDER: readonly Chip[] = ['all', ...CATEGORIES];

const CATEGORY_WORDS: Record<ServiceCategory, MessageKey> = {
  store: 'services.categoryStore',
  use: 'services.categoryUse',
  earn: 'services.categoryEarn',
  verify: 'services.categoryVerify',
  build: 'services.categoryBuild',
};

const STATUS_WORDS: Record<ServiceEntry['status'], MessageKey> = {
  Live: 'services.statusLive',
  Testing: 'services.statusTesting',
  'Developer preview': 'services.statusDeveloperPreview',
  Available: 'services.statusAvailable',
  Published: 'services.statusPublished',
  Open: 'services.statusOpen',
};

const ICONS: Record<ServiceEntry['icon'], LucideIcon> = {
  bot: Bot,
  book: Book,
  code: Code,
  'credit-card': CreditCard,
  'file-key': FileKey,
  git: Git,
  pickaxe: Pickaxe,
  search: Search,
  server: Server,
  terminal: Terminal,
  users: Users,
  wallet: Wallet,
};

export function Services() {
  const t = useT();
  const { query } = useRoute();
  const around = { desktop: isDesktop(), exists: screenExists };
  const services = mergeServices(useDirectory(), around);
  const asked = CHIP_ORDER.find((chip) => chip === query.get('filter'));
  // "All" has a plain address, and that alone means the usual category.
  const [wantsAll, setWantsAll] = useState(false);
  if (asked && wantsAll) setWantsAll(false);
  const chip = chosenChip(asked ?? (wantsAll ? 'all' : undefined), services);
  const shown = servicesOf(chip, services);

  function choose(next: Chip): void {
    setWantsAll(next === 'all');
    navigate(next === 'all' ? '/services' : `/services?filter=${next}`, { replace: true });
  }
  return (
    <main className="page">
      <h1 className="unseen">{t('mainNav.services')}</h1>
      <div className="chips chips-edge" role="group" aria-label={t('services.filterAria')}>
        {CHIP_ORDER.map((one) => (
          <button key={one} type="button" className="chip" aria-pressed={one === chip} onClick={() => choose(one)}>
            {t(CHIPS[one])} <span className="unit">{servicesOf(one, services).length}</span>
          </button>
        ))}
      </div>
      {shown.length > 0 ? (
        <div className="directory">
          {shown.map((service) => (
            <Service key={service.id} of={service} route={routeOf(service.id, around)} />
          ))}
        </div>
      ) : (
        <Empty>
          <p>{t('services.noMatching')}</p>
        </Empty>
      )}
    </main>
  );
}

/** As kept from the last time, until the newest has come. */
function useDirectory(): readonly ServiceEntry[] {
  const [services, setServices] = useState(readCachedServices);
  useEffect(() => {
    fetchServicesDirectory().then(setServices, () => {}); // the list is good enough
  }, []);
  return services;
}

function Service({ of: service, route }: { of: ServiceEntry; route: string | undefined }) {
  const t = useT();
  const { name, description, categories, status, tags, action, href, icon, secondary = [] } = service;
  const [onward, outward] = document.dir === 'rtl' ? ['←', '↖'] : ['→', '↗'];
  const outside = { target: '_blank', rel: 'noreferrer' };
  return (
    <article className="entry">
      <p className="label">
        <Icon of={ICONS[icon]} />
        <span>{categories.map((category) => t(CATEGORY_WORDS[category])).join(' · ')}</span>
        <span>{t(STATUS_WORDS[status])}</span>
      </p>
      <h2>{name}</h2>
      <p className="note">{description}</p>
      <p className="tags">{tags.join(' · ')}</p>
      <span className="helpers">
        <a className="link" {...(route ? { href: `#${route}` } : { href, ...outside })}>
          {`${action} ${onward}`}
        </a>
        {secondary.map((link) => (
          <a key={`${link.label} ${link.href}`} className="link" href={link.href} {...outside}>
            {`${link.label} ${outward}`}
          </a>
        ))}
      </span>
    </article>
  );
}
