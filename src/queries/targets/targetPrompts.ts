// The prompt level that is in force on a target, and the one that follows it.
import {
  DELETED_PROMPT_LEVEL_SEQUENCE,
  INDEPENDENT_PROMPT_LEVEL_ID,
  SYSTEM_CONTACT_ID,
} from '../../config/clinicalIds';
import { IN_ID_LIST, idInAnyCase } from '../../database/base/idList';
import type { SqlRunner } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { generateId } from '../../ground/ids/ids';
import { idsEqual } from '../../shared/ids/idsEqual';
import { type OrderedPromptLevel, orderPromptLevels } from '../../shared/targets/promptLevels';
import { sqlUtcDateTimeExpr } from '../../shared/time/dates';
import { changeAndSend, insertRow, type QueuedWriter, updateRow } from '../queuedWrites';
import { originId, sharedRows } from '../sharedRows';
import { requireLoggedInUserId } from '../signedInUser';
import { timeAfterNewestChange } from './timeAfterNewestChange';

const ACTIVITY = 'kvt_promptlifecycleactivity';

export interface PromptLevelName {
  id: string;
  name: string;
}

/** The first of the target's own levels when none is given; Independent after the last. */
export async function getNextPromptLevel(
  targetId: string,
  currentLevelId?: string | null,
): Promise<PromptLevelName> {
  const stored = await databaseService.executeSql<OrderedPromptLevel>(
    `SELECT id, COALESCE(kvt_name, '') AS name, COALESCE(kvt_sequence, 0) AS sortOrder FROM kvt_promptlevel
     WHERE kvt_target_id = ? AND COALESCE(kvt_sequence, 0) <> ? ORDER BY id`,
    [targetId, DELETED_PROMPT_LEVEL_SEQUENCE],
  );
  const levels = orderPromptLevels(stored, null, false);
  const next = currentLevelId
    ? levels[levels.findIndex(({ id }) => idsEqual(id, currentLevelId)) + 1 || levels.length]
    : levels[0];
  return next ? { id: next.id, name: next.name } : { id: INDEPENDENT_PROMPT_LEVEL_ID, name: 'Independent' };
}

export interface PromptChange {
  /** Of the activity that records it. */
  readonly id: string;
  readonly levelId: string;
  readonly changedOn: string;
}

/** The newest change to a level that was not removed since: its level is the one in force. */
export async function findPromptLevelInForce(
  targetId: string,
  db: SqlRunner = databaseService,
): Promise<PromptChange | undefined> {
  const [change] = await db.executeSql<PromptChange>(
    `SELECT change.id, change.kvt_promptlevel_id AS levelId, change.kvt_changedon AS changedOn FROM ${ACTIVITY} change
     LEFT JOIN kvt_promptlevel level ON level.id = change.kvt_promptlevel_id
     WHERE change.kvt_target_id ${IN_ID_LIST} AND change.kvt_changedon IS NOT NULL
       AND COALESCE(level.kvt_sequence, 0) <> ${DELETED_PROMPT_LEVEL_SEQUENCE}
     ORDER BY ${sqlUtcDateTimeExpr('change.kvt_changedon')} DESC, change.id DESC LIMIT 1`,
    [idInAnyCase(targetId)],
  );
  return change;
}

export async function setActivePromptLevel(
  targetId: string,
  levelId: string,
  automatic: boolean,
  beforeWrite?: () => void,
): Promise<void> {
  const changedById = automatic ? SYSTEM_CONTACT_ID : requireLoggedInUserId();
  return changeAndSend(async (tx) => {
    beforeWrite?.();
    await writeActivePromptLevel(tx, targetId, levelId, changedById);
  });
}

/**
 * Brings the level into force to which prompts fade from that of the given change; false when another change has followed it
 * already. Devices that let them fade from the same change make one change of it.
 */
export function fadePromptLevel(
  targetId: string,
  from: Pick<PromptChange, 'id'>,
  levelId: string,
): Promise<boolean> {
  return changeAndSend(async (tx) => {
    const id = originId([from.id, 'fade', levelId]);
    const [known] = await tx.executeSql(`SELECT 1 FROM ${ACTIVITY} WHERE id = ?`, [id]);
    if (known || (await findPromptLevelInForce(targetId, tx))?.id !== from.id) return false;
    await writeActivePromptLevel(sharedRows(tx), targetId, levelId, SYSTEM_CONTACT_ID, id);
    return true;
  });
}

/** As `setActivePromptLevel`, as part of the caller's transaction. */
export async function writeActivePromptLevel(
  tx: QueuedWriter,
  targetId: string,
  levelId: string,
  changedById: string,
  activityId: string = generateId(),
): Promise<void> {
  const isKnown = await updateRow(tx, 'msemr_goal', targetId, { kvt_activeprompt_id: levelId });
  if (!isKnown) throw new Error(`setActivePromptLevel: no msemr_goal ${targetId}`);
  await insertRow(tx, ACTIVITY, activityId, {
    kvt_target_id: targetId,
    kvt_promptlevel_id: levelId,
    kvt_changedby_id: changedById,
    kvt_changedon: await timeAfterNewestChange(tx, ACTIVITY, targetId),
  });
}
