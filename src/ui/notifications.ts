// The system's notifications. They are a courtesy: whatever fails here is no failure of ours.

/** Asks the user once. */
export async function requestNotificationPermission(): Promise<boolean> {
  try {
    if (!('Notification' in globalThis) || Notification.permission === 'denied') return false;
    return Notification.permission === 'granted' || (await Notification.requestPermission()) === 'granted';
  } catch {
    return false;
  }
}

export function showSystemNotification(title: string, body: string): void {
  try {
    if (Notification.permission === 'granted') new Notification(title, { body, icon: './icon-192.png' });
  } catch {
    // Some browsers know notifications and refuse them to pages.
  }
}
