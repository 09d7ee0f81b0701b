/*
 * Builds the home stack from a dashboard, a section list, two signature reviews and the whole
 * students stack, which is nested here as a single screen.
 */
import type { HomeParams } from '../../routes/routes';
import { landingScreens } from './landingScreens';
import { lazyScreen } from './lazyScreen';
import { defineStack, RouteStack } from './RouteStack';
import { FIXED_ROUTE } from './routeTable';
import { StudentsStack } from './StudentsStack';

const loadSupervisorSignature = () => import('../../screens/signing/review/SupervisorSignatureReviewScreen');
const loadCaregiverSignature = () => import('../../screens/signing/review/CaregiverSignatureReviewScreen');

/**
 * Both signature reviews share the FIXED_ROUTE options. HomeLearner takes a navigator as its
 * screen, so routes opened inside it belong to that stack's own state and not to this one.
 */
const stack = defineStack<HomeParams>({
  HomeDashboard: { screen: landingScreens.HomeDashboard },
  HomeSectionList: {
    screen: lazyScreen(() => import('../../screens/home/HomeSectionListScreen'), 'HomeSectionListScreen'),
  },
  HomeLearner: { screen: StudentsStack },
  SupervisorSignatureReview: {
    screen: lazyScreen(loadSupervisorSignature, 'SupervisorSignatureReviewScreen'),
    options: FIXED_ROUTE,
  },
  CaregiverSignatureReview: {
    screen: lazyScreen(loadCaregiverSignature, 'CaregiverSignatureReviewScreen'),
    options: FIXED_ROUTE,
  },
});

export function HomeStack() {
  return <RouteStack stack={stack} />;
}
