// The keys that close the window lie among those that people type with. Whoever presses its button means it.

import { mayLoseForms } from '../ground/platform/mayLoseForms';
import { hasUnsavedWork } from '../ground/platform/unsavedForms';

/** Called once as the interface starts. */
export function askBeforeClosingKeys(close = () => globalThis.close()): void {
  let isAsking = false;
  const askAndClose = async () => {
    if (isAsking) return;
    isAsking = true;
    const isWanted = await mayLoseForms('Close');
    isAsking = false;
    if (isWanted) close();
  };
  globalThis.addEventListener?.(
    'keydown',
    (event) => {
      if (!isClosingKey(event) || !hasUnsavedWork()) return;
      event.preventDefault();
      void askAndClose();
    },
    { capture: true },
  );
}

function isClosingKey({ key, ctrlKey, metaKey, altKey }: KeyboardEvent): boolean {
  return (ctrlKey || metaKey) && !altKey && ['w', 'f4'].includes(key.toLowerCase());
}
