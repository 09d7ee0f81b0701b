// Reads single sessions and lists of sessions for screens that don't show the calendar's own list.

import type { SqlValue } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { logger } from '../../ground/logger/logger';
import { OF_PRACTITIONER_SQL, PERIOD_RANGE_SQL } from '../../queries/sessions/sessionListSql';
import { explainMissingSession } from '../../services/sessions/list/explainMissingSession';
import { readSessionRows } from '../../services/sessions/list/readSessionRows';
import { getViewRange } from '../../services/sessions/list/sessionPeriods';
import { isHiddenDraftSession, isListableSession, toSession } from '../../services/sessions/list/toSession';
import { applyStatusPipeline } from '../../services/sessions/status/applyStatusPipeline';
import type { StatusPipelineOptions } from '../../services/sessions/status/runStatusPipeline';
import { sqlDayRangeParams } from '../../shared/time/dates';
import { useAuthStore } from '../auth/useAuthStore';
import type { ListedSession, Session, SessionsStore, SessionsViewMode } from './SessionsState';

const log = logger.child('SessionsStore');

/** Null when the session can't be shown, whatever the reason: the log tells it. */
export async function fetchSessionById(store: SessionsStore, assignmentId: string): Promise<Session | null> {
  return (await readSessionById(store, assignmentId)) ?? null;
}

/** Null for a session that isn't there or isn't to be shown; undefined when that can't be read. */
export async function readSessionById(
  store: SessionsStore,
  assignmentId: string,
): Promise<Session | null | undefined> {
  if (!databaseService.isReady()) {
    log.note('fetchSessionById: database not ready', { assignmentId });
    return undefined;
  }
  try {
    const [row] = await readSessionRows(' AND ea.id = ? LIMIT 1', [assignmentId]);
    if (!row) {
      await explainMissingSession(assignmentId);
      return null;
    }
    const session: Session = toSession(row);
    if (!isListableSession(session)) {
      warnHidden(session);
      return null;
    }
    await applyStatusPipeline([session], store.getState().inProgressSession?.id);
    return session;
  } catch (error) {
    log.warn('fetchSessionById error:', error);
    return undefined;
  }
}

/** Rejects when the read fails: an empty list says that the learner has no sessions. */
export function fetchSessionsForPatient(
  store: SessionsStore,
  patientId: string,
  date: Date,
  viewMode: SessionsViewMode,
): Promise<Session[]> {
  const { start, end } = getViewRange(date, viewMode, useAuthStore.getState().weekStartsOn);
  return readPeriod(store, ' AND c.id = ?', patientId, start, end);
}

/** Without their notes. Null without a database or a user. Rejects when the read fails. */
export async function readMySessionsInRange(
  store: SessionsStore,
  start: Date,
  end: Date,
): Promise<Session[] | null> {
  const { userId } = useAuthStore.getState();
  if (!databaseService.isReady() || !userId) return null;
  return readPeriod(store, OF_PRACTITIONER_SQL, userId, start, end, { statusesOnly: true });
}

async function readPeriod(
  store: SessionsStore,
  condition: string,
  param: SqlValue,
  start: Date,
  end: Date,
  options?: StatusPipelineOptions,
): Promise<Session[]> {
  const rows = await readSessionRows(`${condition}${PERIOD_RANGE_SQL}`, [
    param,
    ...sqlDayRangeParams(start, end),
  ]);
  const sessions: Session[] = rows.map(toSession).filter(isListableSession);
  await applyStatusPipeline(sessions, store.getState().inProgressSession?.id, options);
  return sessions;
}

function warnHidden(session: ListedSession): void {
  const details = { assignmentId: session.id };
  if (session.validationStatus === 'Generating') {
    log.warn('fetchSessionById: hiding a session whose note is still generating', details);
  } else if (isHiddenDraftSession(session)) {
    log.note('fetchSessionById: hiding a Draft session', details);
  } else {
    log.warn('fetchSessionById: hiding a session marked for deletion', details);
  }
}
