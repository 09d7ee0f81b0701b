// Whoever takes a slow save for a hung window reaches for the reload keys. They would cut the save in half, and lose what
// was typed last.
import { settleWithin } from '../shared/time/waiting';

/** As long as the host waits for a window that closes. */
const SAVE_WAIT_MS = 2_000;

/** Called once as the interface starts. `save` may reject. */
export function saveBeforeReload(save: () => Promise<unknown>, reload = () => location.reload()): void {
  globalThis.addEventListener?.(
    'keydown',
    (event) => {
      if (!isReloadKey(event)) return;
      event.preventDefault();
      if (!event.repeat) void settleWithin(save(), SAVE_WAIT_MS).then(reload);
    },
    { capture: true },
  );
}

function isReloadKey({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
  return key === 'F5' || ((ctrlKey || metaKey) && !altKey && key.toLowerCase() === 'r');
}
