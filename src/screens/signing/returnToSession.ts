// The way back from a screen that a session's details opened.
import { CommonActions, type NavigationProp } from '@react-navigation/native';
import type { SessionDetailsParams, SessionsParams } from '../../routes/routes';

export type SessionStepNavigation = Pick<NavigationProp<SessionsParams>, 'getState' | 'dispatch' | 'goBack'>;

/** Tells the details what to do next, when they are there, and goes back. */
export function returnToSession(
  navigation: SessionStepNavigation,
  sessionId: string,
  params: Pick<SessionDetailsParams, 'initialTab' | 'leaveOnReturn'>,
): void {
  const details = navigation
    .getState()
    .routes.find(
      (route) =>
        route.name === 'SessionDetails' &&
        (route.params as SessionDetailsParams | undefined)?.encounterAssignmentId === sessionId,
    );
  if (details) navigation.dispatch({ ...CommonActions.setParams(params), source: details.key });
  navigation.goBack();
}
