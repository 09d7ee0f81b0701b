/*
 * Extends the shared session routes with a list, a paper data screen and variants of two shared
 * entries, and draws them as one stack.
 */
import type { SessionsParams } from '../../routes/routes';
import { lazyScreen } from './lazyScreen';
import { defineStack, RouteStack } from './RouteStack';
import { MODAL_ROUTE } from './routeTable';
import { SESSION_ROUTES } from './sessionRoutes';

/**
 * Order matters: entries after the spread replace shared ones of the same name. SessionDetails
 * gains an id and keeps the rest; ReassessmentReport has its options and initial params replaced
 * as a whole.
 */
const stack = defineStack<SessionsParams>({
  SessionsList: {
    screen: lazyScreen(() => import('../../screens/sessions/SessionsListScreen'), 'SessionsListScreen'),
    width: 'full',
  },
  ...SESSION_ROUTES,
  SessionDetails: { ...SESSION_ROUTES.SessionDetails, idParam: 'encounterAssignmentId' },
  PaperData: {
    screen: lazyScreen(() => import('../../screens/signing/wrapUp/PaperDataScreen'), 'PaperDataScreen'),
    width: 'column',
    options: MODAL_ROUTE,
  },
  ReassessmentReport: {
    ...SESSION_ROUTES.ReassessmentReport,
    options: MODAL_ROUTE,
    initialParams: { presentedAsSheet: true },
  },
});

/** The sessions tab. Each session opened keeps a details screen of its own. */
export function SessionsStack() {
  return <RouteStack stack={stack} />;
}
