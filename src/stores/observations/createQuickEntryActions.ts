// Data points on rows of the list, and the statement that a behaviour did not occur.

import { logger } from '../../ground/logger/logger';
import {
  isAbcObservationMeasure,
  warnAbcTargetHasNoValue,
} from '../../services/observations/abcMeasureRules';
import {
  persistConfirmedZero,
  UnconfirmableZeroError,
} from '../../services/observations/persistence/confirmZero';
import { enqueueDataCollectionWrite } from '../../services/observations/persistence/dataCollectionWrites';
import { SubmittedMeanwhileError } from '../../services/observations/persistence/requireOpenRecord';
import { confirmedZeroSummary } from '../../services/observations/summaries/totalsFromComponents';
import { isSkillCountTarget } from '../../services/observations/targetRules';
import { useSessionsStore } from '../sessions/useSessionsStore';
import type { DataCollectionStore, QuickEntryActions, ZeroConfirmationResult } from './DataCollectionState';
import { recordDataPoint, showStoredData, undoDataPoint } from './dataPoints';
import { findListRow, findOpenTarget, setListRowSummary } from './listRows';
import { recordDuration, refuseWithoutDurationType } from './recordDuration';
import { reportObservationSaveFailure } from './reportObservationSaveFailure';
import { admitDataCollectionCommand, dataOwner, refuseIfAccountClosing } from './writeGuard';

/**
 * Records single data points from the rows of the list and confirms zeros. The inline actions
 * check that the account is not closing, then leave the rest to the shared recording and undo
 * functions. A zero takes a longer way: the target is checked, the zero is stored through the
 * write queue, and the row and the open target follow. Marking no response takes that same way,
 * for skill count targets only.
 */
const log = logger.child('DataCollectionStore');

export function createQuickEntryActions(store: DataCollectionStore): QuickEntryActions {
  const confirmZeroBehaviors = (targetId: string) =>
    admitDataCollectionCommand<ZeroConfirmationResult>('notStored', () => confirmZero(store, targetId));
  return {
    addInlineCountObservation(targetId) {
      if (!refuseIfAccountClosing()) recordDataPoint(store, targetId, { value: 1 });
    },
    // While the account closes, the `&&` gives false without recording; otherwise the caller gets
    // the answer of `recordDuration`.
    addInlineDurationObservation: (targetId, durationMs) =>
      !refuseIfAccountClosing() && recordDuration(store, targetId, durationMs),
    addInlineDttObservation(targetId, isCorrect) {
      if (!refuseIfAccountClosing()) recordDataPoint(store, targetId, { isCorrect });
    },
    addInlineRateOpObservation: (targetId, value, durationMs) =>
      !refuseIfAccountClosing() && recordDataPoint(store, targetId, { value, durationMs }),
    undoInlineObservation(targetId) {
      if (!refuseIfAccountClosing()) undoDataPoint(store, targetId);
    },
    confirmZeroBehaviors,
    async markNoResponseForTarget(targetId) {
      // The outcome of the confirmation is not passed on; a caller that needs it uses
      // `confirmZeroBehaviors`.
      const target = findListRow(store, targetId);
      if (target && isSkillCountTarget(target)) await confirmZeroBehaviors(targetId);
    },
  };
}

async function confirmZero(store: DataCollectionStore, targetId: string): Promise<ZeroConfirmationResult> {
  // Taken before the wait, so the zero goes to this session even if another one is loaded
  // meanwhile.
  const owner = dataOwner(store);
  const target = findListRow(store, targetId);
  if (!owner || !target) return 'notStored';
  if (isAbcObservationMeasure(target.formOfMeasureDetail)) {
    warnAbcTargetHasNoValue('confirmZeroBehaviors');
    return 'impossible';
  }
  // A missing duration type lies in how the target is set up, so trying again would not help.
  if (refuseWithoutDurationType(target)) return 'impossible';
  let isZero: boolean;
  try {
    isZero = await enqueueDataCollectionWrite(() => persistConfirmedZero(owner, target));
  } catch (error) {
    log.warn('Failed to confirm zero behaviors:', error);
    // Returns before the failure is reported, unlike the errors below. A session submitted
    // meanwhile is reported and is also final; any other error leaves room for another try.
    if (error instanceof UnconfirmableZeroError) return 'impossible';
    reportObservationSaveFailure(error);
    return error instanceof SubmittedMeanwhileError ? 'impossible' : 'notStored';
  }
  useSessionsStore.getState().handInAgain(owner.sessionId);
  // The zero is stored, but the rows on screen now belong to another session.
  if (store.getState().encounterServiceId !== owner.sessionId) return 'stored';
  // The zero summary would not fit what is stored, so the stored data are read and shown instead.
  if (!isZero) {
    await showStoredData(store, owner.sessionId, targetId);
    return 'stored';
  }
  const summary = confirmedZeroSummary(target);
  setListRowSummary(store, targetId, summary);
  // The open target carries its own copy of the summary, so updating the row alone would leave the
  // two different.
  const open = findOpenTarget(store, targetId);
  if (open) store.setState({ currentTarget: { ...open, ...summary } });
  return 'stored';
}
