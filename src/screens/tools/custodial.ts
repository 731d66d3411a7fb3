/** The wallet service does this only for wallets whose keys it holds. A figure that merely contains 403 says nothing. */
export function isCustodialRefusal(message: string): boolean {
  return /custodial|\b403\b/i.test(message);
}
