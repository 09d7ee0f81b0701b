// Tells the page when the machine locks, sleeps, wakes and unlocks. The page cannot see that itself:
// to it, a covered window and a locked machine look the same. Nothing is stored here.

import { EVENTS } from '../channels';
import type { PowerEvent } from '../contract';
import type { BrowserWindow, PowerMonitor } from '../framework/types';

/** A sleeping machine wakes to the login window, so a suspend counts as locked. */
export const POWER_EVENT_CHANNELS: Readonly<Record<PowerEvent, string>> = {
  'lock-screen': EVENTS.machineLocked,
  suspend: EVENTS.machineLocked,
  'unlock-screen': EVENTS.machineAwake,
  resume: EVENTS.machineAwake,
};

export function installDeviceLockBridge(options: {
  powerMonitor: Pick<PowerMonitor, 'on'>;
  appWindows(): BrowserWindow[];
  log?(line: string): void;
}): void {
  const { powerMonitor, appWindows, log = console.log } = options;
  for (const [name, channel] of Object.entries(POWER_EVENT_CHANNELS) as [PowerEvent, string][]) {
    powerMonitor.on(name, () => {
      log(`[device-lock] ${name}`);
      for (const window of appWindows()) {
        if (window.isDestroyed()) continue;
        try {
          window.webContents.send(channel, name);
        } catch {
          // This page went away between the test and the send; the others still hear of the event.
        }
      }
    });
  }
}
