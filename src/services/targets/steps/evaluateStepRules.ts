// Whether the number of taught steps of a chained task analysis changes now, and the change that follows from it.
import { isTaChained, taTaughtSteps } from '../../../config/taskAnalysis';
import type { CountedSessions } from '../counting/countedData';
import type { SessionScore } from '../counting/countedWindows';
import type { SpentEntries } from '../counting/spentManualEntries';
import { firstMetRule, phaseChangeHistoryId } from '../phases/evaluatePhaseRules';
import { loadTaskAnalysisScores } from './loadTaskAnalysisScores';
import { loadStepRules } from './stepRuleStorage';
import { chainStepAt, type StepRuleKind, type StepRules, type TaStepRule } from './stepRules';
import { loadTaskAnalysisState } from './taskAnalysisState';

/**
 * All that `evaluateStepRules` needs, so that the decision itself reads no database and can be
 * repeated with the same input.
 */
export interface StepRuleInput {
  readonly targetId: string;
  readonly chaining: number;
  readonly stepIds: readonly string[];
  /** How many steps are taught. */
  readonly taught: number;
  readonly rules: StepRules;
  /** The same sessions, scored over the newest taught step and over all steps. */
  readonly sessions: Readonly<Record<TaStepRule['scoreUsed'], readonly SessionScore[]>>;
}

/**
 * A change by one step. The last qualifying session counts as its cause and goes into the id of
 * the history row.
 */
export interface StepChangeResult {
  readonly kind: 'change';
  readonly rule: TaStepRule;
  readonly from: number;
  readonly to: number;
  readonly qualifyingSessions: readonly SessionScore[];
}

/**
 * 'noRules' also covers rules that cannot apply now, such as one that adds a step when all are
 * taught.
 */
export type StepEvaluationResult =
  { readonly kind: 'none'; readonly reason: 'notChained' | 'noRules' | 'notMet' } | StepChangeResult;

export interface AutomaticStepChange {
  readonly targetId: string;
  readonly ruleId: string;
  readonly kind: StepRuleKind;
  readonly chainingRowId: string;
  readonly from: number;
  readonly to: number;
  /** ISO-8601, UTC. */
  readonly changedOn: string;
  /** Id of the lifecycle activity that records the change. */
  readonly historyRowId: string;
  /**
   * True only when a step is added and its rule asks for a restart; moving back leaves it false.
   */
  readonly restartPrompt: boolean;
}

/** Null for a target that is not chained or has no steps. */
export async function loadStepRuleInput(
  targetId: string,
  { since, spent }: { readonly since: string; readonly spent?: SpentEntries },
  counted: CountedSessions = 'ended',
): Promise<StepRuleInput | null> {
  const { chaining, stepIds, taught } = await loadTaskAnalysisState(targetId);
  if (!isTaChained(chaining) || stepIds.length === 0) return null;
  const rules = await loadStepRules(targetId);
  // The order of the slots decides the order of the results: first the newest taught step, then
  // null for all steps. Swapping them would apply each rule to the wrong scores without an error.
  const [newest = [], all = []] = await loadTaskAnalysisScores(targetId, {
    since,
    spent,
    counted,
    slots: [chainStepAt(stepIds, chaining, taught), null],
    taughtStepIds: taTaughtSteps(stepIds, chaining, taught),
  });
  return { targetId, chaining, stepIds, taught, rules, sessions: { newest, all } };
}

export function evaluateStepRules(input: StepRuleInput): StepEvaluationResult {
  const { chaining, stepIds, taught, rules, sessions } = input;
  if (!isTaChained(chaining) || stepIds.length === 0) return { kind: 'none', reason: 'notChained' };
  // Keeps the number of taught steps between 1 and the length of the chain. Of three steps, with
  // one taught only adding is possible, with two both, with three only moving back.
  const candidates = [
    taught < stepIds.length ? rules.addStep : null,
    taught > 1 ? rules.moveBack : null,
  ].filter((rule) => rule !== null);
  if (candidates.length === 0) return { kind: 'none', reason: 'noRules' };
  const rule = firstMetRule(candidates, ({ scoreUsed }) => sessions[scoreUsed]);
  if (!rule) return { kind: 'none', reason: 'notMet' };
  // Sessions without a trial for this score are dropped before the last ones are taken. With
  // trials of 4, 0, 5 and 3 and a count of 2, the sessions with 5 and 3 qualify.
  const scored = sessions[rule.scoreUsed].filter(({ trials }) => trials > 0);
  return {
    kind: 'change',
    rule,
    from: taught,
    to: rule.kind === 'addStep' ? taught + 1 : taught - 1,
    qualifyingSessions: scored.slice(-rule.count),
  };
}

/**
 * Turns the decision into the record to be stored. The time comes from the caller, and the id of
 * the history row from the target, the rule and the last qualifying session, so it can be traced
 * to its cause.
 */
export function buildStepChange(
  targetId: string,
  chainingRowId: string,
  { rule, from, to, qualifyingSessions }: StepChangeResult,
  changedOn: string,
): AutomaticStepChange {
  return {
    targetId,
    ruleId: rule.id,
    kind: rule.kind,
    chainingRowId,
    from,
    to,
    changedOn,
    historyRowId: phaseChangeHistoryId(targetId, rule.id, qualifyingSessions.at(-1)?.sessionId ?? ''),
    restartPrompt: rule.kind === 'addStep' && rule.promptReset === 'restart',
  };
}
