// Binds the flows that start, end, submit and leave a session to its screen. They outlive many renders, so they ask the
// screen for everything when they need it.
import { useNavigation, useRoute } from '@react-navigation/native';
import { useCallback, useMemo, useState } from 'react';
import { useConnectivity } from '../../../../components/hooks/useConnectivity';
import { useEventCallback } from '../../../../components/hooks/useEventCallback';
import { useLocationRetryToast } from '../../../../components/hooks/useLocationRetryToast';
import type { StartLocation } from '../location/useStartLocation';
import { SubmitFlow, type SubmitScreen } from '../primaryAction/SubmitFlow';
import type { SessionStopwatches } from '../stopwatches/SessionStopwatches';
import { useScreenPresence } from '../useScreenPresence';
import type { SessionFacts } from '../useSessionFacts';
import type { SessionTabs } from '../useSessionTabs';
import type { SessionNavigation, SessionRoute } from './FlowScreen';
import { leaveNow, leaveSession } from './leaveSession';
import { SessionEndFlow } from './SessionEndFlow';
import { SessionStartFlow } from './SessionStartFlow';
import { useSessionStart } from './useSessionStart';

export interface SessionFlows {
  readonly isStarting: boolean;
  readonly startLabel: string | undefined;
  readonly isCheckingSubmit: boolean;
  readonly start: () => void;
  readonly end: () => void;
  readonly submit: () => void;
  readonly edit: () => void;
  /** The way back, with its questions. */
  readonly back: () => void;
  /** Without any. */
  readonly leave: () => void;
}

export function useSessionFlows(
  facts: SessionFacts,
  { activeTab, showTab }: SessionTabs,
  stopwatches: SessionStopwatches,
  location: StartLocation,
): SessionFlows {
  const navigation = useNavigation<SessionNavigation>();
  const { params } = useRoute<SessionRoute>();
  const isHere = useScreenPresence();
  const isOnline = useConnectivity();
  const endLocationFailure = useLocationRetryToast();
  const [isCheckingSubmit, setIsCheckingSubmit] = useState(false);
  // Gives the flows the facts, params and connection as they are when asked. A value captured when
  // the flows were made could be many renders old by the time an alert is answered.
  const present = useEventCallback(() => ({ facts, params, isOnline }));
  const sessionId = facts.session.id;

  // The learner's lock fields are handed on from the route, so that scheduling opens with the same
  // restriction as this screen.
  const edit = useCallback(() => {
    const { encounterAssignmentId, lockPatientId, lockPatientName, lockEpisodeOfCareId } = present().params;
    const learner = { lockPatientId, lockPatientName, lockEpisodeOfCareId };
    navigation.navigate('SessionScheduling', { encounterAssignmentId, ...learner });
  }, [navigation, present]);

  // Facts, params and connection are missing from the dependencies on purpose: they are reached
  // through functions, so a change in them does not make a new screen object, and with it new
  // flows.
  const screen = useMemo(
    (): SubmitScreen => ({
      sessionId,
      navigation,
      stopwatches,
      isHere,
      edit,
      endLocationFailure,
      getParams: () => present().params,
      getSession: () => present().facts.session,
      isOwner: () => present().facts.isOwner,
      isOnline: () => present().isOnline,
      onChecking: setIsCheckingSubmit,
    }),
    [sessionId, navigation, stopwatches, isHere, edit, endLocationFailure, present],
  );
  const { isStarting, loadingLabel, startNow } = useSessionStart(screen, location, () =>
    showTab('observations'),
  );
  // Kept between renders because a flow may be waiting for an answer while the screen renders
  // again, and the guard against a second press is tested on one and the same SessionEndFlow. The
  // start flow gets that same object, as it may have to end another session first.
  const flows = useMemo(() => {
    const ends = new SessionEndFlow(screen);
    return { ends, starts: new SessionStartFlow(screen, ends, startNow), submits: new SubmitFlow(screen) };
  }, [screen, startNow]);

  // The promise is dropped, since a button has no use for it. leaveSession gets this same
  // function, so 'End Session' in its alert goes through all the questions of a normal end.
  const end = useCallback(() => void flows.ends.end(), [flows]);
  // Without scrollToIdOnBack this is a plain step back.
  const leave = useEventCallback(() => leaveNow(navigation, params.scrollToIdOnBack));
  return {
    isStarting,
    startLabel: loadingLabel,
    isCheckingSubmit,
    // Wrapped so that a press event is not passed on as an argument.
    start: () => void flows.starts.start(),
    end,
    submit: () => void flows.submits.submit(),
    edit,
    // Takes the facts and the tab of this render, that is, what people saw when they pressed.
    back: () => void leaveSession({ screen, facts, activeTab, leave, endSession: end }),
    leave,
  };
}
