// Records the data of one target of a session while it runs, shows what was recorded, and lets it be corrected afterwards.
import { useNavigation, useRoute } from '@react-navigation/native';
import type { StackNavigationProp, StackScreenProps } from '@react-navigation/stack';
import { useEventCallback } from '../../components/hooks/useEventCallback';
import type { ToastApi } from '../../components/toasts/toastContext';
import { calculateSessionDurationMinutes } from '../../ground/dates/formatDates';
import type { SessionsParams } from '../../routes/routes';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { BcbaCommentSheets } from './comments/BcbaCommentSheets';
import { CurrentBcbaComment } from './comments/CurrentBcbaComment';
import { TargetCommentFooter } from './comments/TargetCommentFooter';
import { useBcbaComments } from './comments/useBcbaComments';
import { useTargetComment } from './comments/useTargetComment';
import { useEditSession } from './editMode/useEditSession';
import { headerLeft, headerRight } from './frame/HeaderSlots';
import { NoTarget } from './frame/NoTarget';
import { ObservationContent } from './frame/ObservationContent';
import { SessionToolbar } from './frame/SessionToolbar';
import { TargetSidePanel } from './frame/TargetSidePanel';
import { useCollectedSession } from './frame/useCollectedSession';
import { useCollectionView } from './frame/useCollectionView';
import { useLeaving } from './frame/useLeaving';
import { useTargetLoading } from './frame/useTargetLoading';
import { SessionObservationsPane } from './pane/SessionObservationsPane';
import { useObservationsPaneVisible } from './pane/useObservationsPaneVisible';
import { TargetStopwatchProvider } from './stopwatch/TargetStopwatch';
import { useTaskAnalysisTrials } from './taskAnalysis/useTaskAnalysisTrials';

export interface UnifiedDataCollectionScreenProps {
  /** For a toast that is due once the screen has gone. */
  readonly showToastAfterLeaving: ToastApi['showToast'];
}

type Route = StackScreenProps<SessionsParams, 'DataCollection'>['route'];

/** Nothing that was timed, typed or opened for one target may be taken for another's. */
export function UnifiedDataCollectionScreen(props: UnifiedDataCollectionScreenProps) {
  const { encounterAssignmentId, targetId } = useRoute<Route>().params;
  // The key joins both ids, for example "a1 t2" for assignment a1 and target t2. When either id
  // changes, React unmounts the old TargetScreen and mounts a new one, so each hook in it starts
  // from fresh state. Changing other params keeps the key, and with it whatever is being entered.
  return <TargetScreen key={`${encounterAssignmentId} ${targetId}`} {...props} />;
}

function TargetScreen({ showToastAfterLeaving }: UnifiedDataCollectionScreenProps) {
  const navigation = useNavigation<StackNavigationProp<SessionsParams, 'DataCollection'>>();
  const { params } = useRoute<Route>();
  const { encounterAssignmentId, targetId } = params;
  const userId = useAuthStore((state) => state.userId);
  const view = useCollectionView(params);
  // The target can be missing. The hooks below still run on each render, because React needs them
  // in the same order every time, and only the JSX at the end chooses between the panel and
  // NoTarget.
  const { target, isEditMode } = view;
  // The hook is given setParams, so it can change the params of this route in place. As long as
  // the two ids stay as they are, such a change does not remount the screen.
  const collected = useCollectedSession(params, navigation.setParams);
  useTargetLoading(params);

  const comment = useTargetComment(view, showToastAfterLeaving);
  const bcbaComments = useBcbaComments(view, targetId, userId);
  // Has to come after useTargetComment, whose save function it is handed.
  useLeaving(view.isReadOnly, comment.saveBeforeLeaving);
  const edit = useEditSession(target, encounterAssignmentId);
  // Only an explicit true asks for the undo, so a param that was left out counts as false. The
  // callback writes false back into the route, which keeps the same request from being found there
  // on a later render. setParams merges, so the ids and the key above are untouched.
  const trials = useTaskAnalysisTrials(view, params.undoLastTaskAnalysisStep === true, () =>
    navigation.setParams({ undoLastTaskAnalysisStep: false }),
  );

  const { session, displayStatus } = collected;
  // Without a session both arguments are undefined, and the calculation has to cope with that.
  const sessionMinutes = calculateSessionDurationMinutes(session?.startDate, session?.endDate);
  const isSplit = useObservationsPaneVisible(encounterAssignmentId);
  // popTo goes back to the SessionDetails that is already in the stack instead of putting a second
  // one on top. With merge, the params it already has are kept and only these two are overwritten.
  const openSession = useEventCallback((endSessionOnOpen: boolean) =>
    navigation.popTo('SessionDetails', { encounterAssignmentId, endSessionOnOpen }, { merge: true }),
  );
  // Selecting a target replaces the route, so going back does not lead through the targets viewed
  // before. The other params are carried over, but the undo flag is set to false so that a pending
  // undo cannot reach the newly selected target. While editing, the pane is disabled and the
  // session cannot be ended from the toolbar. When the pane is visible, the panel has no close
  // button, no top inset and no back action of its own. The comment sheets are rendered even
  // without a target, hence the empty name.
  return (
    <TargetStopwatchProvider view={view} targetId={targetId}>
      <SessionObservationsPane
        encounterAssignmentId={encounterAssignmentId}
        selectedTargetId={targetId}
        isDisabled={isEditMode}
        isSessionInProgress={view.isInProgress}
        sessionDurationMinutes={sessionMinutes}
        userId={userId}
        onSelectTarget={(id) =>
          navigation.replace('DataCollection', {
            ...params,
            targetId: id,
            undoLastTaskAnalysisStep: false,
          })
        }
        sessionHeader={
          <SessionToolbar
            session={session}
            displayStatus={displayStatus}
            canEnd={view.isInProgress && view.isSessionOwner && !isEditMode}
            onOpenSession={openSession}
          />
        }
      >
        {target ? (
          <TargetSidePanel
            target={target}
            hideClose={isSplit}
            applyTopInset={!isSplit}
            hideSegmented={isEditMode}
            initialTab={view.initialTab}
            observationFooter={
              comment.form && (
                <TargetCommentFooter
                  comment={comment}
                  canIncludeInNarrative={collected.canIncludeInNarrative}
                />
              )
            }
            instructionsNote={<CurrentBcbaComment comments={bcbaComments} />}
            headerLeft={headerLeft(view, edit, isSplit ? null : navigation.goBack)}
            headerRight={headerRight(view, edit)}
          >
            <ObservationContent
              view={view}
              target={target}
              edit={edit}
              trials={trials}
              sessionMinutes={sessionMinutes}
            />
          </TargetSidePanel>
        ) : (
          <NoTarget onLeave={navigation.goBack} />
        )}
      </SessionObservationsPane>
      <BcbaCommentSheets comments={bcbaComments} targetName={target?.name ?? ''} />
    </TargetStopwatchProvider>
  );
}
