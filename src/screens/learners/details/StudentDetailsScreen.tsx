// The home of one learner: care plan, sessions and profile. Choosing another learner in the pane keeps the screen and what
// is open in it.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Spinner } from '../../../components/display/Spinner';
import { useFollowStoredData } from '../../../components/hooks/useFollowStoredData';
import { usePalette } from '../../../components/hooks/usePalette';
import { useReadAgain } from '../../../components/hooks/useReadAgain';
import { useIsWideDesktop } from '../../../components/page/layoutHooks';
import type { LearnerDetailsTab } from '../../../routes/LearnerDetailsTab';
import type { StudentsParams } from '../../../routes/routes';
import { leaveLearner } from '../guidance/leaveLearner';
import { LearnerListPane } from '../LearnerListPane';
import { useStudent } from '../useStudent';
import { LearnerDetails } from './LearnerDetails';
import { LearnerHeaderBand } from './LearnerHeader';

/**
 * Reads the learner named by the route and shows the details, with the pane of learners beside
 * them in a wide window. Choosing another learner goes through leaveLearner and then changes the
 * route's params, so patientId changes under the same mounted screen and useStudent is asked for
 * the new one. The tab is held once and shared by pane and details, so it outlives that change. A
 * failed read and changed stored data both lead back to the same reload.
 */
export function StudentDetailsScreen() {
  const { patientId } = useRoute<RouteProp<StudentsParams, 'StudentDetails'>>().params;
  const navigation = useNavigation<StackNavigationProp<StudentsParams, 'StudentDetails'>>();
  const palette = usePalette();
  const isWideDesktop = useIsWideDesktop();
  const { tab, showTab } = useDetailsTab();
  const { patient, isLoading, hasFailed, reload } = useStudent(patientId);
  useReadAgain(hasFailed, reload);
  useFollowStoredData(() => void reload());
  return (
    <View style={[styles.screen, { backgroundColor: palette.background }]}>
      {isWideDesktop ? (
        <LearnerListPane
          selectedId={patientId}
          selectedTab={tab}
          onSelectTab={showTab}
          onSelect={(id, episodeOfCareId) => {
            // A press on the learner already shown ends here, so it raises no question about
            // unsaved text and leaves the params alone.
            if (id === patientId) return;
            // The change waits in a callback, so leaveLearner can hold it back while guidance is
            // unsaved. As setParams merges into the present params, the episode and the goal of
            // the former learner must be overwritten, if need be with undefined.
            leaveLearner(patientId, () =>
              navigation.setParams({
                patientId: id,
                episodeOfCareId: episodeOfCareId ?? undefined,
                scrollToGoalId: undefined,
              }),
            );
          }}
        />
      ) : null}
      {isLoading ? (
        <View style={styles.details}>
          <LearnerHeaderBand />
          <Spinner size="large" color={palette.primary} style={styles.loading} />
        </View>
      ) : (
        <View testID="student-details-screen" style={styles.details}>
          <LearnerDetails
            patient={patient}
            hasPatientFailed={hasFailed}
            reloadPatient={reload}
            {...{ tab, showTab }}
          />
        </View>
      )}
    </View>
  );
}

/** The shown tab. One that the route asks for is shown once, and then the user's choice counts again. */
function useDetailsTab() {
  const { detailsTab } = useRoute<RouteProp<StudentsParams, 'StudentDetails'>>().params;
  const navigation = useNavigation<StackNavigationProp<StudentsParams, 'StudentDetails'>>();
  const [tab, showTab] = useState<LearnerDetailsTab>(detailsTab ?? 'carePlan');
  // With 'profile' in the route, the state already starts there on a first mount; on a mounted
  // screen this effect sets it. Clearing the param runs the effect once more, and it returns at
  // once. Were the param kept, a second request for the same tab would be no change and would go
  // unnoticed.
  useEffect(() => {
    if (!detailsTab) return;
    showTab(detailsTab);
    navigation.setParams({ detailsTab: undefined });
  }, [detailsTab, navigation]);
  return { tab, showTab };
}

const styles = StyleSheet.create({
  screen: { flex: 1, flexDirection: 'row' },
  details: { flex: 1, minWidth: 0 },
  loading: { flex: 1 },
});
