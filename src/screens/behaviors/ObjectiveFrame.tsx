// What stands beside the screens of an objective while the window is wide: the list of learners and the learner's care plan.
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePalette } from '../../components/hooks/usePalette';
import { CarePlanTargetsPane } from '../carePlan/pane/CarePlanTargetsPane';
import { LearnerSplitView } from '../learners/LearnerSplitView';

interface ObjectiveFrameProps {
  readonly objectiveId: string;
  readonly patientId?: string;
  readonly canEditCarePlan?: boolean;
  /** The panes can't be used. */
  readonly interactionLocked?: boolean;
  readonly children?: ReactNode;
}

export function ObjectiveFrame(props: ObjectiveFrameProps) {
  const { objectiveId, patientId, canEditCarePlan, interactionLocked, children } = props;
  const palette = usePalette();
  const pane = patientId ? (
    <CarePlanTargetsPane
      patientId={patientId}
      selectedTargetId={objectiveId}
      canEditCarePlan={canEditCarePlan}
    />
  ) : undefined;
  return (
    <View style={[styles.screen, { backgroundColor: palette.background }]}>
      <LearnerSplitView patientId={patientId} middle={pane} interactionLocked={interactionLocked}>
        {children}
      </LearnerSplitView>
    </View>
  );
}

const styles = StyleSheet.create({ screen: { flex: 1 } });
