import type { RouteProp } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import type { SessionDetailsParams, SessionsParams } from '../../../../routes/routes';
import type { Session } from '../../../../services/sessions/list/Session';
import type { SessionStopwatches } from '../stopwatches/SessionStopwatches';

/** Both stacks that show a session have these routes. */
export type SessionNavigation = StackNavigationProp<SessionsParams, 'SessionDetails'>;
export type SessionRoute = RouteProp<SessionsParams, 'SessionDetails'>;

/** What the flows that start, end and submit a session ask of its screen. The answers are always the present ones. */
export interface FlowScreen {
  readonly sessionId: string;
  readonly navigation: Pick<SessionNavigation, 'navigate' | 'replace'>;
  readonly stopwatches: SessionStopwatches;
  getParams(): SessionDetailsParams;
  getSession(): Session | null;
  /** False once the screen was left: the flow then does nothing more. */
  isHere(): boolean;
  /** Gives what tells the user that the end of a session has no place, and offers to capture it. */
  endLocationFailure(sessionId: string): () => void;
}
