import type { ExclusionEvent } from '../../../../shared/observations/observationNotes';

/** The events of this device that the server's trail lacks. */
export const missingExclusionEvents = (
  local: readonly ExclusionEvent[],
  server: readonly ExclusionEvent[],
): ExclusionEvent[] => local.filter((event) => !server.some((other) => isSameEvent(event, other)));

const isSameEvent = (a: ExclusionEvent, b: ExclusionEvent): boolean =>
  a.kind === b.kind && a.occurredAt === b.occurredAt && a.actorName === b.actorName;
