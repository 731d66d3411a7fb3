// The services directory of the local network, and a page for each service that the app lists.
import type { ServicesDirectory } from '../src/services/directory/directoryDocument';
import { Refusal, Reply, type Routes } from './http';

/** It says of the explorer what holds here. The app has a screen for it, so nobody is led to the address. */
const DIRECTORY: ServicesDirectory = {
  schema_version: 1,
  updated_at: '2026-12-01',
  services: [
    {
      id: 'explorer',
      name: 'BlockDAG Explorer',
      description: 'See the blocks and transactions of the local network. Balances and amounts stay hidden.',
      categories: ['verify'],
      status: 'Live',
      tags: ['Chain data', 'No balances', 'Search'],
      action: 'Open the explorer',
      href: 'https://explorer.example/',
      icon: 'search',
    },
  ],
};

export const servicesRoutes: Routes = {
  'GET /services.v1.json': () => DIRECTORY,
  'GET /service/*': ({ rest }) => {
    if (!/^[a-z0-9-]{1,64}$/.test(rest)) throw new Refusal(404, 'There is no such service.');
    return new Reply(page(rest), 'text/html');
  },
};

const page = (name: string) => `<!doctype html>
<html lang="en">
<meta name="viewport" content="width=device-width">
<title>${name}</title>
<h1>${name}</h1>
<p>This service is not part of the local network. A deployment of the wallet sets the address of the real one.</p>
</html>`;
