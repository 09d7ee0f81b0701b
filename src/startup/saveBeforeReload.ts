// Whoever takes a slow save for a hung window reaches for the reload keys. They would cut the save in half, and lose what
// was typed last. What stands in an unsaved form no save keeps: there the person is asked.

import { mayLoseForms } from '../ground/platform/mayLoseForms';
import { settleWithin } from '../shared/time/waiting';

/** As long as the host waits for a window that closes. */
const SAVE_WAIT_MS = 2_000;

/** Called once as the interface starts. `save` may reject. */
export function saveBeforeReload(save: () => Promise<unknown>, reload = () => location.reload()): void {
  let isAsking = false;
  const saveAndReload = async () => {
    if (isAsking) return;
    isAsking = true;
    const isWanted = await mayLoseForms('Reload');
    isAsking = false;
    if (!isWanted) return;
    await settleWithin(save(), SAVE_WAIT_MS);
    reload();
  };
  globalThis.addEventListener?.(
    'keydown',
    (event) => {
      if (!isReloadKey(event)) return;
      event.preventDefault();
      if (!event.repeat) void saveAndReload();
    },
    { capture: true },
  );
}

function isReloadKey({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
  return key === 'F5' || ((ctrlKey || metaKey) && !altKey && key.toLowerCase() === 'r');
}
