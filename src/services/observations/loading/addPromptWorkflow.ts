// Gives the prompted targets of a session the prompt levels that it offers, in order, and how prompts fade.
import { DELETED_PROMPT_LEVEL_SEQUENCE } from '../../../config/clinicalIds';
import {
  GOALTARGET_MEASURE_PROMPT_DELAY,
  GOALTARGET_MEASURE_PROMPT_FADING,
  GOALTARGET_MEASURE_PROMPT_STRATEGY,
} from '../../../config/measures';
import { IN_ID_LIST, idList } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { logger } from '../../../ground/logger/logger';
import { idsEqual } from '../../../shared/ids/idsEqual';
import {
  mergeActivePromptLevel,
  orderPromptLevels,
  PROMPT_FADING_ACROSS_SESSIONS_ID,
} from '../../../shared/targets/promptLevels';
import { isTrueLike } from '../../../shared/text/lenientBoolean';
import { sqlLowerIn } from '../../../shared/text/sqlText';
import { sqlUtcDateTimeExpr } from '../../../shared/time/dates';
import type { CollectionPromptLevel, PromptingFields, TargetListItem } from '../TargetListItem';

/**
 * A null targetId marks a level that is shared by all targets; the query turns an empty string
 * into null for this.
 */
interface LevelRow {
  id: string | null;
  targetId: string | null;
  name: string | null;
  description: string | null;
  scoresAsCorrect: unknown;
  sequence: number | null;
}

/**
 * One setting of a target. Fading and strategy are read from codeId and label, the delay from
 * integer.
 */
interface DetailRow {
  targetId: string;
  measureId: string;
  codeId: string | null;
  label: string | null;
  integer: number | null;
}

interface ActiveLevel {
  id: string;
  name: string | null;
}

interface PromptWorkflow {
  levels: readonly LevelRow[];
  details: readonly DetailRow[];
  activeLevels: ReadonlyMap<string, ActiveLevel>;
}

const log = logger.child('DataCollectionStore');

/**
 * The keys "independent" and "no" are compared with the lower-case name of a level in
 * toPromptLevel; the rest take "other".
 */
const LEVEL_COLORS = {
  independent: { backgroundColor: '#3863B9', foregroundColor: '#FFFFFF' },
  no: { backgroundColor: '#CAE8F9', foregroundColor: '#006D9E' },
  other: { backgroundColor: '#0098DC', foregroundColor: '#FFFFFF' },
} as const;

/**
 * Needs the table alias "level" in the query around it. COALESCE is there because comparing NULL
 * with <> yields NULL in SQL, which would drop each level without a sequence.
 */
const IS_LIVE_LEVEL = `COALESCE(level.kvt_sequence, 0) <> ${DELETED_PROMPT_LEVEL_SEQUENCE}`;

/** After a failed read the targets stay as they are. */
export async function addPromptWorkflow(targets: TargetListItem[]): Promise<void> {
  // A task analysis with prompting takes part as well, though its form of measure is not
  // dtt_prompting.
  const prompted = targets.filter(
    ({ type, formOfMeasureDetail, taPrompting }) =>
      type === 'skill' && (formOfMeasureDetail === 'dtt_prompting' || taPrompting),
  );
  if (prompted.length === 0) return;
  try {
    const workflow = await readPromptWorkflow(prompted.map(({ id }) => id));
    // All reads are done before the first target changes, so a failed one leaves no target half
    // filled. Fields that come back undefined overwrite older values; promptLevels and
    // definedPromptLevels are left out when empty and so keep what the target had.
    for (const target of prompted) Object.assign(target, promptingFields(target, workflow));
  } catch (error) {
    log.warn('Failed to load prompt workflow data:', error);
  }
}

async function readPromptWorkflow(targetIds: readonly string[]): Promise<PromptWorkflow> {
  const ids = idList(targetIds);
  // The reads don't depend on each other, and one failure rejects them all. The inner join in the
  // third drops changes to a deleted level, so the newest change to a live level counts as the
  // active one.
  const [levels, details, changes] = await Promise.all([
    databaseService.executeSql<LevelRow>(
      `SELECT level.id, NULLIF(level.kvt_target_id, '') AS targetId, level.kvt_name AS name,
         level.kvt_description AS description, level.kvt_scoreascorrect AS scoresAsCorrect,
         level.kvt_sequence AS sequence
       FROM kvt_promptlevel level
       WHERE (COALESCE(level.kvt_target_id, '') = '' OR level.kvt_target_id ${IN_ID_LIST}) AND ${IS_LIVE_LEVEL}
       ORDER BY level.kvt_sequence, level.id`,
      [ids],
    ),
    databaseService.executeSql<DetailRow>(
      `SELECT detail.kvtemr_goalid_id AS targetId, lower(detail.kvtemr_measure_id) AS measureId,
         concept.id AS codeId, COALESCE(NULLIF(concept.msemr_text, ''), concept.msemr_name) AS label,
         detail.kvtemr_detailinteger AS integer
       FROM kvtemr_goaltarget detail
       LEFT JOIN msemr_codeableconcept concept ON concept.id = detail.kvtemr_detailcode_id
       WHERE detail.kvtemr_goalid_id ${IN_ID_LIST} AND ${sqlLowerIn('detail.kvtemr_measure_id', [
         GOALTARGET_MEASURE_PROMPT_FADING,
         GOALTARGET_MEASURE_PROMPT_STRATEGY,
         GOALTARGET_MEASURE_PROMPT_DELAY,
       ])}
       ORDER BY detail.kvt_sequence, detail.id`,
      [ids],
    ),
    databaseService.executeSql<ActiveLevel & { targetId: string }>(
      `SELECT change.kvt_target_id AS targetId, level.id, level.kvt_name AS name
       FROM kvt_promptlifecycleactivity change JOIN kvt_promptlevel level ON level.id = change.kvt_promptlevel_id
       WHERE change.kvt_target_id ${IN_ID_LIST} AND ${IS_LIVE_LEVEL}
       ORDER BY ${sqlUtcDateTimeExpr('change.kvt_changedon')}, change.id`,
      [ids],
    ),
  ]);
  // The newest change comes last and stays.
  return { levels, details, activeLevels: new Map(changes.map((change) => [change.targetId, change])) };
}

function promptingFields(target: TargetListItem, workflow: PromptWorkflow): PromptingFields {
  // Takes the first match in sequence order when a setting is stored twice. The query returns
  // measure ids in lower case and the comparison is exact, so the constants passed in must be
  // lower case too.
  const detailOf = (measureId: string) =>
    workflow.details.find((detail) => detail.targetId === target.id && detail.measureId === measureId);
  const fading = detailOf(GOALTARGET_MEASURE_PROMPT_FADING);
  const strategy = detailOf(GOALTARGET_MEASURE_PROMPT_STRATEGY);
  const active = workflow.activeLevels.get(target.id);
  const isPromptAcrossSessions = idsEqual(fading?.codeId, PROMPT_FADING_ACROSS_SESSIONS_ID);

  // Null selects the shared levels. Rows that toPromptLevel turns into an empty array vanish in
  // the flatMap.
  const levelsOf = (targetId: string | null) =>
    workflow.levels.filter((level) => level.targetId === targetId).flatMap(toPromptLevel);
  const [shared, own] = [levelsOf(null), levelsOf(target.id)];
  // Only when prompts fade across sessions and a level is in force are the target's own levels
  // narrowed down by that level and the scoring changed. Otherwise shared and own levels are all
  // offered and keep their stored scoring, also across sessions when no level was ever activated.
  const offered =
    isPromptAcrossSessions && active
      ? mergeActivePromptLevel(shared, own, active.id).map(scoredAcrossSessions)
      : [...shared, ...own];
  const promptLevels = orderPromptLevels(offered, strategy?.codeId, isPromptAcrossSessions);
  // definedPromptLevels keeps all of the target's own levels, offered or not;
  // notOfferedPromptLevels relies on the difference between the two lists. The id of the active
  // level is given only for task analyses, and is undefined there when prompts fade within the
  // session.
  return {
    ...(promptLevels.length > 0 && { promptLevels }),
    ...(own.length > 0 && { definedPromptLevels: own }),
    promptFadingLabel: fading?.label ?? undefined,
    promptFadingCodeId: fading?.codeId ?? undefined,
    isPromptAcrossSessions,
    promptStrategyLabel: strategy?.label ?? undefined,
    promptStrategyCodeId: strategy?.codeId ?? undefined,
    promptDelaySeconds: detailOf(GOALTARGET_MEASURE_PROMPT_DELAY)?.integer ?? undefined,
    activePromptLevelName: active?.name ?? undefined,
    ...(target.taPrompting && { activePromptLevelId: isPromptAcrossSessions ? active?.id : undefined }),
  };
}

/**
 * Returns an array of one or none, so that flatMap can drop rows without an id or with a blank
 * name.
 */
function toPromptLevel(row: LevelRow): CollectionPromptLevel[] {
  const { id, name, description, sequence } = row;
  if (!id || !name?.trim()) return [];
  const key = name.toLowerCase();
  // "Full Physical" is abbreviated to "FU" and gets the "other" colors; "Independent" becomes "IN"
  // with its own. A missing sequence sorts as 0.
  return [
    {
      id,
      name,
      abbreviation: name.slice(0, 2).toUpperCase(),
      description,
      sortOrder: sequence ?? 0,
      isIndependent: isTrueLike(row.scoresAsCorrect),
      ...LEVEL_COLORS[key === 'independent' || key === 'no' ? key : 'other'],
    },
  ];
}

/** The level itself fades between sessions: within one, a trial at the level in force is a success. */
const scoredAcrossSessions = (level: CollectionPromptLevel): CollectionPromptLevel => ({
  ...level,
  isIndependent: level.name.toLowerCase() !== 'no',
});

/** The target's own levels that a session doesn't offer now: prompts fade from one to the next, and data tell of other days. */
export function notOfferedPromptLevels({
  promptLevels = [],
  definedPromptLevels = [],
}: PromptingFields): CollectionPromptLevel[] {
  // A target without prompting fields yields an empty list, as both lists default to empty. The
  // levels returned are scored as if they had been in force, so each but "No" counts as
  // independent.
  const isOffered = (levelId: string) => promptLevels.some(({ id }) => id === levelId);
  return definedPromptLevels.filter(({ id }) => !isOffered(id)).map(scoredAcrossSessions);
}
