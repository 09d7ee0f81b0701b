// Keeps the phase rules of a learner's target or of a library target. A configuration is saved whole: what it leaves out
// is deleted, and what it does not change is neither written nor queued.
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
import { generateId } from '../../../ground/ids/ids';
import { isActiveRecordSql } from '../../../queries/clinicalSql';
import {
  changeAndSend,
  insertRow,
  type QueuedWriter,
  type RowFields,
  updateRow,
} from '../../../queries/queuedWrites';
import { type PhaseRuleOwner, registerPhaseRuleCopy } from '../../../queries/targets/phaseRuleCopies';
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
  validatePhaseRule,
} from './phaseRules';

// For callers outside this program.
export type { PhaseRuleOwner } from '../../../queries/targets/phaseRuleCopies';

export const PHASE_CRITERIA_PHASE_IDS: Readonly<Record<ProgressionPhase, string>> = {
  baseline: BASELINE_DTT_OBSERVATION_CATEGORY_ID,
  'in-progress': ACTIVE_DTT_OBSERVATION_CATEGORY_ID,
  generalization: ACHIEVEMENT_STATUS_GENERALIZING_ID,
  maintenance: MAINTENANCE_DTT_OBSERVATION_CATEGORY_ID,
  mastered: ACHIEVEMENT_STATUS_ACHIEVED_ID,
};

const PHASES_BY_ID: ReadonlyMap<string, ProgressionPhase> = new Map([
  ...Object.entries(PHASE_CRITERIA_PHASE_IDS).map(([phase, id]): [string, ProgressionPhase] => [
    id,
    phase as ProgressionPhase,
  ]),
  [ACHIEVEMENT_STATUS_SUSTAINING_ID, 'maintenance'],
]);

export async function loadPhaseProgressionConfig(owner: PhaseRuleOwner): Promise<PhaseProgressionConfig> {
  return phaseProgressionConfigFromRules(
    (await readStoredRules(databaseService, owner)).map(({ rule }) => rule),
  );
}

/** Null also for a step rule. */
export async function loadPhaseRule(ruleId: string): Promise<PhaseRule | null> {
  const [row] = await readCriteriaRows(databaseService, `id ${IN_ID_LIST}`, [idInAnyCase(ruleId)]);
  return row ? toPhaseRule(row) : null;
}

export async function getMasteryRuleBasis(owner: PhaseRuleOwner): Promise<PhaseRule['basis'] | null> {
  return isPhaseProgressionEnabled() ? masteryRuleBasis(await loadPhaseProgressionConfig(owner)) : null;
}

/** The message of a refusal is meant for the user. */
export async function savePhaseProgressionConfig(
  owner: PhaseRuleOwner,
  { enabled, phases, rules }: PhaseProgressionConfig,
): Promise<void> {
  const kept = rules.filter(
    ({ phase, changeTo }) => enabled && phases.includes(phase) && phases.includes(changeTo),
  );
  const problem = kept.map(validatePhaseRule).find((found) => found !== null);
  if (problem) throw new Error(`Phase progression rule is invalid: ${problem}`);
  if (findOverlappingRules(kept).length > 0) throw new Error('Phase progression rules overlap');

  await changeAndSend(async (tx) => {
    const stored = new Map((await readStoredRules(tx, owner)).map(({ row }) => [row.id.toLowerCase(), row]));
    const keptIds = new Set(kept.map(({ id }) => id.toLowerCase()));
    for (const [id, row] of stored) {
      if (!keptIds.has(id)) await deleteCriteriaRow(tx, row.id);
    }
    for (const rule of kept) {
      const row = stored.get(rule.id.toLowerCase());
      const fields = ruleFields(rule);
      if (!row) await insertRule(tx, owner, rule);
      else if (changesRow(row, fields)) await updateRow(tx, PHASE_CRITERIA_TABLE, row.id, fields);
    }
  });
}

/** Does nothing while the phase progression is off. Step rules are not copied. */
export async function copyPhaseChangeCriteria(
  source: PhaseRuleOwner,
  destination: PhaseRuleOwner,
  db: QueuedWriter = databaseService,
): Promise<void> {
  if (!isPhaseProgressionEnabled()) return;
  for (const { rule } of await readStoredRules(db, source)) {
    await insertRule(db, destination, { ...rule, id: generateId() });
  }
}

const ownerColumns = (owner: PhaseRuleOwner): [column: string, id: string] =>
  owner.kind === 'target'
    ? ['kvt_target_id', owner.targetId]
    : ['kvt_plandefinitiongoal_id', owner.planDefinitionGoalId];

async function readStoredRules(
  db: SqlRunner,
  owner: PhaseRuleOwner,
): Promise<{ row: PhaseCriteriaRow; rule: PhaseRule }[]> {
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
  return phase && changeTo && isEvaluatedPhase(phase) ? { ...criteriaOf(row), phase, changeTo } : null;
}

const ruleFields = (rule: PhaseRule): RowFields => ({
  kvt_phase_id: PHASE_CRITERIA_PHASE_IDS[rule.phase],
  kvt_changeto_id: PHASE_CRITERIA_PHASE_IDS[rule.changeTo],
  ...criteriaFields(rule),
});

function insertRule(db: QueuedWriter, owner: PhaseRuleOwner, rule: PhaseRule): Promise<void> {
  const [column, ownerId] = ownerColumns(owner);
  return insertRow(db, PHASE_CRITERIA_TABLE, rule.id, { [column]: ownerId, ...ruleFields(rule) });
}

registerPhaseRuleCopy(copyPhaseChangeCriteria);
