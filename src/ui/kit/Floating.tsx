// What floats, each in a frame of its own: /kit.html?show=sheet
import ChevronDown from 'lucide-react/icons/chevron-down';
import Globe from 'lucide-react/icons/globe';
import LayoutGrid from 'lucide-react/icons/layout-grid';
import MonitorSmartphone from 'lucide-react/icons/monitor-smartphone';
import Pickaxe from 'lucide-react/icons/pickaxe';
import Server from 'lucide-react/icons/server';
import Settings from 'lucide-react/icons/settings';
import ShieldAlert from 'lucide-react/icons/shield-alert';
import Wallet from 'lucide-react/icons/wallet-cards';
import { useEffect } from 'react';
import { replaceClock } from '../../platform/clock';
import { TestClock } from '../../platform/testClock';
import { AmountField } from '../AmountField';
import { Badge } from '../Badge';
import { Button } from '../Button';
import { ConfirmDialog } from '../ConfirmDialog';
import { Hint, TextArea } from '../Field';
import { Icon } from '../Icon';
import { LanguageButton } from '../LanguagePicker';
import { LinkButton } from '../LinkButton';
import { Nav, NavItem } from '../Nav';
import { Rows, SettingsRow } from '../Rows';
import { Sheet } from '../Sheet';
import { useToast } from '../Toasts';
import { Pick, TopLine } from '../TopLine';
import { k } from './words';

const nothing = () => {};

const VIEWS: Partial<Record<string, () => React.ReactNode>> = {
  dialog: KitDialog,
  toasts: KitToasts,
  sheet: KitSheet,
  navigation: () => <KitShell />,
  desktop: () => <KitShell desktop />,
};

export function Floating({ show }: { show: string }) {
  const View = VIEWS[show];
  return View ? <View /> : null;
}

function KitDialog() {
  return (
    <ConfirmDialog
      title={k('Remove Marta Keller?')}
      body={k(
        'Only the name is forgotten — any payments you made are untouched, and the address itself stays in your history.',
      )}
      confirmLabel={k('Remove')}
      danger
      onConfirm={nothing}
      onCancel={nothing}
    />
  );
}

function KitToasts() {
  const toast = useToast();
  useEffect(() => {
    replaceClock(new TestClock()); // time stands still, so that they stay
    toast.show('good', k('Received 44 VESH'));
    toast.show('info', k('Clipboard is empty'), k('Copy the address first, then tap Paste.'));
    toast.show('bad', k('Could not export the CSV on this device.'));
  }, [toast]);
  return null;
}

function KitSheet() {
  const foot = (
    <>
      <p className="note">{k('+ 0.03 fee = 45.03 total')}</p>
      <Button kind="primary">{k('Review payment')}</Button>
    </>
  );
  const subtitle = (
    <>
      <bdi className="num">1240.5073</bdi> {k('spendable')} · <bdi className="num">$513.94</bdi>
    </>
  );
  return (
    <Sheet title={k('Send')} subtitle={subtitle} closeLabel={k('Close')} onClose={nothing} foot={foot}>
      <div className="stack stack-close">
        <TextArea
          label={k('Recipient')}
          helpers={
            <>
              <LinkButton>{k('Scan')}</LinkButton>
              <LinkButton>{k('Paste')}</LinkButton>
            </>
          }
          code
          valid
          value="vesh:qx3m9t7k2vwr8cfp0zj5nyd4gls6ahe2u7mx9qkt3vwp8rjc5zn0yfd6lgs4aheu2m7xxh4d8zp"
          onChange={nothing}
          hint={
            <Hint tone="ok">
              {k('Paying')} <b>Marta Keller</b> {k('from your contacts.')}
            </Hint>
          }
        />
        <div className="helpers">
          <LinkButton>{k('Choose a contact')}</LinkButton>
        </div>
      </div>
      <AmountField
        label={k('Amount')}
        helpers={<LinkButton>{k('Max')}</LinkButton>}
        value="45"
        onChange={nothing}
        hint={
          <Hint>
            <bdi className="num">≈ $18.64</bdi>
          </Hint>
        }
      />
      <div className="stack stack-close">
        <Rows>
          <SettingsRow title={k('Network fee')} summary={k('Automatic')}>
            {null}
          </SettingsRow>
        </Rows>
        <div>
          <LinkButton>{k('+ Add a private note')}</LinkButton>
        </div>
      </div>
    </Sheet>
  );
}

function KitShell({ desktop = false }: { desktop?: boolean }) {
  const items = desktop
    ? ([
        [Wallet, 'Wallet'],
        [Server, 'Node'],
        [Pickaxe, 'Mine'],
        [Globe, 'Explore'],
        [LayoutGrid, 'Services'],
        [MonitorSmartphone, 'Host'],
      ] as const)
    : ([
        [Wallet, 'Wallet'],
        [Globe, 'Explore'],
        [LayoutGrid, 'Services'],
        [Settings, 'Settings'],
      ] as const);
  return (
    <div className="shell" style={{ minBlockSize: desktop ? undefined : 0 }}>
      <Nav label={k(desktop ? 'Main, wide' : 'Main')} homeLabel={k('VESH wallet home')} foot={desktop && <Badge>v1.0.52</Badge>}>
        {items.map(([icon, name], place) => (
          <NavItem key={name} icon={icon} href="#/" current={place === 0}>
            {k(name)}
          </NavItem>
        ))}
      </Nav>
      <TopLine
        aria-label={k(desktop ? 'Top line, wide' : 'Top line')}
        start={
          <Pick icon={ChevronDown} title={k('Switch wallet')}>
            {k('Main wallet')}
          </Pick>
        }
      >
        <p className="pick pick-quiet wide-only" role="note">
          <Icon of={ShieldAlert} />
          <span>
            {k('Browser wallet.')}{' '}
            <a className="link" href="#/">
              {k('Get the safer app')}
            </a>
          </span>
        </p>
        <Pick quiet aria-label={k('Connection: Public service')}>
          {k('Public service')}
        </Pick>
        <LanguageButton compact />
      </TopLine>
    </div>
  );
}
