// What the server refused in the last pushes, for the support report that follows a failed sync.

import type { PushFailureRecord } from '../pushTypes';

const MAX_FAILURES = 100;
const MAX_FAILURE_TEXT = 4000;

let failures: PushFailureRecord[] = [];

export const getLastPushFailures = (): readonly PushFailureRecord[] => failures;

export function resetPushFailures(): void {
  failures = [];
}

export function recordPushFailure({ tableName, error, item }: PushFailureRecord): void {
  if (failures.length >= MAX_FAILURES) return;
  failures.push({
    tableName,
    error: error.slice(0, MAX_FAILURE_TEXT),
    item: item.slice(0, MAX_FAILURE_TEXT),
  });
}
