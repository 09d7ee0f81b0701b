// The next action of the session and the notice that explains why it can't be taken, from everything that the screen knows.
import { useEffect, useRef } from 'react';
import { useConnectivity } from '../../../../components/hooks/useConnectivity';
import { useDeadSessionState } from '../../../../components/hooks/useDeadSessionState';
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { errorReporter } from '../../../../ground/reporting/errorReporter';
import { mayRearmValidation } from '../../../../services/sessions/status/validationRearms';
import { nameMatches } from '../../../../shared/text/personNames';
import { useAuthStore } from '../../../../stores/auth/useAuthStore';
import type { SessionTargetList } from '../observations/sessionTargetList';
import type { SessionFacts } from '../useSessionFacts';
import type { SessionDetailsTab } from '../useSessionTabs';
import { choosePrimaryAction, isAwaitedByOwner, type PrimaryAction } from './choosePrimaryAction';
import { type SubmitNotice, submitNotice } from './submitNotice';
import { useDirAssessmentNote } from './useDirAssessmentNote';

/**
 * Null in isEvv means that the answer isn't known; the choice of the action then treats the
 * session as one without EVV.
 */
export interface PrimaryActionFacts {
  readonly facts: SessionFacts;
  readonly list: SessionTargetList;
  readonly activeTab: SessionDetailsTab;
  readonly isDesktop: boolean;
  readonly isEvv: boolean | null;
  readonly hasCollectedData: boolean;
  readonly isUploading: boolean;
}

export interface ExplainedAction extends PrimaryAction {
  readonly notice: SubmitNotice | null;
  /** It is offered, but can't be taken now. */
  readonly isBlocked: boolean;
}

/**
 * Bound, because the method is called below as a plain function and would lose its `this`.
 */
const isOn = featureFlagService.isEnabled.bind(featureFlagService);

/**
 * The facts are gathered into one lifecycle object, choosePrimaryAction picks the action from it,
 * and submitNotice gets both to explain what stands in the way. The button reads the result,
 * including isBlocked.
 */
export function usePrimaryAction(input: PrimaryActionFacts): ExplainedAction {
  const { facts, list, activeTab, isDesktop } = input;
  const { session, settings, isOwner } = facts;
  const isOnline = useConnectivity();
  const signInOwner = useDeadSessionState()?.owner ?? null;
  const usesDirAssessmentNote = useDirAssessmentNote(session);

  // The note tab is passed on as 'general', so both tabs get the same action; primaryButton
  // decides by the real tab whether it shows. A submit setting that is still null counts as
  // enabled here, and isSubmitSettingRead below tells the notice the difference. The two data
  // flags differ as well: a target with observations and a confirmed zero sets
  // encounterServiceHasData, but doesn't by itself set hasTargetsWithObservations.
  const lifecycle = {
    status: facts.displayStatus,
    rawStatus: session.assignmentStatus,
    validationStatus: session.validationStatus,
    submittedOn: session.submittedOn,
    encounterClass: session.class,
    startDate: session.startDate,
    activeTab: activeTab === 'session-note' ? 'general' : activeTab,
    lifecycleActionOnAllTabs: isDesktop,
    hasTargetsWithObservations: input.hasCollectedData,
    encounterServiceHasData: list.targets.some(({ hasObservations }) => hasObservations),
    hasSessionNotes: facts.hasSessionNotes,
    isAfterEndTime: facts.isAfterEndTime,
    isEvvSession: input.isEvv === true,
    isOwner,
    isSubmitSessionEnabled: settings.isSubmitEnabled ?? true,
    enableSupervisionNote: isOn('enableBCBASupervisionSessionNote'),
    enableFamilyTrainingNote: isOn('enableBCBAFamilyTrainingSessionNote'),
    enableAssessmentNote: isOn('enableAssessmentSessionNote'),
    sessionTimingEnabled: settings.isTimingOn,
    usesDirAssessmentNote,
  };
  const action = choosePrimaryAction(lifecycle);
  // The action is spread after the lifecycle, so its values win where both have a key of the same
  // name.
  const notice = submitNotice({
    ...lifecycle,
    ...action,
    hasProvider: Boolean(session.practitionerId),
    hasServiceChainGap: session.serviceChainGap !== undefined,
    hasTargets: list.targets.length > 0,
    hasNotesOrDraft: facts.hasNotesOrDraft,
    isUploading: input.isUploading,
    isOnline,
    signInOwner,
    mayRearm: mayRearmValidation(session.id, session.assignmentStatus, isOwner),
    isSubmitSettingRead: settings.isSubmitEnabled !== null,
    submitsOnline: isOn('enableSubmitSessionOnline'),
    hintsNonOwner: isOn('enableNonOwnerSubmitHint'),
  });
  useNonOwnerReport(facts, notice?.isForOthers === true);
  // Only a signature can be blocked. With 'start-session' a notice may show while the button stays
  // usable.
  const isBlocked = action.action === 'sign-and-submit' && (notice !== null || isAwaitedByOwner(lifecycle));
  return { ...action, notice, isBlocked };
}

/** A provider with two records is told that the session is somebody else's: support has to find that out. */
function useNonOwnerReport({ session }: SessionFacts, isToldOff: boolean): void {
  // Reads the store without subscribing: a changed name is seen at the next render, and causes
  // none.
  const { userId, userFirstName, userLastName } = useAuthStore.getState();
  const hasOwnName = isToldOff && nameMatches(session.providerName, userFirstName, userLastName);
  // Holds the last session reported, so that further renders and a changed userId don't add the
  // breadcrumb again. A ref is enough, as nothing on the screen depends on it.
  const reported = useRef<string | null>(null);
  const { id: sessionId, practitionerId } = session;
  useEffect(() => {
    // Going from session A to B and back to A reports A twice, since only the latest id is kept.
    if (!hasOwnName || reported.current === sessionId) return;
    reported.current = sessionId;
    errorReporter.addLogBreadcrumb('SessionDetailsScreen: non-owner provider name matches signed-in user', {
      sessionId,
      practitionerId,
      userId,
    });
  }, [hasOwnName, sessionId, practitionerId, userId]);
}
