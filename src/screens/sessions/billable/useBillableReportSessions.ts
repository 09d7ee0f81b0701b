// The practitioner's sessions of a report period, read for each period and set of filters, and again when anything changed.
import { useEffect, useState } from 'react';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { useFollowStoredData } from '../../../components/hooks/useFollowStoredData';
import { logger } from '../../../ground/logger/logger';
import type { Session } from '../../../services/sessions/list/Session';
import {
  type SessionFilters,
  sessionPassesFilters,
} from '../../../services/sessions/list/sessionPassesFilters';
import { loadMySessionsInRange } from '../../../stores/sessions/useSessionsStore';
import { useNewestRun } from '../../carePlan/useNewestRun';
import type { ReportPeriod } from './reportPeriods';

const log = logger.child('BillableReportQuery');

/** Null when they can't be read. */
export async function loadBillableReportSessions(
  start: Date,
  end: Date,
  filters: SessionFilters,
): Promise<Session[] | null> {
  try {
    const sessions = await loadMySessionsInRange(start, end);
    return sessions?.filter((session) => sessionPassesFilters(session, filters)) ?? null;
  } catch (error) {
    log.note('Billable report session load failed:', error);
    return null;
  }
}

export interface BillableReportSessions {
  /** Null until they are read. */
  readonly sessions: readonly Session[] | null;
  readonly failed: boolean;
}

export function useBillableReportSessions(
  period: ReportPeriod | null,
  filters: SessionFilters,
): BillableReportSessions {
  const { statusFilter, locationFilter, serviceFilter, studentFilter } = filters;
  const key =
    period &&
    JSON.stringify([
      period.start.getTime(),
      period.end.getTime(),
      statusFilter,
      locationFilter,
      serviceFilter,
      studentFilter,
    ]);
  const [answer, setAnswer] = useState<{ key: string; sessions: readonly Session[] | null } | null>(null);
  const startRun = useNewestRun();
  const read = useEventCallback(() => {
    const isNewest = startRun();
    if (!period || key === null) return;
    void loadBillableReportSessions(period.start, period.end, filters).then((sessions) => {
      // What was read stays while it can't be read again.
      if (isNewest()) setAnswer((shown) => (!sessions && shown?.key === key ? shown : { key, sessions }));
    });
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the key stands for the period and the filters
  useEffect(read, [key, read]);
  useFollowStoredData(read, key !== null);
  const current = key !== null && answer?.key === key ? answer : null;
  return { sessions: current?.sessions ?? null, failed: current?.sessions === null };
}
