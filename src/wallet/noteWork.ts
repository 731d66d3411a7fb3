// Merging notes, paying and the wallet's own tidying up want the same notes. This keeps the last one out of the way.

let exclusiveWork: Promise<void> | undefined;
let maintenancePass: Promise<void> | undefined;

/** The user's own merge. Tidying up ends first, and none begins meanwhile. */
export async function runExclusive<Result>(work: () => Promise<Result>): Promise<Result> {
  let end = () => {};
  const mine = new Promise<void>((resolve) => (end = resolve));
  exclusiveWork = mine;
  try {
    await maintenancePass;
    return await work();
  } finally {
    if (exclusiveWork === mine) exclusiveWork = undefined;
    end();
  }
}

/** Gives false when the user's work goes first. A failure is the caller's to note. */
export async function runMaintenancePass(pass: () => Promise<void>): Promise<boolean> {
  if (exclusiveWork || maintenancePass) return false;
  const running = pass();
  const mine = running.catch(() => {});
  maintenancePass = mine;
  try {
    await running;
    return true;
  } finally {
    if (maintenancePass === mine) maintenancePass = undefined;
  }
}

/** What a payment waits for, unless it runs within `runExclusive` itself. It never fails. */
export function activeNoteWork(): Promise<void> | undefined {
  return exclusiveWork ?? maintenancePass; // the user's work waits for the other, and so ends last
}
