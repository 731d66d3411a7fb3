/*
 * Works the signatures card through its buttons and fields, from signing to verifying. Before each
 * test the signer is made ready and the card is rendered for a new wallet whose seed has not been
 * stored. The helpers press, type into and wait for the page, and the expectations mostly read its
 * text.
 */
import { beforeEach, expect, test } from 'vitest';
import { TestWallet } from '../../../localnet/testWallet';
import { happen, renderPage } from '../../../tools/renderPage';
import { createWallet } from '../../connection/walletRegistry';
import { storeDeviceSeed } from '../../custody/deviceSeeds';
import { ensureSigner, signMessage } from '../../custody/signer';
import { pageLocks, replaceLocks } from '../../platform/lock';
import { SignaturesCard } from './SignaturesCard';

let own: TestWallet;
beforeEach(async () => {
  await ensureSigner();
  own = new TestWallet('');
  replaceLocks(pageLocks());
  createWallet();
  await renderPage(<SignaturesCard status={{ address: own.address }} />);
});

/**
 * The whole text must match, which keeps 'Sign' apart from 'Sign a message' and 'Verify' apart
 * from 'Verify a signature'.
 */
const button = (name: string) => [...document.querySelectorAll('button')].find(({ textContent }) => textContent === name)!;
const press = (name: string) => happen(() => button(name).click());
/** The page's text once the work is done. */
async function settled(): Promise<string> {
  // Waits once before looking, so that work started by a press has time to mark the page as busy.
  do await happen(() => new Promise((wake) => setTimeout(wake, 5)));
  while (document.querySelector('[aria-busy]'));
  return document.body.textContent ?? '';
}

/**
 * Texts go to the fields by their place in the document: on the verifying half that is address,
 * message, signature.
 */
async function type(...texts: string[]): Promise<void> {
  for (const [place, text] of texts.entries()) {
    const field = document.querySelectorAll<HTMLInputElement>('input, textarea')[place]!;
    await happen(() => {
      // React tracks the value on the element itself. Assigning field.value would update that
      // record too, and React would then ignore the input event as no change.
      Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), 'value')!.set!.call(field, text);
      field.dispatchEvent(new Event('input', { bubbles: true }));
    });
  }
}

test('signs a message as it was typed, once the key is here', async () => {
  expect(button('Sign').disabled).toBe(true);
  // A single blank is enough to enable the button, as the card does not trim the message.
  await type(' ');
  await press('Sign');
  expect(await settled()).toContain('This device does not hold the key for this wallet.');
  await storeDeviceSeed(own.phrase);
  // The message is still in the field after the failure, so only the key was needed.
  await press('Sign');
  expect(await settled()).toContain('Copy signature');
  // The first child of each dd holds the value: the address first, then the signature.
  const [address, signature] = Array.from(document.querySelectorAll('dd > :first-child'), ({ textContent }) => textContent!);

  await type('another message');
  expect(document.body.textContent).not.toContain('Copy signature');

  await press('Verify a signature');
  await type(address!, ' ', signature!);
  await press('Verify');
  expect(await settled()).toContain('✓ VALID');
  await type(address!, '', signature!);
  // 'INVALID' contains 'VALID', so this rules out both verdicts after an edit.
  expect(document.body.textContent).not.toContain('VALID');
  await press('Verify');
  expect(await settled()).toContain('✗ INVALID — signature does not verify for this address/message');

  await press('Sign a message');
  // Going back mounts a new signing card, so 'another message' is gone.
  expect(document.querySelector('textarea')!.value).toBe('');
});

// The address is a function because own gets its value in beforeEach, after this table has been
// built.
test.for<{ what: string; address?: () => string; message?: string; signature?: string; says: string }>([
  { what: 'is found between blanks and line breaks', says: '✓ VALID' },
  { what: 'does not fit the message without its last blank', message: 'Mine', says: '✗ INVALID' },
  { what: 'is nobody else’s', address: () => new TestWallet('').address, says: '✗ INVALID' },
  { what: 'may be cut off', signature: 'ab', says: 'That is not a complete signature.' },
  { what: 'needs an address', address: () => 'vesh:me', says: 'That is not a valid Vesh shielded address.' },
])('a signature $what', async ({ address = () => own.address, message = 'Mine ', signature, says }) => {
  const { signatureHex } = await signMessage(own.phrase, 'mainnet', 'Mine ');
  await press('Verify a signature');
  // Only the address and the signature get extra blanks and line breaks; the message must arrive
  // unchanged.
  await type(` ${address()} `, message, signature ?? `\n${signatureHex} `);
  await press('Verify');
  expect(await settled()).toContain(says);
});
