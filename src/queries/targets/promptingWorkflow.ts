// How a target's prompts fade, and the levels through which they do. Levels without a target are shared by all; a level
// that was removed stays stored, as earlier trials name it.
import {
  DELETED_PROMPT_LEVEL_SEQUENCE,
  PROMPT_LEVEL_RESPONSE_TYPE_ID,
  SYSTEM_CONTACT_ID,
} from '../../config/clinicalIds';
import {
  GOALTARGET_MEASURE_PROMPT_AUTOFADE,
  GOALTARGET_MEASURE_PROMPT_DELAY,
  GOALTARGET_MEASURE_PROMPT_FADING,
  GOALTARGET_MEASURE_PROMPT_SCORE,
  GOALTARGET_MEASURE_PROMPT_SESSIONS,
  GOALTARGET_MEASURE_PROMPT_STRATEGY,
} from '../../config/measures';
import type { SqlRunner, SqlValue } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import { combineGuidsStrict, generateId, generateIdFromValue } from '../../ground/ids/ids';
import { idsEqual } from '../../shared/ids/idsEqual';
import type { OrderedPromptLevel } from '../../shared/targets/promptLevels';
import { isTrueLike } from '../../shared/text/lenientBoolean';
import { sqlLowerIn } from '../../shared/text/sqlText';
import { isActiveRecordSql } from '../clinicalSql';
import { changeAndSend, insertRow, type QueuedWriter, sqlNow, updateRow } from '../queuedWrites';
import { requireLoggedInUserId } from '../signedInUser';
import { requireTarget } from './requireTarget';
import { writeDetailRow } from './targetDetails';
import { findPromptLevelInForce, writeActivePromptLevel } from './targetPrompts';

export interface PromptingWorkflow {
  /** Null until prompting is configured. */
  readonly fadingId: string | null;
  readonly strategyId: string | null;
  readonly delaySeconds: number | null;
  readonly minimumScore: number | null;
  readonly consecutiveSessions: number | null;
  /**
   * False also when nothing is stored.
   */
  readonly autoFade: boolean;
}

export interface PromptLevelContent {
  readonly name: string;
  readonly description: string | null;
  readonly scoreAsCorrect: boolean;
}

/**
 * Removed levels are included in this type, so whoever offers levels for choice has to filter by
 * `isDeleted`.
 */
export interface TargetPromptLevel extends OrderedPromptLevel, PromptLevelContent {
  readonly name: string;
  readonly isShared: boolean;
  readonly isDeleted: boolean;
}

export interface PromptDefinition extends PromptLevelContent {
  readonly id: string;
  readonly isOwn: boolean;
}

/**
 * One measure's value. Which of the three columns holds it depends on the measure; `yesNo` stays
 * raw until `isTrueLike` reads it.
 */
interface DetailRow {
  readonly measureId: string;
  readonly codeId: string | null;
  readonly integer: number | null;
  readonly yesNo: unknown;
}

type LevelRow = Omit<TargetPromptLevel, 'scoreAsCorrect' | 'isShared' | 'isDeleted'> & {
  readonly scoreAsCorrect: unknown;
  readonly targetId: string | null;
};

/**
 * What `loadPromptingWorkflow` asks for. A measure that is saved but not listed here would read as
 * unset.
 */
const MEASURES = [
  GOALTARGET_MEASURE_PROMPT_FADING,
  GOALTARGET_MEASURE_PROMPT_STRATEGY,
  GOALTARGET_MEASURE_PROMPT_DELAY,
  GOALTARGET_MEASURE_PROMPT_SCORE,
  GOALTARGET_MEASURE_PROMPT_SESSIONS,
  GOALTARGET_MEASURE_PROMPT_AUTOFADE,
];

export async function loadPromptingWorkflow(
  targetId: string,
  db: SqlRunner = databaseService,
): Promise<PromptingWorkflow> {
  // If a measure has several rows, the order by sequence and then id decides which one `detail`
  // finds first, so that repeated reads agree.
  const rows = await db.executeSql<DetailRow>(
    `SELECT lower(kvtemr_measure_id) AS measureId, lower(kvtemr_detailcode_id) AS codeId,
       kvtemr_detailinteger AS integer, kvtemr_detailboolean AS yesNo
     FROM kvtemr_goaltarget WHERE kvtemr_goalid_id = ? AND ${sqlLowerIn('kvtemr_measure_id', MEASURES)}
     ORDER BY kvt_sequence, id`,
    [targetId],
  );
  // The query lowers the stored id and this compares exactly, so the measure constants have to be
  // in lower case.
  const detail = (measureId: string) => rows.find((row) => row.measureId === measureId);
  return {
    fadingId: detail(GOALTARGET_MEASURE_PROMPT_FADING)?.codeId ?? null,
    strategyId: detail(GOALTARGET_MEASURE_PROMPT_STRATEGY)?.codeId ?? null,
    delaySeconds: detail(GOALTARGET_MEASURE_PROMPT_DELAY)?.integer ?? null,
    minimumScore: detail(GOALTARGET_MEASURE_PROMPT_SCORE)?.integer ?? null,
    consecutiveSessions: detail(GOALTARGET_MEASURE_PROMPT_SESSIONS)?.integer ?? null,
    autoFade: isTrueLike(detail(GOALTARGET_MEASURE_PROMPT_AUTOFADE)?.yesNo),
  };
}

/** The shared levels and the target's own, for `orderPromptLevels`. */
export async function listPromptLevelsForTarget(
  targetId: string,
  db: SqlRunner = databaseService,
): Promise<TargetPromptLevel[]> {
  // Levels with a blank name are left out, but removed ones are returned: `writeLevels` and
  // `addPromptLevels` need to see them. A level without a sequence counts as place 0.
  const rows = await db.executeSql<LevelRow>(
    `SELECT level.id, trim(level.kvt_name) AS name, level.kvt_description AS description,
       level.kvt_scoreascorrect AS scoreAsCorrect, COALESCE(level.kvt_sequence, 0) AS sortOrder,
       NULLIF(level.kvt_target_id, '') AS targetId
     FROM kvt_promptlevel level
     WHERE (COALESCE(level.kvt_target_id, '') IN ('', ?)) AND trim(COALESCE(level.kvt_name, '')) <> ''
       AND ${isActiveRecordSql('level')}
     ORDER BY level.kvt_sequence, level.id`,
    [targetId],
  );
  return rows.map(({ targetId: ownerId, scoreAsCorrect, ...level }) => ({
    ...level,
    scoreAsCorrect: isTrueLike(scoreAsCorrect),
    isShared: ownerId === null,
    isDeleted: level.sortOrder === DELETED_PROMPT_LEVEL_SEQUENCE,
  }));
}

/** What was edited of a workflow. Colleagues may have set it up, or changed it, since it was shown. */
export interface PromptingWorkflowEdit {
  /**
   * A field that is absent stays as it is stored; null clears it.
   */
  readonly changes: Partial<PromptingWorkflow>;
  /** The whole workflow, for a target that still has none. */
  readonly firstWorkflow?: PromptingWorkflow;
  /** The target's own, in their order. */
  readonly orderedLevels?: readonly (PromptLevelContent & { readonly id: string })[];
  readonly removedIds?: readonly string[];
  /** Comes into force. */
  readonly activeLevel?: {
    readonly id: string;
    /** Otherwise it only comes into force while `shownId` still is the one. */
    readonly isChosen: boolean;
    /**
     * What the user saw in force when the form was opened, null for none.
     */
    readonly shownId: string | null;
  } | null;
}

/**
 * Saves an edit in one transaction: the workflow's measures, then removals, then the order of the
 * levels, and last the level in force. Each later step reads what the earlier ones wrote, so the
 * order matters, and an error in any of them leaves nothing stored.
 */
export function savePromptingWorkflow(targetId: string, edit: PromptingWorkflowEdit): Promise<void> {
  // Without a `firstWorkflow`, a target that has none gets just the changes.
  const { changes, firstWorkflow = changes, orderedLevels = [], removedIds = [], activeLevel } = edit;
  return changeAndSend(async (tx) => {
    await requireTarget(tx, targetId);
    // Read inside the transaction and not taken from the form, as a colleague may have set up the
    // workflow since. The fading alone decides: a target with only a delay stored still counts as
    // not set up.
    const isSetUp = (await loadPromptingWorkflow(targetId, tx)).fadingId !== null;
    const workflow: Partial<PromptingWorkflow> = isSetUp ? changes : firstWorkflow;
    const nowIso = new Date().toISOString();
    const write = async (measureId: string, column: string, value: SqlValue | undefined, type: string) => {
      // Undefined means not edited. Null goes on and empties the column.
      if (value === undefined) return;
      await writeDetailRow(tx, {
        table: 'kvtemr_goaltarget',
        parentColumn: 'kvtemr_goalid_id',
        parentId: targetId,
        measureId,
        insertId: combineGuidsStrict(targetId, measureId),
        valueColumn: column,
        value,
        nullBehavior: 'update-to-null',
        insertExtras: { kvtemr_detailtype: type },
        updatedAt: nowIso,
      });
    };
    const whole = (measureId: string, value: number | null | undefined) =>
      write(measureId, 'kvtemr_detailinteger', value, 'WholeNumber');
    await write(GOALTARGET_MEASURE_PROMPT_FADING, 'kvtemr_detailcode_id', workflow.fadingId, 'Code');
    await write(GOALTARGET_MEASURE_PROMPT_STRATEGY, 'kvtemr_detailcode_id', workflow.strategyId, 'Code');
    await whole(GOALTARGET_MEASURE_PROMPT_DELAY, workflow.delaySeconds);
    await whole(GOALTARGET_MEASURE_PROMPT_SCORE, workflow.minimumScore);
    await whole(GOALTARGET_MEASURE_PROMPT_SESSIONS, workflow.consecutiveSessions);
    // Undefined has to be passed on as it is: `Number(undefined)` is NaN, which `write` would not
    // skip. True is stored as 1, false as 0.
    await write(
      GOALTARGET_MEASURE_PROMPT_AUTOFADE,
      'kvtemr_detailboolean',
      workflow.autoFade === undefined ? undefined : Number(workflow.autoFade),
      'YesNo',
    );
    // Has to come before `writeLevels`, which then reads these as removed and passes over them
    // even if `orderedLevels` still names them.
    for (const id of removedIds) {
      await updateRow(tx, 'kvt_promptlevel', id, { kvt_sequence: DELETED_PROMPT_LEVEL_SEQUENCE });
    }
    await writeLevels(tx, targetId, orderedLevels);
    // Neither null nor an absent `activeLevel` touches the level in force, and neither needs a
    // signed-in user.
    if (!activeLevel) return;
    const inForceId = (await findPromptLevelInForce(targetId, tx))?.levelId ?? null;
    // The one that was shown may be among those that were just removed.
    const isWanted = activeLevel.isChosen || !inForceId || idsEqual(inForceId, activeLevel.shownId);
    // Say A was shown, and the form offers B without it being chosen. If A or nothing is in force,
    // B takes over; if a colleague has put C into force, C stays. A level that already is in force
    // is not written again.
    if (isWanted && !idsEqual(inForceId, activeLevel.id)) {
      await writeActivePromptLevel(tx, targetId, activeLevel.id, requireLoggedInUserId());
    }
  });
}

async function writeLevels(
  tx: QueuedWriter,
  targetId: string,
  levels: readonly (PromptLevelContent & { readonly id: string })[],
): Promise<void> {
  // Read through `tx`, so removals made earlier in the same save are seen.
  const stored = await listPromptLevelsForTarget(targetId, tx);
  // Counting starts after the shared levels: if their last place is 3, the target's own get 4, 5
  // and so on.
  let sequence = lastPlace(stored.filter(({ isShared }) => isShared));
  for (const level of levels) {
    // Also counts a level that is then passed over. This leaves a gap in the places but does not
    // change the order of the others.
    sequence += 1;
    const known = stored.find(({ id }) => id === level.id);
    // A level that the target does not have yet is created at its place in the list.
    if (!known) await insertLevel(tx, targetId, level, sequence);
    // A colleague may have removed it meanwhile.
    else if (!known.isDeleted && known.sortOrder !== sequence) {
      // Reached only if the place differs, so saving an unchanged order queues no updates.
      await updateRow(tx, 'kvt_promptlevel', level.id, { kvt_sequence: sequence });
    }
  }
}

/** Sessions order all levels by their places: the target's own stand together behind the shared ones. */
const lastPlace = (levels: readonly TargetPromptLevel[]): number =>
  Math.max(0, ...levels.flatMap(({ isDeleted, sortOrder }) => (isDeleted ? [] : sortOrder)));

/** The same on every device, so that a level that two of them add to a target becomes one row. */
export const promptLevelId = (targetId: string, name: string): string =>
  combineGuidsStrict(targetId, generateIdFromValue(name));

/** Trials name the level's response, which has the level's own id. */
async function insertLevel(
  tx: QueuedWriter,
  targetId: string,
  { id, name, description, scoreAsCorrect }: PromptLevelContent & { readonly id: string },
  sequence: number,
): Promise<void> {
  // One time for all rows that are written here.
  const now = sqlNow();
  const content = {
    kvt_name: name,
    kvt_description: description,
    kvt_scoreascorrect: scoreAsCorrect,
    kvt_sequence: sequence,
  };
  // A level that was removed comes back, with the response that its earlier trials name.
  const restored = { ...content, statecode: 'Active', Deleted: 0 };
  // `updateRow` tells whether the row was there. If so, the level is live again under its old id,
  // and its response needs no write.
  if (await updateRow(tx, 'kvt_promptlevel', id, restored, now)) return;
  const response = { kvt_name: name, kvt_responsetype_id: PROMPT_LEVEL_RESPONSE_TYPE_ID };
  // The response may exist without its level; it is then updated, as an insert under the same id
  // would clash.
  if (!(await updateRow(tx, 'kvt_observationresponse', id, response, now))) {
    await insertRow(tx, 'kvt_observationresponse', id, response, now);
  }
  // Written after the response, which it refers to by the id that both share.
  const owner = { kvt_target_id: targetId, kvt_response_id: id };
  await insertRow(tx, 'kvt_promptlevel', id, { ...content, ...owner }, now);
}

// --- The library ----------------------------------------------------------------------------------------

/** The organisation's prompts and the user's own, by name. */
export async function listPromptDefinitions(userId: string | null): Promise<PromptDefinition[]> {
  // Without a user, the last entry of the list is empty as well, so only definitions without an
  // author or by the system contact remain.
  const rows = await databaseService.executeSql<
    Omit<PromptDefinition, 'scoreAsCorrect' | 'isOwn'> & { scoreAsCorrect: unknown; authorId: string | null }
  >(
    `SELECT definition.id, trim(definition.kvt_name) AS name, definition.kvt_description AS description,
       definition.kvt_scoreascorrect AS scoreAsCorrect, lower(definition.kvt_author_id) AS authorId
     FROM kvt_promptleveldefinition definition
     WHERE trim(COALESCE(definition.kvt_name, '')) <> '' AND ${isActiveRecordSql('definition')}
       AND lower(COALESCE(definition.kvt_author_id, '')) IN ('', '${SYSTEM_CONTACT_ID}', lower(?))
     ORDER BY lower(name), definition.id`,
    [userId ?? ''],
  );
  // `Boolean(userId)` keeps an empty user id from matching an empty author, which would mark
  // shared prompts as the user's own. The author is compared in lower case because the query
  // lowers it.
  return rows.map(({ authorId, scoreAsCorrect, ...definition }) => ({
    ...definition,
    scoreAsCorrect: isTrueLike(scoreAsCorrect),
    isOwn: Boolean(userId) && authorId === userId?.toLowerCase(),
  }));
}

export function insertPromptDefinition(
  { id, name, description, scoreAsCorrect }: PromptLevelContent & { readonly id: string },
  authorId: string,
): Promise<void> {
  return changeAndSend((tx) =>
    insertRow(tx, 'kvt_promptleveldefinition', id, {
      kvt_name: name,
      kvt_description: description,
      kvt_scoreascorrect: scoreAsCorrect,
      kvt_author_id: authorId,
    }),
  );
}

/** Copies them behind the target's levels; a name that the target has already is left out. */
export function addPromptLevels(targetId: string, contents: readonly PromptLevelContent[]): Promise<void> {
  return changeAndSend(async (tx) => {
    await requireTarget(tx, targetId);
    // The full list, removed levels included, is needed further down to see whether an id is
    // taken; names and places go by the live ones alone.
    const stored = await listPromptLevelsForTarget(targetId, tx);
    const live = stored.filter(({ isDeleted }) => !isDeleted);
    // Shared levels count too, and case does not: with a shared 'Tap', neither 'Tap' nor 'tap' is
    // added.
    const names = new Set(live.map(({ name }) => name.toLowerCase()));
    // Unlike in `writeLevels`, the target's own levels count here: with shared ones up to 3 and
    // one own at 4, the first new level gets 5.
    let sequence = lastPlace(live);
    for (const content of contents) {
      if (names.has(content.name.toLowerCase())) continue;
      // Lets a name that occurs twice in `contents` be added just once.
      names.add(content.name.toLowerCase());
      sequence += 1;
      const derivedId = promptLevelId(targetId, content.name);
      // A level that was renamed elsewhere keeps the id of its first name.
      const isTaken = stored.some(({ id, name }) => idsEqual(id, derivedId) && name !== content.name);
      // If the level first called 'Mirror' is now 'Point', adding 'Mirror' takes a fresh id: with
      // the derived one, `insertLevel` would update that row and turn 'Point' back into 'Mirror'.
      // A removed level that still is called 'Mirror' does not count as taken, and is revived
      // under its id.
      await insertLevel(tx, targetId, { ...content, id: isTaken ? generateId() : derivedId }, sequence);
    }
  });
}
