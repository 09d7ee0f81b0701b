// Keeps the list of learners, and a pane of the caller's, in view beside a learner's screen while the window is wide enough.
// The screen itself stays mounted, with what was typed into it, when the window changes its width.
import { useNavigation } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { cloneElement, type ReactElement, type ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { useIsWideDesktop } from '../../components/page/layoutHooks';
import type { StudentsParams } from '../../routes/routes';
import { leaveLearner } from './guidance/leaveLearner';
import { LearnerListPane } from './LearnerListPane';

export interface LearnerSplitViewProps {
  /** Without a learner the screen stands alone. */
  readonly patientId?: string;
  /** Between the list and the screen. */
  readonly middle?: ReactElement<{ isDisabled?: boolean }>;
  /** The panes can't be used, for as long as the screen is being edited. */
  readonly interactionLocked?: boolean;
  readonly children?: ReactNode;
}

export function LearnerSplitView(props: LearnerSplitViewProps) {
  const { patientId, middle, interactionLocked = false, children } = props;
  const navigation = useNavigation<StackNavigationProp<StudentsParams>>();
  const hasPanes = useIsWideDesktop() && Boolean(patientId);
  return (
    <View style={styles.row}>
      {hasPanes && patientId ? (
        <LearnerListPane
          selectedId={patientId}
          isDisabled={interactionLocked}
          onSelect={(id, episodeOfCareId) => {
            if (id === patientId) return;
            leaveLearner(patientId, () =>
              navigation.popTo('StudentDetails', {
                patientId: id,
                episodeOfCareId: episodeOfCareId ?? undefined,
              }),
            );
          }}
          onSelectTab={(detailsTab) =>
            navigation.popTo('StudentDetails', { patientId, detailsTab }, { merge: true })
          }
        />
      ) : null}
      {hasPanes && middle ? cloneElement(middle, { isDisabled: interactionLocked }) : null}
      <View style={styles.screen}>{children}</View>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flex: 1, flexDirection: 'row' },
  screen: { flex: 1, minWidth: 0 },
});
