// Why the server refused queued changes; the list of queued changes in the settings shows it. The reasons of another
// database connection never show.

export type PushRefusalReason = 'not_permitted';

const refusals = new Map<string, { reason: PushRefusalReason; generation: number }>();

export function notePushRefusalReason(changeId: string, reason: PushRefusalReason, generation: number): void {
  refusals.set(changeId, { reason, generation });
}

export function forgetPushRefusalReason(changeId: string): void {
  refusals.delete(changeId);
}

/** Keeps the reasons of the changes that are still queued. */
export function prunePushRefusalReasons(changeIds: Iterable<string>, generation: number): void {
  if (refusals.size === 0) return;
  const queued = new Set(changeIds);
  for (const [changeId, refusal] of refusals) {
    if (!queued.has(changeId) || refusal.generation !== generation) refusals.delete(changeId);
  }
}

export function pushRefusalReasonsFor(generation: number): Map<string, PushRefusalReason> {
  return new Map(
    [...refusals]
      .filter(([, refusal]) => refusal.generation === generation)
      .map(([changeId, { reason }]) => [changeId, reason]),
  );
}
