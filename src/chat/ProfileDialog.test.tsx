import { expect, test, vi } from 'vitest';
import { TestWallet } from '../../localnet/testWallet';
import { happen, renderPage } from '../../tools/renderPage';
import { ensureSigner } from '../custody/signer';
import type { ChatProfile } from './events';
import { ProfileDialog } from './ProfileDialog';

test('an address for tips with one wrong letter is not saved', async () => {
  await ensureSigner();
  const vesh = new TestWallet('').address;
  const wrong = vesh.slice(0, -1) + (vesh.endsWith('q') ? 'p' : 'q');
  const onSave = vi.fn<(profile: ChatProfile) => void>();
  const dialog = (address: string) => (
    <ProfileDialog key={address} profile={{ vesh: address }} myAddress={undefined} onSave={onSave} onSkip={undefined} onClose={() => {}} />
  );
  const save = () => happen(() => document.querySelector<HTMLButtonElement>('[type="submit"]')!.click());
  const { rerender } = await renderPage(dialog(wrong));
  await save();
  expect([onSave.mock.calls.length, document.body.textContent]).toEqual([0, expect.stringContaining('not a valid Vesh shielded address')]);
  await rerender(dialog(vesh));
  const saved = save();
  expect(onSave).toHaveBeenCalledWith(expect.objectContaining({ vesh })); // at once: the next press may be "Cancel"
  await saved;
});
