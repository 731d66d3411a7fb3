import '../i18n/en/status';

const NODE_BUSY = /resource.?exhausted|too many clients|max.?clients|connection limit|server is busy/i;
const NETWORK = /connection reset|connection refused|broken pipe|transport|rpc error|timed out|timeout|unavailable|eof/i;

/** What an error of the wallet service comes to for the user. */
export function daemonErrorText(error: string) {
  if (NODE_BUSY.test(error)) return 'daemonError.nodeBusy';
  return NETWORK.test(error) ? 'daemonError.network' : 'daemonError.generic';
}
