import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { useEffect, useState } from 'react';
import type { LearnerDetailsTab } from '../../../routes/LearnerDetailsTab';
import type { StudentsParams } from '../../../routes/routes';

/** The shown tab. One that the route asks for is shown once, and then the user's choice counts again. */
export function useDetailsTab() {
  const { detailsTab } = useRoute<RouteProp<StudentsParams, 'StudentDetails'>>().params;
  const navigation = useNavigation<StackNavigationProp<StudentsParams, 'StudentDetails'>>();
  const [tab, showTab] = useState<LearnerDetailsTab>(detailsTab ?? 'carePlan');
  useEffect(() => {
    if (!detailsTab) return;
    showTab(detailsTab);
    navigation.setParams({ detailsTab: undefined });
  }, [detailsTab, navigation]);
  return { tab, showTab };
}
