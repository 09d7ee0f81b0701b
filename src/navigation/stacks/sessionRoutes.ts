// The screens around one session, which the learners and the sessions stack both offer.
import type { SessionsParams, StudentsParams } from '../../routes/routes';
import { AbcCaptureStack } from './AbcCaptureStack';
import { lazyScreen } from './lazyScreen';
import { dataCollectionRouteOptions, FIXED_MODAL_ROUTE, MODAL_ROUTE, type RouteTable } from './routeTable';

/**
 * These loaders and the table below are evaluated once, so each stack that spreads SESSION_ROUTES
 * gets the same screen components and shares their bundles.
 */
const loadSessionDetails = () => import('../../screens/sessions/details/SessionDetailsRoute');
const loadSessionForm = () => import('../../screens/sessions/scheduling/SessionSchedulingScreen');
const loadDataCollection = () => import('../../screens/observations/DataCollectionRoute');
const loadCancelSession = () => import('../../screens/sessions/scheduling/cancel/CancelSessionScreen');
const loadSignAndSubmit = () => import('../../screens/signing/submit/SignAndSubmitSessionScreen');
const loadSubmittedNote = () => import('../../screens/signing/wrapUp/SubmittedSessionNoteScreen');
const loadZeroBehaviors = () => import('../../screens/signing/wrapUp/ConfirmZeroBehaviorsScreen');
const loadReport = () => import('../../screens/reports/reassessment/ReassessmentReportRoute');

/**
 * The route names that occur in both parameter lists. A name found in only one of them, such as a
 * route that only learners have, is left out and belongs in that stack's own table.
 */
type SharedName = keyof SessionsParams & keyof StudentsParams;

/**
 * "satisfies" checks the table without widening it: a name added to both parameter lists fails to
 * compile until it has an entry here, and one that isn't shared is refused. "as const" keeps each
 * width a literal such as 'column'. AbcCaptureStack is the exception among the screens: it is
 * imported directly rather than through lazyScreen, so it arrives with this module and isn't
 * itself preloaded.
 */
export const SESSION_ROUTES = {
  SessionDetails: { screen: lazyScreen(loadSessionDetails, 'SessionDetailsRoute'), width: 'full' },
  SessionScheduling: { screen: lazyScreen(loadSessionForm, 'SessionSchedulingScreen'), width: 'full' },
  CancelSession: {
    screen: lazyScreen(loadCancelSession, 'CancelSessionScreen'),
    width: 'column',
    options: MODAL_ROUTE,
  },
  SignAndSubmitSession: {
    screen: lazyScreen(loadSignAndSubmit, 'SignAndSubmitSessionScreen'),
    width: 'column',
    options: FIXED_MODAL_ROUTE,
  },
  SubmittedSessionNote: {
    screen: lazyScreen(loadSubmittedNote, 'SubmittedSessionNoteScreen'),
    width: 'full',
  },
  ConfirmZeroBehaviors: {
    screen: lazyScreen(loadZeroBehaviors, 'ConfirmZeroBehaviorsScreen'),
    width: 'column',
    options: MODAL_ROUTE,
  },
  // Each of its screens stands in a column of its own.
  AbcCapture: { screen: AbcCaptureStack, width: 'full', options: MODAL_ROUTE },
  DataCollection: {
    screen: lazyScreen(loadDataCollection, 'DataCollectionRoute'),
    width: 'full',
    options: dataCollectionRouteOptions,
  },
  ReassessmentReport: { screen: lazyScreen(loadReport, 'ReassessmentReportRoute'), width: 'column' },
} as const satisfies Pick<RouteTable<StudentsParams>, SharedName>;
