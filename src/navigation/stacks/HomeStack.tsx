import type { HomeParams } from '../routes';
import { defineStack, RouteStack } from './RouteStack';
import { FIXED_ROUTE } from './routeTable';
import { StudentsStack } from './StudentsStack';

const stack = defineStack<HomeParams>({
  HomeDashboard: { soon: 'Home' },
  HomeSectionList: { soon: 'To do' },
  HomeLearner: { screen: StudentsStack },
  SupervisorSignatureReview: { soon: 'Supervisor signature', options: FIXED_ROUTE },
  CaregiverSignatureReview: { soon: 'Caregiver signature', options: FIXED_ROUTE },
});

export function HomeStack() {
  return <RouteStack stack={stack} />;
}
