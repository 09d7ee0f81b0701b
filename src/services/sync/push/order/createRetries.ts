// Remembers failures of an update that was sent because the server already held the row that was to be created: what the
// queue still owes then is an update.

const failures = new WeakSet<object>();

export function markCreateRetriedAsUpdate(error: unknown): void {
  if (typeof error === 'object' && error !== null) failures.add(error);
}

export const wasCreateRetriedAsUpdate = (error: unknown): boolean =>
  typeof error === 'object' && error !== null && failures.has(error);
