import { useState } from 'react';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { happen, renderPage } from '../../tools/renderPage';
import { setLanguage } from '../i18n/language';
import { showLanguage } from '../i18n/translate';
import { replaceClock } from '../platform/clock';
import { TestClock } from '../platform/testClock';
import { ACCENTS, applyStoredAppearance, currentAccent, isWeakWebView, setAccent } from './appearance';
import { copyText, readClipboardText } from '../platform/clipboard';
import { BackButton } from './BackButton';
import { Dialog } from './Dialog';
import { useAnimatedNumber, useStickyFlag } from './displayHooks';
import { TextField } from './Field';
import { LanguageNotice } from './LanguagePicker';
import { QrCode } from './QrCode';
import { SettingsRow } from './Rows';
import { Sheet } from './Sheet';
import { Tab, Tabs } from './Tabs';
import { ToastProvider, useToast } from './Toasts';

let time: TestClock;
beforeEach(() => {
  time = new TestClock();
});
afterEach(() => {
  replaceClock();
  document.body.className = '';
});

const press = (key: string, on: EventTarget = document.body) =>
  happen(() => on.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true })));
/** Whether anybody took it: else the phone leaves the app. */
async function pressBackKey(): Promise<boolean> {
  const back = new Event('vesh:back', { cancelable: true });
  await happen(() => dispatchEvent(back));
  return back.defaultPrevented;
}
const button = (name: string) =>
  [...document.querySelectorAll('button')].find((one) => one.textContent === name || one.ariaLabel === name)!;
const dialogs = () => Array.from(document.querySelectorAll('[role="dialog"] h2'), (title) => title.textContent);

describe('dialogs', () => {
  function TwoDialogs() {
    const [open, setOpen] = useState(0);
    return (
      <>
        <button onClick={() => setOpen(1)}>Start</button>
        {open > 0 && (
          <Dialog title="First" onClose={() => setOpen(0)}>
            <button onClick={() => setOpen(2)}>More</button>
          </Dialog>
        )}
        {open > 1 && (
          <Dialog title="Second" onClose={() => setOpen(1)}>
            <button onClick={() => setOpen(0)}>Done</button>
          </Dialog>
        )}
      </>
    );
  }

  test('close one at a time, on Escape and on "back", and give the focus back', async () => {
    const { host } = await renderPage(<TwoDialogs />);
    button('Start').focus();
    await happen(() => button('Start').click());
    button('More').focus();
    await happen(() => button('More').click());
    expect(dialogs()).toEqual(['First', 'Second']);
    expect(host.inert).toBe(true);
    expect(document.activeElement?.textContent).toContain('Second');

    await press('Escape');
    expect(dialogs()).toEqual(['First']);
    expect(document.activeElement).toBe(button('More'));

    expect([await pressBackKey(), dialogs(), host.inert]).toEqual([true, [], false]);
    expect(document.activeElement).toBe(button('Start'));
    expect(await pressBackKey()).toBe(false);
  });

  test('stay open at the second press of the double click that opened them', async () => {
    await renderPage(<TwoDialogs />);
    await happen(() => button('Start').click());
    const pressVeil = (detail: number) =>
      happen(() => document.querySelector('.scrim')!.dispatchEvent(new MouseEvent('click', { detail, bubbles: true })));
    await pressVeil(2);
    expect(dialogs()).toEqual(['First']);
    await pressVeil(1);
    expect(dialogs()).toEqual([]);
  });

  test('may go back a step before they close, and the page below waits for its turn', async () => {
    const steps: string[] = [];
    const page = (busy: boolean, floating: boolean) => (
      <>
        {floating && (
          <Sheet title="Review" closeLabel="Close" onClose={() => steps.push('close')} onBack={() => steps.push('form')} locked={busy}>
            Facts
          </Sheet>
        )}
        <BackButton disabled={busy} onClick={() => steps.push('page')}>
          Back
        </BackButton>
      </>
    );
    const { rerender } = await renderPage(page(false, true));
    const pressBoth = async () => {
      await press('Escape');
      const isTaken = await pressBackKey();
      return [isTaken, ...steps.splice(0)];
    };
    expect(await pressBoth()).toEqual([true, 'form', 'form']);
    await rerender(page(true, true));
    expect(await pressBoth()).toEqual([true]);
    await rerender(page(true, false));
    expect(await pressBoth()).toEqual([true]);
    await rerender(page(false, false));
    expect(await pressBoth()).toEqual([true, 'page']);
  });

  test('that close together set the page free', async () => {
    const { host } = await renderPage(<TwoDialogs />);
    button('Start').focus();
    await happen(() => button('Start').click());
    await happen(() => button('More').click());
    expect(document.documentElement.style.overflow).toBe('hidden');
    await happen(() => button('Done').click());
    expect([dialogs(), host.inert, document.documentElement.style.overflow]).toEqual([[], false, '']);
    expect(document.activeElement).toBe(button('Start'));
  });

  test('that open together lie one above the other', async () => {
    const closed: string[] = [];
    await renderPage(
      <Dialog title="Around" onClose={() => closed.push('Around')}>
        <Dialog title="Inside" onClose={() => closed.push('Inside')}>
          <input ref={(input) => input?.focus()} />
        </Dialog>
      </Dialog>,
    );
    expect(document.activeElement?.tagName).toBe('INPUT');
    await press('Escape');
    expect([dialogs(), closed]).toEqual([['Around', 'Inside'], ['Inside']]);
  });

  test('keep their forms to themselves', async () => {
    const submitted: string[] = [];
    await renderPage(
      <form onSubmit={() => submitted.push('payment')}>
        <Dialog title="Contact" onClose={() => {}}>
          <form id="contact" onSubmit={() => submitted.push('contact')} />
        </Dialog>
      </form>,
    );
    const submit = new Event('submit', { bubbles: true, cancelable: true });
    await happen(() => document.querySelector('#contact')!.dispatchEvent(submit));
    expect(submitted).toEqual(['contact']);
  });
});

test('only the last three toasts are shown, each for 6 seconds or until it is clicked', async () => {
  let show: ReturnType<typeof useToast>['show'] = () => {};
  function Inside() {
    ({ show } = useToast());
    return null;
  }
  await renderPage(
    <ToastProvider>
      <Inside />
    </ToastProvider>,
  );
  const shown = () => Array.from(document.querySelectorAll('.toast'), (toast) => toast.textContent);
  await happen(() => ['a', 'b', 'c'].map((title) => show('info', title)));
  await happen(() => time.pass(3_000));
  await happen(() => show('good', 'd', 'Received'));
  expect(shown()).toEqual(['b', 'c', 'dReceived']);
  await happen(() => document.querySelector<HTMLElement>('.toast')!.click());
  expect(shown()).toEqual(['c', 'dReceived']);
  await happen(() => time.pass(3_000));
  expect(shown()).toEqual(['dReceived']);
  await happen(() => time.pass(3_000));
  expect(shown()).toEqual([]);
});

test.for([
  ['ltr', 'ArrowRight', 'Two'],
  ['ltr', 'ArrowLeft', 'Three'],
  ['rtl', 'ArrowRight', 'Three'],
  ['rtl', 'End', 'Three'],
])('in %s, %s chooses the tab %s', async ([direction, key, chosen]) => {
  function Some() {
    const [current, setCurrent] = useState('One');
    return (
      <div style={{ direction: direction as 'ltr' }}>
        <Tabs label="Some">
          {['One', 'Two', 'Three'].map((name) => (
            <Tab key={name} selected={name === current} onClick={() => setCurrent(name)}>
              {name}
            </Tab>
          ))}
        </Tabs>
      </div>
    );
  }
  await renderPage(<Some />);
  button('One').focus();
  await press(key!, button('One'));
  expect(document.querySelector('[aria-selected="true"]')?.textContent).toBe(chosen);
  expect(document.activeElement?.textContent).toBe(chosen);
});

test('closing a row forgets what was typed in it', async () => {
  await renderPage(
    <SettingsRow title="Label" summary="None">
      <input />
    </SettingsRow>,
  );
  const row = document.querySelector('button')!;
  await happen(() => row.click());
  document.querySelector('input')!.value = 'half';
  expect([row.ariaExpanded ?? row.getAttribute('aria-expanded'), row.textContent]).toEqual(['true', 'LabelNone']);
  await happen(() => row.click());
  await happen(() => row.click());
  expect(document.querySelector('input')!.value).toBe('');
});

test('a field is tied to its label and to its error', async () => {
  await renderPage(<TextField label="Name" value="" onChange={() => {}} error="Enter a name." />);
  const input = document.querySelector('input')!;
  expect(input.labels?.[0]?.textContent).toBe('Name');
  expect(document.getElementById(input.getAttribute('aria-describedby')!)?.textContent).toBe('Enter a name.');
  expect(input.getAttribute('aria-invalid')).toBe('true');
});

test('a language taken from the device is offered for confirmation once', async () => {
  vi.stubGlobal('navigator', { languages: ['mirror'] });
  showLanguage('mirror');
  await renderPage(<LanguageNotice />);
  expect(document.querySelector('[role="note"]')?.textContent).toContain('your device language');
  await happen(() => document.querySelector<HTMLElement>('.notice .link')!.click());
  expect(document.querySelector('[role="note"]')).toBeNull();
  expect(localStorage.getItem('lang')).toBe('mirror');
  await happen(() => setLanguage('en'));
});

test('a language chosen by hand is not called the device language', async () => {
  await renderPage(<LanguageNotice />);
  await happen(() => showLanguage('mirror')); // the choice shows first and is stored then
  expect(document.querySelector('[role="note"]')).toBeNull();
  await happen(() => showLanguage('en'));
});

test('the accent returns to green once, and then stays as chosen', () => {
  const ember = () => document.documentElement.style.getPropertyValue('--ember-rgb');
  localStorage.setItem('accent', 'teal');
  applyStoredAppearance();
  expect([currentAccent(), ember()]).toEqual(['green', '']);
  setAccent('teal');
  applyStoredAppearance();
  expect([currentAccent(), ember(), ACCENTS.teal.base]).toEqual(['teal', '23 214 190', '#17d6be']);
  localStorage.setItem('accent', 'rose');
  dispatchEvent(new StorageEvent('storage', { key: 'accent' })); // chosen in another tab
  expect(ember()).toBe('255 111 156');
  setAccent('green');
  localStorage.setItem('accent', 'mauve');
  expect(currentAccent()).toBe('green');
});

const WEBKIT = 'AppleWebKit/605.1.15 (KHTML, like Gecko)';
test.for([
  [`${WEBKIT} Version/17.4 Safari/605.1.15`, 8, false],
  [`${WEBKIT} Mobile/15E148`, 8, true],
  [`${WEBKIT} WebKitGTK/2.44 Version/17.4 Safari/605.1.15`, 8, true],
  [`Linux; Android 14; ${WEBKIT} Chrome/120.0 Mobile Safari/537.36`, 8, false],
  [`Linux; Android 14; ${WEBKIT} Chrome/120.0 Mobile Safari/537.36`, 4, true],
  [`Linux; Android 14; ${WEBKIT} Chrome/120.0 Mobile Safari/537.36`, undefined, false],
] as const)('%s with %s processors is a weak web view: %s', ([userAgent, hardwareConcurrency, weak]) => {
  expect(isWeakWebView({ userAgent, ...(hardwareConcurrency && { hardwareConcurrency }) })).toBe(weak);
});

test('a number jumps where nothing should move', async () => {
  let still = true;
  vi.stubGlobal('matchMedia', () => ({ matches: still }));
  function Amount({ of }: { of: number }) {
    return String(useAnimatedNumber(of));
  }
  const { host, rerender } = await renderPage(<Amount of={1} />);
  await rerender(<Amount of={5} />);
  expect(host.textContent).toBe('5');
  still = false;
  await rerender(<Amount of={5.05} />);
  expect(host.textContent).toBe('5.05');
  await rerender(<Amount of={9} />);
  expect(host.textContent).toBe('5.05');
  await happen(async () => {
    await time.pass(600);
    await new Promise(requestAnimationFrame);
  });
  expect(host.textContent).toBe('9');
});

test('a text that is too long for a QR code leaves the place waiting', async () => {
  await renderPage(<QrCode text={'a'.repeat(3_000)} label="Link" />);
  expect([document.querySelector('.qr-empty') !== null, document.querySelector('img')]).toEqual([true, null]);
});

test.for<[string, object | undefined, object]>([
  ['full', { readText: async () => ' vesh:abc\n' }, { ok: true, text: 'vesh:abc' }],
  ['empty', { readText: async () => ' ' }, { ok: false, reason: 'empty' }],
  ['refused', { readText: () => Promise.reject(new Error('no')) }, { ok: false, reason: 'denied' }],
  ['missing', undefined, { ok: false, reason: 'unavailable' }],
])('a clipboard that is %s', async ([, clipboard, read]) => {
  vi.stubGlobal('navigator', { clipboard });
  expect(await readClipboardText()).toEqual(read);
});

test('copying falls back to the old command, and says when that fails too', async () => {
  vi.stubGlobal('navigator', { clipboard: { writeText: () => Promise.reject(new Error('no')) } });
  let copied: string | undefined;
  document.execCommand = () => {
    copied = document.querySelector('textarea')?.value;
    return true;
  };
  expect([await copyText('vesh:abc'), copied, document.querySelector('textarea')]).toEqual([true, 'vesh:abc', null]);
  document.execCommand = () => false;
  expect(await copyText('vesh:abc')).toBe(false);
});

test('a flag that was on for a moment stays readable', async () => {
  function Flag({ on }: { on: boolean }) {
    return String(useStickyFlag(on));
  }
  const { host, rerender } = await renderPage(<Flag on={false} />);
  await rerender(<Flag on />);
  await happen(() => time.pass(1_000));
  await rerender(<Flag on={false} />);
  await happen(() => time.pass(2_900));
  expect(host.textContent).toBe('true');
  await happen(() => time.pass(200));
  expect(host.textContent).toBe('false');
});
