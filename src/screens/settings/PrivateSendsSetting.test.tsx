import { expect, test, vi } from 'vitest';
import { happen, renderPage } from '../../../tools/renderPage';
import { walletdApi } from '../../connection/endpoints';
import { PrivateSendsSetting } from './PrivateSendsSetting';

test('the button says what holds, also after a refusal', async () => {
  const { host } = await renderPage(<PrivateSendsSetting on={false} />);
  const press = () => happen(() => host.querySelector('button')!.click());

  const change = vi.spyOn(walletdApi, 'setPrivateSends').mockRejectedValueOnce(new Error('Not now.'));
  await press();
  expect(host.textContent).toMatch(/Not now\..*Turn anonymous sends on/);

  change.mockImplementation(async (on) => ({ privateSends: on }));
  await press();
  expect(host.textContent).toMatch(/Turn anonymous sends off$/);
  expect(host.textContent).not.toContain('Not now.');
  await press();
  expect(change.mock.calls).toEqual([[true], [true], [false]]);
});
