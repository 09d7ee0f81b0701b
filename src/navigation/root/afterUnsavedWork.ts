// What takes the place of all screens at once would take along what somebody has typed there. Where it can wait, it waits until
// everything is saved or given up.
import { hasUnsavedWork } from '../../ground/platform/unsavedForms';

const LOOK_AGAIN_MS = 1_000;

/** At once when there is none. Gives the function that ends the wait. */
export function afterUnsavedWork(task: () => void): () => void {
  if (!hasUnsavedWork()) {
    task();
    return () => undefined;
  }
  const timer = setInterval(() => {
    if (hasUnsavedWork()) return;
    clearInterval(timer);
    task();
  }, LOOK_AGAIN_MS);
  return () => clearInterval(timer);
}
