// Since when pushes have gone unanswered. An outage belongs to one database connection; it is reported once.

import { databaseService } from '../../../database/databaseService';
import { onEverythingPushed } from '../push/startPush';

/** From then on an outage is an error and not something to wait for. */
export const TRANSIENT_PUSH_ESCALATION_MS = 4 * 60 * 60_000;

interface PushOutage {
  since: number;
  generation: number;
  isFiled: boolean;
}

let outage: PushOutage | null = null;

export function forgetPushOutage(): void {
  outage = null;
}

/** Gives how long the outage lasts, counted from its oldest unsent change when that is older. */
export function notePushOutage(oldestUnsentAt: string): number {
  const generation = databaseService.connectionGeneration;
  if (outage?.generation !== generation) outage = { since: Date.now(), generation, isFiled: false };
  const changedAt = Date.parse(oldestUnsentAt);
  return Date.now() - Math.min(outage.since, Number.isNaN(changedAt) ? outage.since : changedAt);
}

/** True once in each outage. */
export function claimOutageReport(): boolean {
  if (!outage || outage.isFiled) return false;
  outage.isFiled = true;
  return true;
}

onEverythingPushed(forgetPushOutage);
