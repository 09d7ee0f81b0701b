// The entry of an ABC observation: what is entered, whether it can be saved, and saving it. The first observation of a
// behaviour creates the behaviour's ABC objective; every later one on the same screen goes there.
import { useRef, useState } from 'react';
import { Alert } from 'react-native';
import { isFutureDate } from '../../../../ground/dates/formatDates';
import { generateId } from '../../../../ground/ids/ids';
import { logger } from '../../../../ground/logger/logger';
import type { AbcCaptureParams } from '../../../../routes/routes';
import { updateTypedBehavior } from '../../../../services/behaviors/behaviorPlans';
import { trackDataCollectionWrite } from '../../../../services/observations/persistence/dataCollectionWrites';
import { isRefusedForGood } from '../../../../services/observations/persistence/requireOpenRecord';
import { formatDateKey } from '../../../../shared/time/calendarDates';
import { dateOnlyToSqlUtc } from '../../../../shared/time/dates';
import { useAuthStore } from '../../../../stores/auth/useAuthStore';
import {
  type AbcEventCreation,
  useAbcObservationStore,
} from '../../../../stores/observations/useAbcObservationStore';
import {
  EMPTY_CONTENT,
  hasDetail,
  isComplete,
  isFilledIn,
  saveBlockedReason,
  sectionsWithLooseDetail,
  selectionsToStore,
} from './entryContent';
import { useLateEntryTime } from './useLateEntryTime';
import { signatureOf, useObservationDraft } from './useObservationDraft';
import { type ObservedBehavior, useObservedBehavior } from './useObservedBehavior';
import { useObservedSession } from './useObservedSession';

export type AbcEntryParams = AbcCaptureParams['AbcObservationEntry'];
export type AbcEntry = ReturnType<typeof useAbcEntry>;

const SAVE_FAILED = 'Failed to save the ABC observation';

const log = logger.child('AbcObservationEntry');

/**
 * Brings together the session, the behaviour and the draft, and derives from them what the screen
 * may offer. `store` writes, `useSaving` guards it, and the caller decides what follows a
 * successful save.
 */
export function useAbcEntry(params: AbcEntryParams) {
  // An observation without an encounter assignment is entered by hand: its patient comes from the
  // route and its date from the user, not from a session.
  const isManual = params.encounterAssignmentId === undefined;
  const session = useObservedSession(params.encounterAssignmentId);
  // Null until the behaviour has an objective. The first successful save sets it, so the next
  // observation is added to that objective instead of creating another.
  const [goalId, setGoalId] = useState(params.goalId ?? null);
  // Generated once for as long as the screen is mounted, so that a retry after a failed save names
  // the same new behaviour.
  const [newBehaviorId] = useState(generateId);
  const [sessionDate, setSessionDate] = useState(() => new Date());
  const behavior = useObservedBehavior(goalId, params.behaviorName, params.pendingBehavior);
  const { template, draft, setContent, startNext, ...loading } = useObservationDraft(params.observationId);
  const { content, reopened } = draft;
  const lateTime = useLateEntryTime(session, draft.id);

  const { isUnreadable, isTemplateUnreadable, readAgain } = loading;
  const isReady = !loading.isLoading && !isUnreadable && !behavior.isLoading;
  // A change to the behaviour counts as content, even with no option chosen and no comment.
  const hasContent = isFilledIn(content) || behavior.patch !== null;
  // Without a template nothing is required, and yet an empty observation says nothing.
  const canSave = isReady && hasContent && isComplete(template, content);
  // A reopened observation is compared with the signature of its stored content, so undoing an
  // edit makes it unchanged again. Without a signature anything entered counts, even a detail that
  // has no option yet.
  const isUnsaved = reopened?.signature
    ? behavior.patch !== null || reopened.signature !== signatureOf(content)
    : hasContent || hasDetail(content);

  // Changes to the behaviour of an existing objective are written first and marked saved at once,
  // before the observation is. For a new objective they travel within `create` and are marked
  // after it has succeeded.
  const store = async (finished: boolean): Promise<void> => {
    const { patch } = behavior;
    if (patch && goalId) {
      await updateTypedBehavior(goalId, patch);
      behavior.markSaved(patch);
    }
    // The time depends on the case: a manual entry takes the chosen day, a reopened observation
    // keeps its own time, and a new one takes the start of a session that is over, or else its own
    // time. If that start can't be read, the rejection stops the save, so no wrong time is stored.
    const savedOn = await useAbcObservationStore.getState().saveEvent({
      observationId: draft.id,
      goalId,
      create: goalId ? null : creationOf(params, behavior, newBehaviorId),
      encounterServiceId: session.encounterServiceId,
      patientId: isManual ? (params.patientId ?? null) : session.patientId,
      performerId: useAuthStore.getState().userId || null,
      effectiveAtIso: isManual
        ? dateOnlyToSqlUtc(formatDateKey(sessionDate))
        : (!reopened && (await lateTime.read())) || draft.observedAtIso,
      comment: content.comment.trim() || null,
      selections: selectionsToStore(template, content),
      shown: reopened?.shown,
      finished,
    });
    // `goalId` is still the value from before the save, so null here means that the objective has
    // just been created.
    if (goalId) return;
    setGoalId(savedOn);
    if (patch) behavior.markSaved(patch);
  };
  const { isSaving, save } = useSaving(store, () => {
    if (!isManual && !(session.encounterServiceId && session.patientId)) {
      return ['Error', 'This session is not open for data collection.'];
    }
    return isManual && isFutureDate(sessionDate) ? ['Validation', 'Date cannot be in the future.'] : null;
  });

  return {
    observationId: draft.id,
    isManual,
    isReady,
    isUnreadable,
    isTemplateUnreadable,
    readAgain,
    isSaving,
    canSave,
    hasContent,
    isUnsaved,
    blockedReason: isReady && !canSave ? saveBlockedReason(template, content, hasContent) : null,
    looseDetails: sectionsWithLooseDetail(template, content),
    offersFinishLater: session.isLive && !reopened?.wasFinished,
    hasObjective: goalId !== null,
    template,
    behavior,
    sessionDate,
    setSessionDate,
    observedAtIso: draft.observedAtIso,
    /** The session's start, for a new observation of one that is over. */
    lateAtIso: reopened ? null : lateTime.shown,
    reopened,
    content,
    setContent,
    save,
    startNext,
    // Keeps `rowIds`, so that new choices take over the stored rows of their sections. Everything
    // else is emptied, the unshown choices included.
    startOver() {
      setContent(({ rowIds }) => ({ ...EMPTY_CONTENT, rowIds }));
      behavior.restore();
    },
  };
}

/**
 * Tells the store what to create the objective for: a behaviour that exists is named by its id
 * along with its changes, a new one by the generated id, name and description.
 */
function creationOf(
  { pendingBehavior, encounterAssignmentId }: AbcEntryParams,
  { shownName, description, patch }: ObservedBehavior,
  newBehaviorId: string,
): AbcEventCreation | null {
  if (!pendingBehavior) return null;
  if (!('newBehavior' in pendingBehavior)) return { behaviorId: pendingBehavior.behaviorId, patch };
  return {
    newBehavior: newBehaviorId,
    name: shownName,
    description: description.trim(),
    encounterAssignmentId,
  };
}

type Refusal = readonly [title: string, message: string];

/** One save at a time. It gives whether everything was stored; the user was told when not. */
function useSaving(store: (finished: boolean) => Promise<void>, refusal: () => Refusal | null) {
  const [isSaving, setIsSaving] = useState(false);
  // A ref, because state changes with the next render: a second tap before that would still find
  // `isSaving` false.
  const isRunning = useRef(false);
  const save = async (finished: boolean): Promise<boolean> => {
    if (isRunning.current) return false;
    // Asked before the save is marked as running, so a refusal leaves nothing to reset.
    const refused = refusal();
    if (refused) {
      Alert.alert(...refused);
      return false;
    }
    isRunning.current = true;
    setIsSaving(true);
    try {
      await trackDataCollectionWrite(store(finished));
      return true;
    } catch (error) {
      log.error(SAVE_FAILED, error);
      // The error's own message is shown only for a refusal that is final. Other errors go to the
      // log, and the user reads the general sentence.
      const reason = isRefusedForGood(error) ? ` ${error.message}` : '';
      Alert.alert('Error', `${SAVE_FAILED}.${reason}`);
      return false;
    } finally {
      // Released after a failure too, or the user could not try again.
      isRunning.current = false;
      setIsSaving(false);
    }
  };
  return { isSaving, save };
}
