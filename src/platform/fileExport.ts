// Gives the user a text as a file, in whatever way the platform allows.
import { clock } from './clock';
import { copyText } from './clipboard';
import { isInstalledApp } from './platformKind';

/** "cancelled": the user closed the share sheet, and nothing was saved. */
export type ExportOutcome = 'shared' | 'copied' | 'downloaded' | 'cancelled';

/** Fails only when not even a download can be started. */
export async function exportTextFile(name: string, mediaType: string, text: string): Promise<ExportOutcome> {
  const file = new File([text], name, { type: mediaType });
  if (!isInstalledApp()) {
    try {
      return download(file);
    } catch {
      // The ways of the shells may still work.
    }
  }
  return (await share(file)) ?? ((await copyText(text)) ? 'copied' : download(file));
}

/** Undefined where files cannot be shared. */
async function share(file: File): Promise<ExportOutcome | undefined> {
  const content = { files: [file], title: file.name };
  try {
    if (!navigator.canShare(content)) return undefined;
    await navigator.share(content);
    return 'shared';
  } catch (failure) {
    return failure instanceof Error && failure.name === 'AbortError' ? 'cancelled' : undefined;
  }
}

export function download(file: File): 'downloaded' {
  const url = URL.createObjectURL(file);
  void clock.sleep(10_000).then(() => URL.revokeObjectURL(url)); // by then the browser has read it
  const link = document.createElement('a');
  Object.assign(link, { href: url, download: file.name, rel: 'noopener' });
  document.body.append(link);
  link.click();
  link.remove();
  return 'downloaded';
}
