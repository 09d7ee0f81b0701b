// Keeps the two step rules of a task-analysis target.
import { TA_STEP_ADD_CONCEPT_ID, TA_STEP_MOVE_BACK_CONCEPT_ID } from '../../../config/taskAnalysis';
import { IN_ID_LIST, idInAnyCase } from '../../../database/base/idList';
import { databaseService } from '../../../database/databaseService';
import { isActiveRecordSql } from '../../../queries/clinicalSql';
import { registerQueryCallbacks } from '../../../queries/queryCallbacks';
import { changeAndSend, insertRow, type RowFields, updateRow } from '../../../queries/queuedWrites';
import { idsEqual } from '../../../shared/targets/measures';
import {
  changesRow,
  criteriaFields,
  criteriaOf,
  deleteCriteriaRow,
  isSecondOption,
  PHASE_CRITERIA_TABLE,
  type PhaseCriteriaRow,
  pairCode,
  readCriteriaRows,
} from '../phases/phaseCriteriaRows';
import { validatePhaseRule } from '../phases/phaseRules';
import {
  comparisonOf,
  describeStepRuleShort,
  type StepRuleKind,
  type StepRules,
  type TaStepRule,
} from './stepRules';

const KIND_CONCEPT_IDS: Readonly<Record<StepRuleKind, string>> = {
  addStep: TA_STEP_ADD_CONCEPT_ID,
  moveBack: TA_STEP_MOVE_BACK_CONCEPT_ID,
};
const KINDS: readonly StepRuleKind[] = ['addStep', 'moveBack'];

export async function loadStepRules(targetId: string): Promise<StepRules> {
  const { addStep, moveBack } = await readStoredRules(targetId);
  return { addStep: addStep?.rule ?? null, moveBack: moveBack?.rule ?? null };
}

export async function loadStepRule(ruleId: string): Promise<TaStepRule | null> {
  const [row] = await readCriteriaRows(databaseService, `id ${IN_ID_LIST}`, [idInAnyCase(ruleId)]);
  return row ? toStepRule(row) : null;
}

/** The message of a refusal is meant for the user. */
export async function saveStepRules(targetId: string, rules: StepRules): Promise<void> {
  const problem = KINDS.map((kind) => rules[kind] && validatePhaseRule(rules[kind])).find(Boolean);
  if (problem) throw new Error(`Step rule is invalid: ${problem}`);
  const stored = await readStoredRules(targetId);
  await changeAndSend(async (tx) => {
    for (const kind of KINDS) {
      const rule = rules[kind];
      const row = stored[kind]?.row;
      const isSameRule = Boolean(row && idsEqual(row.id, rule?.id));
      if (row && !isSameRule) await deleteCriteriaRow(tx, row.id);
      if (!rule) continue;
      const fields = ruleFields(rule, kind);
      if (!row || !isSameRule) {
        const owner = { kvt_target_id: targetId, kvt_phase_id: null };
        await insertRow(tx, PHASE_CRITERIA_TABLE, rule.id, { ...owner, ...fields });
      } else if (changesRow(row, fields)) {
        await updateRow(tx, PHASE_CRITERIA_TABLE, row.id, fields);
      }
    }
  });
}

type StoredRule = { readonly row: PhaseCriteriaRow; readonly rule: TaStepRule };

/** The first rule of each kind counts. */
async function readStoredRules(targetId: string): Promise<Partial<Record<StepRuleKind, StoredRule>>> {
  const condition = `kvt_target_id ${IN_ID_LIST} AND kvt_phase_id IS NULL
    AND ${isActiveRecordSql(PHASE_CRITERIA_TABLE)}`;
  const stored: Partial<Record<StepRuleKind, StoredRule>> = {};
  for (const row of await readCriteriaRows(databaseService, condition, [idInAnyCase(targetId)])) {
    const rule = toStepRule(row);
    if (rule) stored[rule.kind] ??= { row, rule };
  }
  return stored;
}

function toStepRule(row: PhaseCriteriaRow): TaStepRule | null {
  const kind = KINDS.find((known) => idsEqual(row.kvt_changeto_id, KIND_CONCEPT_IDS[known]));
  if (!kind || row.kvt_phase_id) return null;
  return {
    ...criteriaOf(row),
    kind,
    comparison: comparisonOf(kind),
    scoreUsed: isSecondOption(row.kvt_scoreused) ? 'all' : 'newest',
    promptReset: isSecondOption(row.kvt_promptreset) ? 'restart' : 'stay',
  };
}

const ruleFields = (rule: TaStepRule, kind: StepRuleKind): RowFields => ({
  kvt_changeto_id: KIND_CONCEPT_IDS[kind],
  ...criteriaFields({ ...rule, comparison: comparisonOf(kind) }),
  kvt_scoreused: pairCode(rule.scoreUsed === 'all'),
  kvt_promptreset: pairCode(kind === 'addStep' && rule.promptReset === 'restart'),
});

registerQueryCallbacks({
  async describeStepRuleById(ruleId) {
    const rule = await loadStepRule(ruleId);
    return rule && describeStepRuleShort(rule);
  },
});
