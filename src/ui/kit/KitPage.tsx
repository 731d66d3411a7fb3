import Copy from 'lucide-react/icons/copy';
import Eye from 'lucide-react/icons/eye';
import Fingerprint from 'lucide-react/icons/fingerprint-pattern';
import Settings from 'lucide-react/icons/settings';
import ShieldCheck from 'lucide-react/icons/shield';
import X from 'lucide-react/icons/x';
import { type ReactNode, useState } from 'react';
import { Address } from '../Address';
import { AmountField } from '../AmountField';
import { ACCENTS, type AccentName, currentAccent, setAccent } from '../appearance';
import { Badge } from '../Badge';
import { Bone } from '../Bone';
import { Button } from '../Button';
import { Card } from '../Card';
import { Chips } from '../Chips';
import { Choice } from '../Choice';
import { Cover } from '../Cover';
import { Dial } from '../Dial';
import { Empty } from '../Empty';
import { Hint, TextArea, TextField } from '../Field';
import { Brand } from '../Gate';
import { IconButton } from '../IconButton';
import { LanguageInline } from '../LanguagePicker';
import mark from '../mark.svg?inline';
import { LinkButton } from '../LinkButton';
import { Notice } from '../Notice';
import { Pair, Pairs } from '../Pairs';
import { Avatar } from '../Person';
import { QrCode, QrWaiting } from '../QrCode';
import { Reading } from '../Reading';
import { RowButton, Rows, SettingsRow } from '../Rows';
import { Run } from '../Run';
import { Scale } from '../Scale';
import { Status } from '../Status';
import { Steps } from '../Steps';
import { Swatches } from '../Swatches';
import { Switch } from '../Switch';
import { Tab, Tabs } from '../Tabs';
import { TxRow } from '../TxRow';
import { Words } from '../Words';
import { k } from './words';

const ADDRESS = 'vesh:qp7yk4ce9nxs2wzt6mfa0vhj3rld8gu5q2nk7yxe4cs9wzp6tmf0avj3hrl8dgu5qy2kk9c7rdw';
const RECIPIENT = 'vesh:qx3m9t7k2vwr8cfp0zj5nyd4gls6ahe2u7mx9qkt3vwp8rjc5zn0yfd6lgs4aheu2m7xxh4d8zp';
const PHRASE = 'harvest copper violin orbit velvet anchor meadow window ladder pencil timber canvas'.split(' ');
const FOCUSED = { outline: '2px solid var(--ember)', outlineOffset: '2px' };
const nothing = () => {};

export function KitPage() {
  return (
    <main className="page k-page">
      <header className="stack stack-close">
        <img src={mark} width="48" height="48" alt="" />
        <h1 className="display">{k('The kit')}</h1>
        <p className="quiet k-measure">
          {k('Every component in its states. One plane, two lines, one key, and a colour for what is live.')}
        </p>
      </header>
      <Colour />
      <Type />
      <Buttons />
      <Fields />
      <Choices />
      <Readings />
      <RowsPart />
      <Notices />
      <ToCopy />
      <Part title="Floating" note="The only lighter surfaces and the only shadow.">
        <Frame title="Dialog" show="dialog" height={300} />
        <Frame title="Toasts" show="toasts" height={240} />
        <Frame title="Sheet" show="sheet" height={700} />
      </Part>
      <Part
        title="Navigation"
        note="A bar below on a phone, a rail at the start side from 900 px. The mark sits on the edge nearest the screen’s rim."
      >
        <Frame title="Phone" show="navigation" height={180} />
        <Frame title="From 900 px, with the desktop’s items" show="desktop" height={460} wide />
      </Part>
    </main>
  );
}

function Part({ title, note, children }: { title: string; note: string; children: ReactNode }) {
  return (
    <section className="k-part">
      <header>
        <h2 className="title">{k(title)}</h2>
        <p className="note">{k(note)}</p>
      </header>
      <div className="k-specs">{children}</div>
    </section>
  );
}

/** `as`: side by side, as fields with room between, or as one block. */
function Spec({ title, as = 'block', children }: { title: string; as?: 'flow' | 'fields' | 'block'; children: ReactNode }) {
  return (
    <div className="k-spec">
      <p className="label">{k(title)}</p>
      <div className={`k-${as}`}>{children}</div>
    </div>
  );
}

function Frame({ title, show, height, wide }: { title: string; show: string; height: number; wide?: boolean }) {
  const { search } = location;
  return (
    <div className={wide ? 'k-spec k-full' : 'k-spec'} {...(wide && { role: 'region', 'aria-label': title, tabIndex: 0 })}>
      <p className="label">{k(title)}</p>
      <iframe
        className="k-frame"
        title={title}
        src={`/kit.html${search ? `${search}&` : '?'}show=${show}`}
        style={{ inlineSize: wide ? 1088 : 390, blockSize: height }}
      />
    </div>
  );
}

function Colour() {
  const groups: [title: string, colours: [name: string, meaning: string][]][] = [
    [
      'Surfaces and lines',
      [
        ['--page', 'the plane'],
        ['--float', 'sheets, dialogs'],
        ['--float-2', 'toasts, menus'],
        ['--hairline', 'separates'],
        ['--edge', 'can be used'],
      ],
    ],
    [
      'Text and key',
      [
        ['--text', 'what you came for'],
        ['--text-2', 'what explains it'],
        ['--text-3', 'units, decimals, placeholders'],
        ['--key', 'the one primary action'],
      ],
    ],
    [
      'Accent and trouble',
      [
        ['--ember', 'live'],
        ['--ember-soft', 'busy live key'],
        ['--bad', 'trouble'],
        ['--warn', 'care'],
      ],
    ],
  ];
  return (
    <Part
      title="Colour"
      note="Surfaces are for what floats. Text has three brightnesses. The accent is the user’s; it marks what is live."
    >
      {groups.map(([title, colours]) => (
        <div className="k-spec" key={title}>
          <p className="label">{k(title)}</p>
          <div className="k-swatches">
            {colours.map(([name, meaning]) => (
              <div className="k-sw" key={name}>
                <i
                  style={{
                    background: `var(${name})`,
                    boxShadow: name === '--page' ? 'inset 0 0 0 1px var(--edge)' : undefined,
                  }}
                />
                <span className="code">{name}</span>
                <span className="note">{k(meaning)}</span>
              </div>
            ))}
          </div>
        </div>
      ))}
    </Part>
  );
}

function Type() {
  return (
    <Part title="Type" note="One family. Light for figures and openings, regular for text, medium on buttons only.">
      <Spec title="Scale">
        <div className="stack">
          <p className="display">{k('Welcome')}</p>
          <p className="title">{k('Write down your recovery phrase')}</p>
          <p>{k('Text, 16 on 24. Your coins are safe on the chain.')}</p>
          <p className="note">
            {k('Note, 14. Usually takes')} <b>{k('a few seconds')}</b>.
          </p>
          <p className="hex">8c41f0b27ad95e13c6d2f0a977be204</p>
        </div>
      </Spec>
      <Spec title="Other scripts">
        <div className="stack stack-close">
          <p lang="ru">Отправить · Защищённый баланс 1284.5073</p>
          <p lang="vi">Số dư được bảo vệ · Gửi đi</p>
          <p lang="ar" dir="rtl">
            الرصيد المحمي · <bdi className="num">+ 44 VESH</bdi>
          </p>
          <p lang="hi">सुरक्षित शेष · भेजें</p>
          <p lang="ja">シールド残高 · 送る</p>
          <p lang="th">ยอดคงเหลือ · ส่ง</p>
        </div>
      </Spec>
    </Part>
  );
}

function Buttons() {
  return (
    <Part
      title="Buttons"
      note="One primary per view. The accent fills a button only where pressing it sends money."
    >
      <Spec title="Primary" as="flow">
        <Button kind="primary">{k('Review payment')}</Button>
        <Button kind="primary" style={FOCUSED}>
          {k('Focused')}
        </Button>
        <Button kind="primary" disabled>
          {k('Disabled')}
        </Button>
        <Button kind="primary" busy>
          {k('Unlocking…')}
        </Button>
      </Spec>
      <Spec title="Live" as="flow">
        <Button kind="live">{k('Confirm & send')}</Button>
        <Button kind="live" busy>
          {k('Building proof…')}
        </Button>
      </Spec>
      <Spec title="Quiet" as="flow">
        <Button>{k('Back')}</Button>
        <Button disabled>{k('Disabled')}</Button>
        <Button busy>{k('Starting…')}</Button>
        <Button icon={Fingerprint}>{k('Use fingerprint')}</Button>
      </Spec>
      <Spec title="Danger" as="flow">
        <Button kind="danger">{k('Erase this device & start over')}</Button>
      </Spec>
      <Spec title="Link and icon button" as="flow">
        <LinkButton>{k('Choose a contact')}</LinkButton>
        <IconButton icon={Eye} label={k('Hide balance')} />
        <IconButton icon={Copy} label={k('Copy')} style={FOCUSED} />
        <IconButton icon={X} label={k('Close')} disabled />
      </Spec>
    </Part>
  );
}

function Fields() {
  return (
    <Part title="Fields" note="The label line holds the helpers. A bright line means: write here.">
      <Spec title="Text" as="fields">
        <TextField
          label={k('Name')}
          placeholder={k('Who is this?')}
          value=""
          onChange={nothing}
          hint={<Hint>{k('Kept on this device.')}</Hint>}
        />
        <TextField
          label={k('Name')}
          value="Marta Keller"
          onChange={nothing}
          style={{ outline: '2px solid var(--ember)', outlineOffset: '-1px' }}
        />
        <TextField label={k('Name')} value="Marta Keller" onChange={nothing} disabled />
      </Spec>
      <Spec title="Address" as="fields">
        <TextArea
          label={k('Recipient')}
          helpers={
            <>
              <LinkButton>{k('Scan')}</LinkButton>
              <LinkButton>{k('Paste')}</LinkButton>
            </>
          }
          code
          rows={1}
          placeholder="vesh:…"
          value=""
          onChange={nothing}
        />
        <TextArea
          label={k('Recipient')}
          code
          valid
          value={RECIPIENT}
          onChange={nothing}
          hint={
            <Hint tone="ok">
              {k('Paying')} <b>Marta Keller</b> {k('from your contacts.')}
            </Hint>
          }
        />
        <TextArea
          label={k('Recipient')}
          code
          rows={1}
          value="bc1qar0srrr7xfkvy5l643"
          onChange={nothing}
          error={k('That doesn’t look like a vesh: address.')}
        />
      </Spec>
      <Spec title="Amount" as="fields">
        <AmountField label={k('Amount')} helpers={<LinkButton>{k('Max')}</LinkButton>} value="" onChange={nothing} />
        <AmountField
          label={k('Amount')}
          value="45"
          onChange={nothing}
          hint={
            <Hint>
              <bdi className="num">≈ $18.64</bdi>
            </Hint>
          }
        />
        <AmountField
          label={k('Amount')}
          value="2000"
          onChange={nothing}
          error={k('Not enough funds: 1240.5073 spendable, need 2000.03 incl. up to 0.03 fee.')}
        />
      </Spec>
      <Spec title="PIN" as="fields">
        <TextField label="PIN" unsaved pin value="284107" onChange={nothing} />
        <TextField
          label="PIN"
          unsaved
          pin
          value="2841"
          onChange={nothing}
          error={k('That PIN does not unlock this wallet.')}
        />
      </Spec>
    </Part>
  );
}

function Choices() {
  const [tab, setTab] = useState('address');
  const [word, setWord] = useState('orbit');
  const [isFast, setFast] = useState(true);
  const [isShown, setShown] = useState(false);
  const [filter, setFilter] = useState('all');
  const [accent, setShownAccent] = useState<AccentName>(currentAccent);
  return (
    <Part title="Choices" note="The chosen one is lit. Selection is white; the accent means on.">
      <Spec title="Segmented" as="fields">
        <Choice
          label={k('What to show')}
          tabs
          options={[
            { value: 'address', label: k('Address') },
            { value: 'request', label: k('Request an amount') },
          ]}
          value={tab}
          onChange={setTab}
        />
        <Choice
          label={k('Word #4')}
          options={['velvet', 'orbit', 'canvas'].map((value) => ({ value, label: value }))}
          value={word}
          onChange={setWord}
        />
      </Spec>
      <Spec title="Switch" as="fields">
        <Switch
          label={k('Fast sync')}
          detail={k('Reads chain files instead of every block.')}
          checked={isFast}
          onChange={setFast}
        />
        <Switch label={k('Show the access-token field')} checked={isShown} onChange={setShown} />
        <Switch label={<span className="quiet">{k('Not with Tor')}</span>} checked={false} onChange={nothing} disabled />
      </Spec>
      <Spec title="Drop-down and accent" as="fields">
        <LanguageInline />
        <Swatches
          label={k('Accent colour')}
          colours={Object.entries(ACCENTS).map(([name, colour]) => ({ name: name as AccentName, ...colour }))}
          value={accent}
          onChange={(name) => {
            setAccent(name);
            setShownAccent(name);
          }}
        />
      </Spec>
      <Spec title="Chips" as="flow">
        <Chips
          label={k('Filter')}
          options={[
            { value: 'all', label: k('All') },
            { value: 'received', label: k('Received') },
            { value: 'sent', label: k('Sent') },
          ]}
          value={filter}
          onChange={setFilter}
        />
      </Spec>
      <Spec title="Badges" as="flow">
        <Badge>v1.0.52</Badge>
        <Badge icon={ShieldCheck}>{k('Shielded')}</Badge>
        <Badge running>{k('Awaiting confirmation')}</Badge>
        <Badge>{k('12 confirmations')}</Badge>
      </Spec>
    </Part>
  );
}

function KitDial({ amount, fiat, notes }: { amount: string | undefined; fiat?: string; notes?: string }) {
  return (
    <Dial
      label={k('Shielded balance')}
      amount={amount}
      toggleLabel={k(amount ? 'Hide balance' : 'Show balance')}
      onToggle={nothing}
    >
      {fiat && notes && (
        <>
          <span>
            <bdi className="num">{fiat}</bdi>
          </span>
          <LinkButton>{k(notes)}</LinkButton>
        </>
      )}
    </Dial>
  );
}

function Readings() {
  const steps = ['Prove', 'Sign', 'Send'].map(k);
  return (
    <Part
      title="Readings"
      note="One scale reads every share: ready to spend, chain read, payment under way. Number and needle move together."
    >
      <Spec title="Balance" as="fields">
        <KitDial amount="1284.5073" fiat="≈ $532.17" notes="3 notes · manage" />
        <KitDial amount="20480931.00718254" fiat="≈ $8,485,249.72" notes="38 notes · manage" />
        <KitDial amount={undefined} />
      </Spec>
      <Spec title="Ready">
        <Reading scale={<Scale at={1} />}>
          <Status tone="ready">{k('Ready')}</Status>
        </Reading>
      </Spec>
      <Spec title="Some still arriving">
        <Reading scale={<Scale at={0.72} />}>
          <Status tone="ready">{k('Ready')}</Status>
          <p className="note">
            <em>{k('360 arriving')}</em> · {k('924.5073 ready to spend')}
          </p>
        </Reading>
      </Spec>
      <Spec title="Reading the chain">
        <Reading scale={<Scale at={0.413} label={k('Sync progress')} />}>
          <Status tone="busy">
            {k('Catching up 41.3%')} <span className="quiet">· {k('about 4 minutes left')}</span>
          </Status>
          <p className="note">{k('block 21,118,204 of 51,220,113')}</p>
        </Reading>
      </Spec>
      <Spec title="Opening" as="fields">
        <Brand />
        <Reading scale={<Scale />}>
          <Status>{k('Opening your private wallet')}</Status>
        </Reading>
      </Spec>
      <Spec title="Not updating, trouble" as="flow">
        <Status tone="stale">{k('last confirmed balance')}</Status>
        <Status tone="bad">{k('Can’t reach the network')}</Status>
      </Spec>
      <Spec title="Payment under way" as="fields">
        <div className="stack stack-close" role="status">
          <Reading scale={<Scale at={0.2} steps />} below={<Steps labels={steps} active={0} />} />
          <p className="note">{k('Building your zero-knowledge proof — nobody will see amount or recipient')}</p>
          <p className="note" aria-hidden>
            {k('6s · about 12s left')}
          </p>
        </div>
        <div className="stack stack-close" role="status">
          <Reading scale={<Scale at={0.86} steps />} below={<Steps labels={steps} active={2} />} />
          <p className="note">{k('Sealed and shielded — broadcasting to the network')}</p>
        </div>
      </Spec>
    </Part>
  );
}

function RowsPart() {
  const amount = (text: string) => <bdi className="num">{text}</bdi>;
  const short = <bdi className="code">vesh:qp7yk4ce9nx…9c7rdw</bdi>;
  return (
    <Part title="Rows" note="Hairlines separate, nothing is boxed. Money in is lit, money out is dim.">
      <Spec title="Card">
        <Card title={k('Signatures')}>
          <p className="note">{k('Prove that this address is yours, or check what someone else signed.')}</p>
          <div>
            <Button>{k('Sign a message')}</Button>
          </div>
        </Card>
      </Spec>
      <Spec title="Settings">
        <Rows>
          <SettingsRow title={k('App lock')} summary={k('On')}>
            <p className="note">{k('The app asks for your PIN to open.')}</p>
          </SettingsRow>
          <SettingsRow title={k('Recovery seed')} summary={k('Back up')} defaultOpen>
            <p className="note">
              {k('These words restore this wallet and every account under it. Reveal only somewhere private.')}
            </p>
            <Button>{k('Reveal recovery phrase…')}</Button>
          </SettingsRow>
          <RowButton title={k('Wallet tools')} leads />
        </Rows>
      </Spec>
      <Spec title="History">
        <div className="pane">
          <TxRow
            fresh
            out
            who={k('to Marta Keller')}
            sum={amount('− 12.5 VESH')}
            facts={
              <>
                <Run />
                {k('sending… · Dec 22, 08:31 AM')}
              </>
            }
            fiat={amount('$5.18')}
          />
          <TxRow
            who={k('“Invoice 1042”')}
            sum={amount('+ 250 VESH')}
            facts={k('received · Dec 21, 04:32 PM')}
            fiat={amount('$103.58')}
            more={k('Studio, second half')}
          />
          <TxRow
            out
            who={
              <>
                {k('to')} {short}
              </>
            }
            sum={amount('− 38.25 VESH')}
            facts={k('sent · Dec 20, 11:48 AM')}
            fiat={amount('$15.85')}
          />
          <TxRow who={k('to Hofladen Brandt')} sum="••••••" facts={k('sent · Dec 18, 07:19 PM')} />
        </div>
      </Spec>
      <Spec title="Wallets">
        <Rows>
          <RowButton
            title={k('Main wallet')}
            before={<Avatar>1</Avatar>}
            detail="vesh:qp7yk4ce9nx…9c7rdw"
            code
          >
            {' '}
            <span className="quiet">{k('· active')}</span>
          </RowButton>
          <RowButton title={k('Wallet 2')} before={<Avatar>2</Avatar>} detail={k('Account 2')} />
        </Rows>
      </Spec>
      <Spec title="Pairs">
        <Pairs>
          <Pair label={k('Network fee')}>{amount('0.03 VESH')}</Pair>
          <Pair label={k('Total')}>{amount('≤ 45.03 VESH')}</Pair>
        </Pairs>
      </Spec>
      <Spec title="Tabs">
        <Tabs label={k('Wallet sections')}>
          <Tab selected>{k('History')}</Tab>
          <Tab selected={false}>{k('Signatures')}</Tab>
          <Tab selected={false} end icon={Settings} aria-label={k('Settings')} />
        </Tabs>
      </Spec>
    </Part>
  );
}

function Notices() {
  const bones = ['62%', '48%', '55%'];
  return (
    <Part
      title="Notices, waiting, nothing"
      note="A notice is a strip with an icon. Waiting keeps the shape of what will come."
    >
      <Spec title="Notice">
        <div className="stack">
          <Notice>
            {k('Showing in English (your device language).')} <LinkButton>{k('OK')}</LinkButton>
          </Notice>
          <Notice tone="warn">
            {k('Vesh Wallet 1.0.53 is available (you have 1.0.52).')} <LinkButton>{k('Download')}</LinkButton>
          </Notice>
          <Notice tone="bad">
            {k('Lost contact with the network for a moment. Your coins are safe — the wallet keeps retrying on its own.')}
            <details>
              <summary>{k('Technical details')}</summary>
              <p className="hex">transport error: connection reset by peer</p>
            </details>
          </Notice>
        </div>
      </Spec>
      <Spec title="Skeleton">
        {bones.map((width) => (
          <div className="txrow" key={width}>
            <span className="who">
              <Bone width={width} />
            </span>
            <span className="sum">
              <Bone width="5rem" />
            </span>
            <span className="facts">
              <Bone width="38%" small />
            </span>
          </div>
        ))}
      </Spec>
      <Spec title="Empty">
        <Empty>
          <p>{k('Nothing yet. Payments you receive and send show up here.')}</p>
          <LinkButton>{k('Recover full history')}</LinkButton>
        </Empty>
      </Spec>
    </Part>
  );
}

function ToCopy() {
  const [isCovered, setCovered] = useState(true);
  return (
    <Part
      title="Things to copy exactly"
      note="Always left to right, never cut where it will be paid. The text itself holds no spaces."
    >
      <Spec title="Address">
        <Address>{ADDRESS}</Address>
      </Spec>
      <Spec title="QR frame" as="flow">
        <QrCode text={ADDRESS} label={k('Your address as a QR code')} />
        <QrWaiting>{k('Enter an amount')}</QrWaiting>
      </Spec>
      <Spec title="Recovery words">
        <Words words={PHRASE} />
      </Spec>
      <Spec title="Hidden until asked">
        {isCovered ? (
          <Cover label={k('Tap to reveal')} onReveal={() => setCovered(false)}>
            <Words words={PHRASE} inert />
          </Cover>
        ) : (
          <Words words={PHRASE} />
        )}
      </Spec>
    </Part>
  );
}
