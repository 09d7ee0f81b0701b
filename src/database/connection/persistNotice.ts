// Tells whoever listens that the in-memory database is not being saved, and when it is saved again.

type FailureListener = (consecutiveFailures: number) => void;
type RecoveredListener = () => void;

const failureListeners = new Set<FailureListener>();
const recoveredListeners = new Set<RecoveredListener>();
let isFailing = false;

export function onPersistFailure(listener: FailureListener): () => void {
  return subscribe(failureListeners, listener);
}

export function onPersistRecovered(listener: RecoveredListener): () => void {
  return subscribe(recoveredListeners, listener);
}

export function notifyPersistFailure(consecutiveFailures: number): void {
  isFailing = true;
  callAll(failureListeners, (listener) => listener(consecutiveFailures));
}

export function notifyPersistRecovered(): void {
  if (!isFailing) return;
  isFailing = false;
  callAll(recoveredListeners, (listener) => listener());
}

function subscribe<Listener>(listeners: Set<Listener>, listener: Listener): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

function callAll<Listener>(listeners: Set<Listener>, call: (listener: Listener) => void): void {
  for (const listener of [...listeners]) {
    try {
      call(listener);
    } catch {
      // A notice that cannot be shown must not fail the persist, nor keep the others from theirs.
    }
  }
}
