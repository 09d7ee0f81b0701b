// Brings automatic changes to the server, and writes them here only once the server has taken them: a refused change
// leaves the target as it was. Changes without an answer are tried again with every push, a few times.
import { databaseService } from '../../../database/databaseService';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { markPendingChangesInFlight } from '../../../queries/pendingChangeReads';
import { changeAndSend } from '../../../queries/queuedWrites';
import { createSerialQueue } from '../../../shared/calls/createSerialQueue';
import type { PushResult } from '../../http/pushLines';
import { localFormEquals } from '../../sync/conflict/localFormEquals';
import { fieldValue } from '../../sync/conflict/rowFields';
import { tellOfWritesApart } from '../../sync/onSyncLanded';
import { getColumnMap, getColumnTypes } from '../../sync/pull/writes/columnMaps';
import { postBrevanPushChunks } from '../../sync/push/platform/brevanPushClient';
import { brevanPushOrgId } from '../../sync/push/platform/brevanPushRoute';
import type { PhaseChangePushOptions } from '../../sync/syncParts';
import type { AutomaticStepChange } from '../steps/evaluateStepRules';
import { restartPromptAfterAddedStep } from '../steps/restartPromptAfterAddedStep';
import { resolveStepChangeNotice } from '../steps/stepChangeNotices';
import type { AutomaticPhaseChange } from './evaluatePhaseRules';
import {
  deletePendingChange,
  type PendingPhaseChange,
  readAttempts,
  readPendingChanges,
  settlePendingChange,
  storeAttempts,
  storePendingChange,
  type UpsertLine,
} from './pendingPhaseChanges';
import {
  isRecordedLocally,
  isTargetHere,
  phaseChangeRecord,
  stepChangeRecord,
  takeBackActivity,
  writeAcceptedChange,
} from './phaseChangeLines';

/** Reasons that the server names. */
const SERVER_REASONS = [
  'phase_change_not_verified',
  'phase_progression_off',
  'phase_progression_not_migrated',
  'step_change_not_verified',
  'step_rules_not_migrated',
  'ta_step_rules_off',
] as const;

/**
 * The server's named reasons plus three decided here by `refusalOf`, which uses 'error' for
 * whatever it can't place.
 */
export type PhaseChangeRefusal = (typeof SERVER_REASONS)[number] | 'conflict' | 'not_permitted' | 'error';

/**
 * 'queued' means that the change is still stored and that `retryPendingPhaseChanges` will push it
 * again. 'applied' and 'refused' are final and are what `attempt` keeps for other attempts waiting
 * on the same change.
 */
export type PhaseChangeOutcome =
  | { readonly status: 'applied' }
  | { readonly status: 'queued' }
  | { readonly status: 'refused'; readonly reason: PhaseChangeRefusal };

/**
 * `keepQueued` compares after adding one: a stored count of 3 becomes 4 and stays queued, a stored
 * count of 4 becomes 5 and the change is dropped.
 */
export const PHASE_CHANGE_MAX_ATTEMPTS = 5;

/** The feature is off or not ready there: nothing is wrong. */
const QUIET_REASONS: ReadonlySet<PhaseChangeRefusal> = new Set([
  'phase_progression_off',
  'phase_progression_not_migrated',
  'step_rules_not_migrated',
  'ta_step_rules_off',
]);

const log = logger.child('phaseChangePush');
/**
 * Pushes of all changes share this queue, so an attempt reads its stored count only after the one
 * before it has settled or counted up.
 */
const pushesInTurn = createSerialQueue();
/**
 * Kept apart from the pushes, so restarting prompts does not hold up a push.
 */
const restartsInTurn = createSerialQueue();

/** By change: the attempts that wait or run, and how an earlier one of them ended for good. */
const openAttempts = new Map<string, { count: number; outcome?: PhaseChangeOutcome }>();

/** Resolves with the outcome of the first attempt. */
export async function applyPhaseChange(
  change: AutomaticPhaseChange,
  options: PhaseChangePushOptions = {},
): Promise<PhaseChangeOutcome> {
  return queueAndPush(await phaseChangeRecord(change), options);
}

export async function applyStepChange(
  change: AutomaticStepChange,
  options: PhaseChangePushOptions = {},
): Promise<PhaseChangeOutcome> {
  const record = await stepChangeRecord(change);
  if (record) return queueAndPush(record, options);
  const { targetId } = change;
  log.warn('automatic step change not recorded: the target has no phase to repeat', { targetId });
  return { status: 'refused', reason: 'error' };
}

/**
 * Goes through the changes not yet applied, one after the other. An abort between two of them
 * leaves the rest stored for the next call, and so does an attempt that throws.
 */
export async function retryPendingPhaseChanges(options: PhaseChangePushOptions): Promise<void> {
  for (const change of await readPendingChanges({ applied: false })) {
    if (options.signal?.aborted) return;
    await attempt(change, options);
  }
  if (options.signal?.aborted) return;
  // Not awaited, so the caller does not wait for the restarts; a failure ends in the log and
  // doesn't reject the retry.
  finishPromptRestarts(options.beforeWrite).catch(warnOfOwedRestart);
}

/** Restarts the prompt of every applied change that owes it; what fails stays owed. */
export function finishPromptRestarts(beforeWrite?: () => void): Promise<void> {
  return restartsInTurn(async () => {
    // Read inside the turn: a change that the previous run has finished is deleted by then and
    // isn't restarted twice.
    for (const { id, targetId } of await readPendingChanges({ applied: true })) {
      // Restart first, delete second. If the restart or the deletion throws, the record is still
      // there and the next run repeats it; the other order would lose the restart. A failure also
      // ends this run for the changes after it.
      await restartPromptAfterAddedStep(targetId, beforeWrite);
      await databaseService.transaction(async (tx) => {
        beforeWrite?.();
        await deletePendingChange(tx, id);
      });
    }
  });
}

export function warnOfOwedRestart(error: unknown): void {
  log.warn('restarting the prompt after an added step failed (retried next sync)', {
    error: errorMessage(error),
  });
}

async function queueAndPush(
  change: PendingPhaseChange,
  options: PhaseChangePushOptions,
): Promise<PhaseChangeOutcome> {
  // Runs before the first write: if the callback throws, nothing is stored and nothing is sent.
  options.beforeWrite?.();
  // Stored before it is pushed, so a change whose request fails or is cut short is found again by
  // the retry.
  await storePendingChange(change);
  return attempt(change, options);
}

async function attempt(
  change: PendingPhaseChange,
  options: PhaseChangePushOptions,
): Promise<PhaseChangeOutcome> {
  // Registered before waiting for the turn, so two attempts at one change share an entry. Example:
  // both are open and the count is 2; the first is applied, leaves its outcome and brings the
  // count to 1; the second finds no stored attempts and returns 'applied' as well; at 0 the entry
  // goes.
  const open = openAttempts.get(change.id) ?? { count: 0 };
  openAttempts.set(change.id, open);
  open.count += 1;
  try {
    return await pushesInTurn(async () => {
      // The count in the passed change may be old by the time its turn comes, so it is read again
      // here; null means that the change no longer waits.
      const attempts = await readAttempts(change.id);
      options.beforeWrite?.();
      // An earlier attempt has settled it.
      if (attempts === null) return open.outcome ?? { status: 'refused', reason: 'error' };
      const outcome = await push({ ...change, attempts }, options);
      // 'queued' is not kept as an outcome, because the next attempt has to push again instead of
      // repeating it.
      if (outcome.status !== 'queued') {
        open.outcome = outcome;
        resolveStepChangeNotice(change.id, outcome.status === 'applied');
      }
      return outcome;
    });
  } finally {
    // In `finally`, so that an aborted or failed attempt gives its place back too and the map
    // doesn't grow.
    open.count -= 1;
    if (open.count === 0) openAttempts.delete(change.id);
  }
}

async function push(
  change: PendingPhaseChange,
  { signal, expectSubject, beforeWrite }: PhaseChangePushOptions,
): Promise<PhaseChangeOutcome> {
  const orgId = brevanPushOrgId();
  if (orgId === null) return refuse(change, 'phase_progression_off');
  // With the change already recorded here there is nothing to send: it only has to be settled, and
  // counts as applied.
  if (await isRecordedLocally(change)) {
    await databaseService.transaction(async (tx) => {
      beforeWrite?.();
      await settlePendingChange(tx, change);
    });
    return { status: 'applied' };
  }
  // Its rows would come into being anew on the server.
  if (!(await isTargetHere(databaseService, change))) {
    log.info('automatic change dropped: the target was deleted meanwhile', { targetId: change.targetId });
    await deletePendingChange(databaseService, change.id);
    return { status: 'refused', reason: 'error' };
  }

  let answers: (PushResult | null)[];
  try {
    // A part of a new target may arrive before the target itself.
    await markPendingChangesInFlight(change.goal.t, [change.goal.id], beforeWrite);
    // Answers are matched by position: the first belongs to the goal, the second to the history
    // row.
    answers = await postBrevanPushChunks([change.goal, change.history], { orgId, signal, expectSubject });
  } catch (error) {
    // An abort is not a missing answer: it is thrown on before the count goes up, and the change
    // stays stored as it was.
    if (signal?.aborted) throw error;
    log.note('automatic phase change: push request failed — keeping the pair queued', {
      error: errorMessage(error),
    });
    // Called again because the `try` also catches what this callback throws inside
    // `markPendingChangesInFlight`; here it can stop the write of the new count.
    beforeWrite?.();
    return keepQueued(change);
  }
  const [goal = null, history = null] = await Promise.all([
    withOwnConflictAccepted(change.goal, answers[0] ?? null),
    withOwnConflictAccepted(change.history, answers[1] ?? null),
  ]);
  // Both rows must be accepted before anything is written here. The rows and the settling share
  // one transaction, so a failure can't leave the change written but still waiting.
  if (isAccepted(goal) && isAccepted(history)) {
    await databaseService.transaction(async (tx) => {
      beforeWrite?.();
      await writeAcceptedChange(tx, change, goal, history);
      await settlePendingChange(tx, change);
    });
    tellOfWritesApart();
    return { status: 'applied' };
  }
  beforeWrite?.();
  // Three cases are tried again: an answer is missing, the server asks for a retry, or the goal
  // went through while the history row was neither accepted nor refused. Both accepted has
  // returned above.
  if (!goal || !history || goal.retry || history.retry || (isAccepted(goal) && !history.refused)) {
    return keepQueued(change);
  }
  // The activity alone would move the target on every device all the same. One that was there before is true.
  if (isAccepted(history) && !history.unchanged) {
    await changeAndSend(async (tx) => {
      beforeWrite?.();
      await takeBackActivity(tx, change);
    });
  }
  return refuse(change, refusalOf(goal, history));
}

/**
 * A row that the server reports as unchanged counts as accepted, which is what makes repeating a
 * push harmless to the outcome.
 */
const isAccepted = (answer: PushResult | null): answer is PushResult =>
  answer?.ok === true || answer?.unchanged === true;

/** An earlier attempt whose answer got lost has moved the row on: what it wrote is no conflict with somebody else. */
async function withOwnConflictAccepted(
  { t, row: sent }: UpsertLine,
  answer: PushResult | null,
): Promise<PushResult | null> {
  const held = answer?.conflict ? answer.row : undefined;
  if (!held) return answer;
  await getColumnMap(t);
  const equals = localFormEquals(t, getColumnTypes(t));
  // Only the columns that were sent are compared. If {a: 1} was sent and the server holds {a: 1,
  // b: 2, version: 7}, the conflict turns into an unchanged row with version '7'; with a: 3 it
  // remains a conflict.
  const isHeld = Object.entries(sent).every(([column, value]) =>
    equals(column, value, fieldValue(held, column)),
  );
  return isHeld ? { ...answer, unchanged: true, version: versionOf(held) } : answer;
}

const versionOf = ({ version }: Readonly<Record<string, unknown>>): string | undefined =>
  typeof version === 'string' || typeof version === 'number' ? String(version) : undefined;

function refusalOf(goal: PushResult, history: PushResult): PhaseChangeRefusal {
  // The history row's reason goes before the goal's. A reason missing from `SERVER_REASONS` isn't
  // passed on; the checks below then choose, a conflict before an error.
  const named = history.reason ?? goal.reason;
  const known = SERVER_REASONS.find((reason) => reason === named);
  if (known) return known;
  if (goal.conflict) return 'conflict';
  if (goal.error) return 'error';
  return [goal.refused, history.refused].includes('not_permitted') ? 'not_permitted' : 'error';
}

async function keepQueued(change: PendingPhaseChange): Promise<PhaseChangeOutcome> {
  const attempts = change.attempts + 1;
  // The raised count is handed on only for the log: `refuse` deletes the stored change, so there
  // is no count left to store.
  if (attempts >= PHASE_CHANGE_MAX_ATTEMPTS) return refuse({ ...change, attempts }, 'error', true);
  await storeAttempts(change.id, attempts);
  return { status: 'queued' };
}

async function refuse(
  { id, attempts }: PendingPhaseChange,
  reason: PhaseChangeRefusal,
  isUnanswered = false,
): Promise<PhaseChangeOutcome> {
  // Deleted whatever the reason, so a refused change is not pushed again. The reason decides only
  // how loudly it is logged.
  await deletePendingChange(databaseService, id);
  const context = { reason, attempts };
  if (isUnanswered) log.warn('automatic phase change dropped: the server never answered it', context);
  else if (QUIET_REASONS.has(reason)) log.note('automatic phase change not recorded', context);
  else log.warn('automatic phase change refused by the server', context);
  return { status: 'refused', reason };
}
