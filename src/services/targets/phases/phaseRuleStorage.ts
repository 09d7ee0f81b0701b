// Keeps the phase rules of a learner's target or of a library target. What a saved configuration leaves out is deleted, and
// what it does not change is neither written nor queued.
import {
  ACHIEVEMENT_STATUS_ACHIEVED_ID,
  ACHIEVEMENT_STATUS_GENERALIZING_ID,
  ACHIEVEMENT_STATUS_SUSTAINING_ID,
  ACTIVE_DTT_OBSERVATION_CATEGORY_ID,
  BASELINE_DTT_OBSERVATION_CATEGORY_ID,
  MAINTENANCE_DTT_OBSERVATION_CATEGORY_ID,
} from '../../../config/clinicalIds';
import { IN_ID_LIST, idInAnyCase } from '../../../database/base/idList';
import type { SqlRunner } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { isPhaseProgressionEnabled } from '../../../ground/flags/combinedFlags';
import { isActiveRecordSql } from '../../../queries/clinicalSql';
import type { PhaseRuleOwner } from '../../../queries/queryParts';
import {
  changeAndSend,
  insertMissingRow,
  insertRow,
  type QueuedWriter,
  type RowFields,
  updateRow,
} from '../../../queries/queuedWrites';
import { originId } from '../../../queries/sharedRows';
import { requireTarget } from '../../../queries/targets/requireTarget';
import { idsEqual } from '../../../shared/ids/idsEqual';
import {
  changesRow,
  criteriaFields,
  criteriaOf,
  deleteCriteriaRow,
  PHASE_CRITERIA_TABLE,
  type PhaseCriteriaRow,
  readCriteriaRows,
} from './phaseCriteriaRows';
import {
  findOverlappingRules,
  isEvaluatedPhase,
  masteryRuleBasis,
  type PhaseProgressionConfig,
  type PhaseRule,
  type ProgressionPhase,
  phaseProgressionConfigFromRules,
  RulesRefusedError,
  validatePhaseRule,
} from './phaseRules';

// For callers outside this program.
export type { PhaseRuleOwner } from '../../../queries/queryParts';

/**
 * The one id that is written for each phase. The type demands an entry for every phase, so a new
 * phase without an id doesn't compile.
 */
export const PHASE_CRITERIA_PHASE_IDS: Readonly<Record<ProgressionPhase, string>> = {
  baseline: BASELINE_DTT_OBSERVATION_CATEGORY_ID,
  'in-progress': ACTIVE_DTT_OBSERVATION_CATEGORY_ID,
  generalization: ACHIEVEMENT_STATUS_GENERALIZING_ID,
  maintenance: MAINTENANCE_DTT_OBSERVATION_CATEGORY_ID,
  mastered: ACHIEVEMENT_STATUS_ACHIEVED_ID,
};

/**
 * The way back from stored ids. Two ids read as maintenance, but `ruleFields` writes only one of
 * them, so a rule stored under the other is rewritten with the next save. Lookups use lower case,
 * so the keys must be lower case too.
 */
const PHASES_BY_ID: ReadonlyMap<string, ProgressionPhase> = new Map([
  ...Object.entries(PHASE_CRITERIA_PHASE_IDS).map(([phase, id]): [string, ProgressionPhase] => [
    id,
    phase as ProgressionPhase,
  ]),
  [ACHIEVEMENT_STATUS_SUSTAINING_ID, 'maintenance'],
]);

export async function loadPhaseProgressionConfig(owner: PhaseRuleOwner): Promise<PhaseProgressionConfig> {
  // Readers see each rule once, while saving works on all stored rows and can therefore delete the
  // doubles.
  return phaseProgressionConfigFromRules(distinctRules(await readStoredRules(databaseService, owner)));
}

/** Null also for a step rule. */
export async function loadPhaseRule(ruleId: string): Promise<PhaseRule | null> {
  const [row] = await readCriteriaRows(databaseService, `id ${IN_ID_LIST}`, [idInAnyCase(ruleId)]);
  return row ? toPhaseRule(row) : null;
}

/**
 * Null while the phase progression is off, without reading any rules.
 */
export async function getMasteryRuleBasis(owner: PhaseRuleOwner): Promise<PhaseRule['basis'] | null> {
  return isPhaseProgressionEnabled() ? masteryRuleBasis(await loadPhaseProgressionConfig(owner)) : null;
}

/** Rejects with `RulesRefusedError`. For callers outside this program, and for tests. */
export function savePhaseProgressionConfig(
  owner: PhaseRuleOwner,
  config: PhaseProgressionConfig,
): Promise<void> {
  return changeAndSend((tx) => writePhaseProgressionConfig(tx, owner, config));
}

/** As `savePhaseProgressionConfig`, as part of the caller's transaction. */
export async function writePhaseProgressionConfig(
  tx: QueuedWriter,
  owner: PhaseRuleOwner,
  { enabled, phases, rules }: PhaseProgressionConfig,
): Promise<void> {
  // The owner is checked before any rule is read or changed, a library target in its own table.
  if (owner.kind === 'target') await requireTarget(tx, owner.targetId);
  else await requireTarget(tx, owner.planDefinitionGoalId, 'msemr_plandefinitiongoal');
  const rows = await readStoredRules(tx, owner);
  // A rule stays only if both its phases are in the configuration. With `enabled` false nothing is
  // kept, so the loop below deletes every stored phase rule of the owner.
  const kept = rules.filter(
    ({ phase, changeTo }) => enabled && phases.includes(phase) && phases.includes(changeTo),
  );
  // Only kept rules are checked: a faulty rule of a removed phase doesn't block the save. Both
  // checks come before the first write.
  const problem = kept.map(validatePhaseRule).find((found) => found !== null);
  if (problem) throw new RulesRefusedError(`Phase progression rule is invalid: ${problem}`);
  if (findOverlappingRules(kept).length > 0) throw new RulesRefusedError('Phase progression rules overlap');

  // `rows` holds phase rules only, since `toPhaseRule` leaves out rows without a known phase. Step
  // rules in the same table are therefore not deleted here.
  for (const { row } of rows) {
    if (!kept.some(({ id }) => idsEqual(id, row.id))) await deleteCriteriaRow(tx, row.id);
  }
  for (const rule of kept) {
    // Ids may differ in spelling, so they are compared with `idsEqual`, and the update uses the id
    // as it is stored.
    const row = rows.find((stored) => idsEqual(stored.row.id, rule.id))?.row;
    const fields = ruleFields(rule);
    // The owner is written only with a new row; an update carries the rule's own fields. A row
    // that reads the same is skipped, so it queues no change.
    if (!row) await insertRow(tx, PHASE_CRITERIA_TABLE, rule.id, rowFields(owner, rule));
    else if (changesRow(row, fields)) await updateRow(tx, PHASE_CRITERIA_TABLE, row.id, fields);
  }
}

/** Does nothing while the phase progression is off. Step rules stay behind, and what was copied before stays as it is. */
export async function copyPhaseChangeCriteria(
  source: PhaseRuleOwner,
  destination: PhaseRuleOwner,
  db: QueuedWriter = databaseService,
): Promise<void> {
  if (!isPhaseProgressionEnabled()) return;
  for (const rule of distinctRules(await readStoredRules(db, source))) {
    // The id comes from the destination and the source rule, so copying again arrives at the same
    // id and `insertMissingRow` adds no second row. Two destinations get different ids.
    const copyId = originId([ownerColumns(destination)[1], rule.id]);
    await insertMissingRow(db, PHASE_CRITERIA_TABLE, copyId, rowFields(destination, rule));
  }
}

/**
 * The column name goes into the SQL text and must come from these two constants; the id is passed
 * as a parameter.
 */
const ownerColumns = (owner: PhaseRuleOwner): [column: string, id: string] =>
  owner.kind === 'target'
    ? ['kvt_target_id', owner.targetId]
    : ['kvt_plandefinitiongoal_id', owner.planDefinitionGoalId];

interface StoredRule {
  readonly row: PhaseCriteriaRow;
  readonly rule: PhaseRule;
}

/**
 * Two devices may have stored one rule twice. Of those that only differ in their id every device takes the same; the others
 * go with the next save.
 */
function distinctRules(stored: readonly StoredRule[]): PhaseRule[] {
  // Comparing as text needs the same order of keys in every rule, which holds because
  // `toPhaseRule` builds them all.
  const contentOf = ({ id: _id, ...content }: PhaseRule) => JSON.stringify(content);
  const rules = stored.map(({ rule }) => rule);
  // Of equal rules the smallest id in lower case stays. With 'B' and 'a', 'a' is kept, since 'b'
  // is not smaller; 'B' goes, since 'a' is. Each rule also meets itself, which `>=` lets pass.
  return rules.filter((rule) =>
    rules.every(
      (other) => contentOf(other) !== contentOf(rule) || other.id.toLowerCase() >= rule.id.toLowerCase(),
    ),
  );
}

async function readStoredRules(db: SqlRunner, owner: PhaseRuleOwner): Promise<StoredRule[]> {
  const [column, ownerId] = ownerColumns(owner);
  const condition = `${column} ${IN_ID_LIST} AND ${isActiveRecordSql(PHASE_CRITERIA_TABLE)}`;
  const rows = await readCriteriaRows(db, condition, [idInAnyCase(ownerId)]);
  return rows.flatMap((row) => {
    const rule = toPhaseRule(row);
    return rule ? { row, rule } : [];
  });
}

function toPhaseRule(row: PhaseCriteriaRow): PhaseRule | null {
  const phase = PHASES_BY_ID.get(row.kvt_phase_id?.toLowerCase() ?? '');
  const changeTo = PHASES_BY_ID.get(row.kvt_changeto_id?.toLowerCase() ?? '');
  // Both phases must be known and the first must be one that is evaluated. A step rule has no
  // phase and gives null, which is how it drops out of every reader here.
  return phase && changeTo && isEvaluatedPhase(phase) ? { ...criteriaOf(row), phase, changeTo } : null;
}

const ruleFields = (rule: PhaseRule): RowFields => ({
  kvt_phase_id: PHASE_CRITERIA_PHASE_IDS[rule.phase],
  kvt_changeto_id: PHASE_CRITERIA_PHASE_IDS[rule.changeTo],
  ...criteriaFields(rule),
});

function rowFields(owner: PhaseRuleOwner, rule: PhaseRule): RowFields {
  const [column, ownerId] = ownerColumns(owner);
  return { [column]: ownerId, ...ruleFields(rule) };
}
