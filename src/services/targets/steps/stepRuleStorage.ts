// Keeps the two step rules of a task-analysis target.
import { TA_STEP_ADD_CONCEPT_ID, TA_STEP_MOVE_BACK_CONCEPT_ID } from '../../../config/taskAnalysis';
import { IN_ID_LIST, idInAnyCase } from '../../../database/base/idList';
import type { SqlRunner } from '../../../database/base/types';
import { databaseService } from '../../../database/databaseService';
import { isActiveRecordSql } from '../../../queries/clinicalSql';
import {
  changeAndSend,
  insertRow,
  type QueuedWriter,
  type RowFields,
  updateRow,
} from '../../../queries/queuedWrites';
import { requireTarget } from '../../../queries/targets/requireTarget';
import { idsEqual } from '../../../shared/ids/idsEqual';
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
import { RulesRefusedError, validatePhaseRule } from '../phases/phaseRules';
import {
  comparisonOf,
  describeStepRuleShort,
  type StepRuleKind,
  type StepRules,
  type TaStepRule,
} from './stepRules';

/**
 * Used in both directions: `ruleFields` writes the concept id and `toStepRule` recognises a row by
 * it.
 */
const KIND_CONCEPT_IDS: Readonly<Record<StepRuleKind, string>> = {
  addStep: TA_STEP_ADD_CONCEPT_ID,
  moveBack: TA_STEP_MOVE_BACK_CONCEPT_ID,
};
/**
 * This order also decides which problem is reported when both rules are invalid, and which kind is
 * written first.
 */
const KINDS: readonly StepRuleKind[] = ['addStep', 'moveBack'];

export async function loadStepRules(targetId: string): Promise<StepRules> {
  const stored = await readStoredRules(databaseService, targetId);
  // The first rule of each kind counts.
  const first = (kind: StepRuleKind) => stored.find(({ rule }) => rule.kind === kind)?.rule ?? null;
  return { addStep: first('addStep'), moveBack: first('moveBack') };
}

export async function loadStepRule(ruleId: string): Promise<TaStepRule | null> {
  // Looks by id alone, without the condition on active records that `readStoredRules` sets. A row
  // that isn't a step rule gives null.
  const [row] = await readCriteriaRows(databaseService, `id ${IN_ID_LIST}`, [idInAnyCase(ruleId)]);
  return row ? toStepRule(row) : null;
}

/** Rejects with `RulesRefusedError`. For callers outside this program, and for tests. */
export function saveStepRules(targetId: string, rules: StepRules): Promise<void> {
  return changeAndSend((tx) => writeStepRules(tx, targetId, rules));
}

/** As `saveStepRules`, as part of the caller's transaction. */
export async function writeStepRules(tx: QueuedWriter, targetId: string, rules: StepRules): Promise<void> {
  await requireTarget(tx, targetId);
  const stored = await readStoredRules(tx, targetId);
  // Both rules are checked before the first write, so an invalid second rule can't leave the first
  // one half saved. A null rule has nothing to check.
  const problem = KINDS.map((kind) => rules[kind] && validatePhaseRule(rules[kind])).find(Boolean);
  if (problem) throw new RulesRefusedError(`Step rule is invalid: ${problem}`);
  for (const kind of KINDS) {
    const rule = rules[kind];
    // The stored rows of this kind are brought in line with the one rule given. With A and B
    // stored, saving A deletes B and keeps A; saving a new C deletes both and inserts C; saving
    // null only deletes.
    const rows = stored.filter((candidate) => candidate.rule.kind === kind).map(({ row }) => row);
    // Two devices may have stored one each.
    for (const { id } of rows) if (!idsEqual(id, rule?.id)) await deleteCriteriaRow(tx, id);
    if (!rule) continue;
    const row = rows.find(({ id }) => idsEqual(id, rule.id));
    const fields = ruleFields(rule, kind);
    if (!row) {
      // The empty phase id marks the row as belonging to the target itself; `readStoredRules` and
      // `toStepRule` both rely on it.
      const owner = { kvt_target_id: targetId, kvt_phase_id: null };
      await insertRow(tx, PHASE_CRITERIA_TABLE, rule.id, { ...owner, ...fields });
    } else if (changesRow(row, fields)) {
      // Reached only when a field differs, so saving unchanged rules queues no update.
      await updateRow(tx, PHASE_CRITERIA_TABLE, row.id, fields);
    }
  }
}

interface StoredRule {
  readonly row: PhaseCriteriaRow;
  readonly rule: TaStepRule;
}

/**
 * Takes the runner as a parameter so that `writeStepRules` reads within its own transaction.
 */
async function readStoredRules(db: SqlRunner, targetId: string): Promise<StoredRule[]> {
  const condition = `kvt_target_id ${IN_ID_LIST} AND kvt_phase_id IS NULL
    AND ${isActiveRecordSql(PHASE_CRITERIA_TABLE)}`;
  const rows = await readCriteriaRows(db, condition, [idInAnyCase(targetId)]);
  // Rows of other kinds are left out here, and so a save of step rules never deletes them.
  return rows.flatMap((row) => {
    const rule = toStepRule(row);
    return rule ? { row, rule } : [];
  });
}

function toStepRule(row: PhaseCriteriaRow): TaStepRule | null {
  const kind = KINDS.find((known) => idsEqual(row.kvt_changeto_id, KIND_CONCEPT_IDS[known]));
  if (!kind || row.kvt_phase_id) return null;
  // The comparison follows from the kind and isn't taken from the row; it stands after the spread
  // so that it wins over a stored one.
  return {
    ...criteriaOf(row),
    kind,
    comparison: comparisonOf(kind),
    scoreUsed: isSecondOption(row.kvt_scoreused) ? 'all' : 'newest',
    promptReset: isSecondOption(row.kvt_promptreset) ? 'restart' : 'stay',
  };
}

/**
 * A prompt restart is stored only for adding a step: a `moveBack` rule given with "restart" is
 * read back as "stay". The comparison is again set from the kind, whatever the caller passed.
 */
const ruleFields = (rule: TaStepRule, kind: StepRuleKind): RowFields => ({
  kvt_changeto_id: KIND_CONCEPT_IDS[kind],
  ...criteriaFields({ ...rule, comparison: comparisonOf(kind) }),
  kvt_scoreused: pairCode(rule.scoreUsed === 'all'),
  kvt_promptreset: pairCode(kind === 'addStep' && rule.promptReset === 'restart'),
});

/** What the rule asks for, in short; null for a rule that is gone. */
export async function describeStepRuleById(ruleId: string): Promise<string | null> {
  const rule = await loadStepRule(ruleId);
  return rule && describeStepRuleShort(rule);
}
