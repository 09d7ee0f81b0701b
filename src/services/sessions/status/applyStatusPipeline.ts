// What every list of sessions runs before it is shown: settles the statuses, tells which session runs on this device and,
// unless only statuses are asked for, which visits are verified by location. Changes the given sessions in place.
import { databaseService } from '../../../database/databaseService';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { logger } from '../../../ground/logger/logger';
import { isEvvSessionBatch } from '../../../queries/sessions/evvSessions';
import { signedInUserId } from '../../../queries/signedInUser';
import type { Session } from '../list/Session';
import { runStatusPipeline, type StatusPipelineOptions } from './runStatusPipeline';
import { hasSessionEnded } from './sessionStatusRules';

const log = logger.child('SessionStatus');

const NOT_CLASSIFIED: ReadonlyMap<string, boolean> = new Map();

/**
 * Without a session that is known to run here, the practitioner's own running session of today is taken up. Rejects when
 * the sessions' data can't be read.
 */
export async function applyStatusPipeline(
  sessions: readonly Session[],
  inProgressId: string | null | undefined,
  options: StatusPipelineOptions = {},
): Promise<void> {
  const [markedId, evvAnswers] = await Promise.all([
    databaseService.getInProgressSessionId(inProgressId ? null : signedInUserId()),
    options.statusesOnly ? NOT_CLASSIFIED : classifyStarted(sessions),
    runStatusPipeline(sessions, options),
  ]);
  const runningId = markedId || inProgressId;
  const left: Session[] = [];
  for (const session of sessions) {
    const isEvv = evvAnswers.get(session.id);
    if (isEvv !== undefined) session.isEvvSession = isEvv;
    // Another device may have ended the session, or the office canceled it, since the screen was told that it runs.
    if (session.id === runningId && !hasSessionEnded(session.assignmentStatus)) {
      session.status = 'in-progress';
    } else if (session.status === 'in-progress') {
      session.status = 'incomplete';
      session.assignmentStatus = 'Incomplete';
      left.push(session);
    }
  }
  await runStatusPipeline(left, options);
}

async function classifyStarted(sessions: readonly Session[]): Promise<Map<string, boolean>> {
  if (!featureFlagService.isEnabled('enableGeoLocation')) return new Map();
  try {
    return await isEvvSessionBatch(
      sessions.filter(({ actualStartTime }) => actualStartTime).map(({ id }) => id),
    );
  } catch (error) {
    log.warn('EVV classification for the session list failed:', error);
    return new Map();
  }
}
