// Prompts also fade on a device that doesn't know yet which level somebody has chosen meanwhile. Being the newer change, the
// fade would undo the choice. It only counts for the level from which it came: where somebody chose another one after that,
// the choice stays in force, as it would have on one device, and the fade stands before it in the history. Of two choices the
// newer one counts, and whoever made it has the target's own row say so, too.
import { DELETED_PROMPT_LEVEL_SEQUENCE, SYSTEM_CONTACT_ID } from '../../../config/clinicalIds';
import { IN_ID_LIST, idInAnyCase, inAnyCaseSql } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { changeAndSend, updateRow } from '../../../queries/queuedWrites';
import { signedInUserId } from '../../../queries/signedInUser';
import {
  fadeChangeId,
  findPromptLevelInForce,
  type PromptChange,
} from '../../../queries/targets/targetPrompts';
import { idsEqual } from '../../../shared/ids/idsEqual';
import { parseUtcMs, sqlUtcDateTimeExpr, toSqlUtcDateTime } from '../../../shared/time/dates';

interface StoredChange extends PromptChange {
  readonly targetId: string;
  readonly isAutomatic: number;
}

const ACTIVITY = 'kvt_promptlifecycleactivity';
/** A fade that took longer to reach the server than this is left to the office. */
const WATCHED_MS = 60 * 86_400_000;

const log = logger.child('restoreChosenPrompts');
/** The server may refuse the change; asking again after each sync would never end. */
const triedFadeIds = new Set<string>();
const triedChoiceIds = new Set<string>();

export async function restoreChosenPrompts(): Promise<void> {
  const userId = signedInUserId();
  if (!userId) return;
  await passOverFades();
  await restoreOwnChoices(userId);
}

async function passOverFades(): Promise<void> {
  const changes = await readChanges();
  for (const targetId of new Set(changes.map((change) => change.targetId))) {
    const [fades, choice] = findOvertaken(changes.filter((change) => change.targetId === targetId));
    if (!choice || fades.every(({ id }) => triedFadeIds.has(id))) continue;
    for (const { id } of fades) triedFadeIds.add(id);
    log.info('a prompt level that was chosen stays in force', { targetId });
    const changedOn = toSqlUtcDateTime(new Date(parseUtcMs(choice.changedOn) - 1000));
    await changeAndSend(async (tx) => {
      for (const { id } of fades) await updateRow(tx, ACTIVITY, id, { kvt_changedon: changedOn });
      const inForce = await findPromptLevelInForce(targetId, tx);
      const [target] = await tx.executeSql<{ levelId: string | null }>(
        'SELECT kvt_activeprompt_id AS levelId FROM msemr_goal WHERE id = ?',
        [targetId],
      );
      const isFaded = fades.some(({ levelId }) => idsEqual(levelId, target?.levelId));
      if (!inForce || !isFaded || idsEqual(inForce.levelId, target?.levelId)) return;
      await updateRow(tx, 'msemr_goal', targetId, { kvt_activeprompt_id: inForce.levelId });
    });
  }
}

/** The row keeps the level of the device that was sent last, and others read that row. */
async function restoreOwnChoices(userId: string): Promise<void> {
  for (const { id, targetId, levelId } of await readOverwrittenChoices(userId)) {
    if (triedChoiceIds.has(id)) continue;
    triedChoiceIds.add(id);
    log.info('writing the prompt level of a target anew', { targetId });
    await changeAndSend((tx) => updateRow(tx, 'msemr_goal', targetId, { kvt_activeprompt_id: levelId }));
  }
}

/**
 * The person's choices that are in force while the row names the level from the change before. Any other level was put there by
 * somebody who knew the choice.
 */
function readOverwrittenChoices(userId: string): Promise<Omit<StoredChange, 'isAutomatic' | 'changedOn'>[]> {
  const changedOn = sqlUtcDateTimeExpr('change.kvt_changedon');
  return databaseService.executeSql(
    `WITH ranked AS (
       SELECT change.id, lower(change.kvt_target_id) AS targetId, change.kvt_promptlevel_id AS levelId,
         lower(change.kvt_changedby_id) AS changedBy, ${changedOn} AS changedOn,
         row_number() OVER (PARTITION BY lower(change.kvt_target_id) ORDER BY ${changedOn} DESC, change.id DESC) AS place
       FROM ${ACTIVITY} change LEFT JOIN kvt_promptlevel level ON level.id = change.kvt_promptlevel_id
       WHERE change.kvt_changedon IS NOT NULL AND COALESCE(level.kvt_sequence, 0) <> ${DELETED_PROMPT_LEVEL_SEQUENCE}
         AND change.kvt_target_id IN (SELECT kvt_target_id FROM ${ACTIVITY} WHERE kvt_changedby_id ${IN_ID_LIST}))
     SELECT newest.id, g.id AS targetId, newest.levelId FROM ranked newest
     JOIN ranked previous ON previous.targetId = newest.targetId AND previous.place = 2
     JOIN msemr_goal g ON g.id ${inAnyCaseSql('newest.targetId')}
     WHERE newest.place = 1 AND newest.changedBy = ? AND newest.changedOn > ?
       AND lower(g.kvt_activeprompt_id) = lower(previous.levelId) AND lower(previous.levelId) <> lower(newest.levelId)`,
    [idInAnyCase(userId), userId.toLowerCase(), toSqlUtcDateTime(new Date(Date.now() - WATCHED_MS))],
  );
}

/** Oldest first, of the targets whose prompts have faded lately. */
function readChanges(): Promise<StoredChange[]> {
  const changedOn = sqlUtcDateTimeExpr('kvt_changedon');
  return databaseService.executeSql<StoredChange>(
    `SELECT id, kvt_target_id AS targetId, kvt_promptlevel_id AS levelId, kvt_changedon AS changedOn,
       lower(COALESCE(kvt_changedby_id, '')) = '${SYSTEM_CONTACT_ID}' AS isAutomatic
     FROM ${ACTIVITY}
     WHERE kvt_changedon IS NOT NULL AND kvt_promptlevel_id IS NOT NULL AND kvt_target_id IN (
       SELECT kvt_target_id FROM ${ACTIVITY}
       WHERE kvt_changedby_id ${inAnyCaseSql(`'${SYSTEM_CONTACT_ID}'`)} AND ${changedOn} > ?)
     ORDER BY ${changedOn}, id`,
    [toSqlUtcDateTime(new Date(Date.now() - WATCHED_MS))],
  );
}

/** The newest choice that fades have passed over, with those fades: also what has faded on from one of them. */
function findOvertaken(changes: readonly StoredChange[]): [fades: StoredChange[], choice?: StoredChange] {
  const choice = changes.findLast(({ isAutomatic }) => !isAutomatic);
  if (!choice) return [[]];
  const place = changes.indexOf(choice);
  const before = changes.slice(0, place);
  const fades: StoredChange[] = [];
  for (const change of changes.slice(place + 1)) {
    const isFrom = ({ id }: StoredChange) => idsEqual(fadeChangeId(id, change.levelId), change.id);
    if ([...before, ...fades].some(isFrom)) fades.push(change);
  }
  return fades.length > 0 ? [fades, choice] : [[]];
}
