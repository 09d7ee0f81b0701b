// Tells screens and services that the value of some flag may have changed.

const listeners = new Set<() => void>();
let revision = 0;

/** Gives the function that removes the listener. */
export function onFeatureFlagsChanged(listener: () => void): () => void {
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
  };
}

/** How many changes there were in this run. */
export function getFeatureFlagRevision(): number {
  return revision;
}

export function notifyFeatureFlagsChanged(): void {
  revision += 1;
  for (const listener of [...listeners]) listener();
}
