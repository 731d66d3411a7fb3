// The server may get a new release while a page is open. It then lacks the files that this page has yet to load.
const TAKEN_KEY = 'release_taken';

let free = async (): Promise<void> => {};

/** `whenFree`: loading the page again cuts nothing off. */
export function plugFree(whenFree: typeof free): void {
  free = whenFree;
}

/** The server's release, named after its entry, when it is not this page's. That name changes with anything in the app. */
export async function newRelease(): Promise<string | undefined> {
  try {
    const answer = await fetch('/', { cache: 'no-cache' });
    const page = new DOMParser().parseFromString(await answer.text(), 'text/html');
    const entry = page.querySelector('script[type="module"]')?.getAttribute('src');
    const isOwn = [...document.scripts].some((script) => script.getAttribute('src') === entry);
    return entry && !isOwn ? entry : undefined;
  } catch {
    return undefined; // no network: this one goes on
  }
}

/** For a part that the user waits for and the server lacks. Returns only where no new release takes the page over. */
export async function takeNewRelease(): Promise<void> {
  const release = await newRelease();
  // Once for each: a cache on the way may go on giving the old page.
  if (!release || sessionStorage.getItem(TAKEN_KEY) === release) return;
  await free();
  sessionStorage.setItem(TAKEN_KEY, release);
  location.reload();
  await new Promise(() => {});
}
