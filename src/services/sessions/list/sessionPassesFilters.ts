// The filters of the session list. A session without a place or a service is never hidden by a filter on them.

import type { SessionStatus } from '../../../shared/sessions/sessionStatusTypes';
import { applyDeclinedOverride } from '../status/sessionStatusRules';
import type { ListedSession } from './Session';
import type { SessionsViewMode } from './sessionPeriods';

/** An empty list lets every session through. */
export interface SessionFilters {
  /** Lies in the shown period. */
  readonly date: Date;
  readonly viewMode: SessionsViewMode;
  readonly statusFilter: readonly SessionStatus[];
  readonly locationFilter: readonly string[];
  readonly serviceFilter: readonly string[];
  /** Ids of learners; names of those without an id. */
  readonly studentFilter: readonly string[];
}

export function sessionPassesFilters(session: ListedSession, filters: SessionFilters): boolean {
  const { locationName, serviceName, patientId, patientName } = session;
  return (
    allows(filters.statusFilter, applyDeclinedOverride(session)) &&
    (!locationName || allows(filters.locationFilter, locationName)) &&
    (!serviceName || allows(filters.serviceFilter, serviceName)) &&
    allows(filters.studentFilter, patientId ?? patientName)
  );
}

const allows = <Value>(chosen: readonly Value[], value: Value): boolean =>
  chosen.length === 0 || chosen.includes(value);
