// Public facts of the chain: the network as a whole, and a page for each block, transaction and address.
import { useRoute } from '../ui/route';
import { AddressView } from './AddressView';
import { BlockView } from './BlockView';
import { DashboardView } from './DashboardView';
import { TransactionView } from './TransactionView';

export function Explorer() {
  const [, , kind, id] = useRoute().path.split('/').map(decode);
  if (id && kind === 'block') return <BlockView id={id} />;
  if (id && kind === 'tx') return <TransactionView id={id} />;
  if (id && kind === 'address') return <AddressView id={id} />;
  return <DashboardView />;
}

/** Anyone can write an address. */
function decode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
