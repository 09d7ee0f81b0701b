// Remembers for the page that the machine has locked. The page asks while it comes back to the foreground
// and needs the answer at once, before it draws a frame, so the answer is kept here.

import type { DeviceLockBridge, PowerEvent } from '../contract';

export interface DeviceLock {
  bridge: DeviceLockBridge;
  onMachineLocked(event: PowerEvent): void;
  onMachineAwake(event: PowerEvent): void;
}

export function createDeviceLock(): DeviceLock {
  const listeners = new Set<(event: PowerEvent) => void>();
  let locked = false;

  function notify(event: PowerEvent): void {
    for (const listener of [...listeners]) {
      try {
        listener(event);
      } catch (error) {
        console.warn('[device-lock] power event listener threw', error);
      }
    }
  }

  return {
    bridge: {
      isSupported: () => true,
      consumeDeviceLocked() {
        const wasLocked = locked;
        locked = false;
        return wasLocked;
      },
      subscribe(listener) {
        if (typeof listener !== 'function') return () => {};
        listeners.add(listener);
        return () => listeners.delete(listener);
      },
    },
    onMachineLocked(event) {
      locked = true;
      notify(event);
    },
    onMachineAwake: notify,
  };
}
