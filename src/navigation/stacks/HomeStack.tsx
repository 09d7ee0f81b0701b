import type { HomeParams } from '../routes';
import { lazyScreen } from './lazyScreen';
import { defineStack, RouteStack } from './RouteStack';
import { FIXED_ROUTE } from './routeTable';
import { StudentsStack } from './StudentsStack';

const stack = defineStack<HomeParams>({
  HomeDashboard: {
    screen: lazyScreen(() => import('../../screens/home/HomeDashboardScreen'), 'HomeDashboardScreen'),
  },
  HomeSectionList: {
    screen: lazyScreen(() => import('../../screens/home/HomeSectionListScreen'), 'HomeSectionListScreen'),
  },
  HomeLearner: { screen: StudentsStack },
  SupervisorSignatureReview: { soon: 'Supervisor signature', options: FIXED_ROUTE },
  CaregiverSignatureReview: { soon: 'Caregiver signature', options: FIXED_ROUTE },
});

export function HomeStack() {
  return <RouteStack stack={stack} />;
}
