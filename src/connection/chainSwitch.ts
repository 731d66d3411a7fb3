// While the desktop takes its chain from another source, its wallet service is away for a while.
let isSwitching = false;

export const chainSourceSwitching = () => isSwitching;

export async function whileSwitchingChainSource<Answer>(work: () => Promise<Answer>): Promise<Answer> {
  isSwitching = true;
  try {
    return await work();
  } finally {
    isSwitching = false;
  }
}
