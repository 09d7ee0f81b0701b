// One trial of a task analysis: answered step by step while the session runs, corrected after it. The card keeps no data;
// it tells every answer to its owner.
import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { EditedTrial } from './EditedTrial';
import { TrialHeader } from './TrialHeader';
import { TrialSteps } from './TrialSteps';
import type { TaskAnalysisTrialCardProps } from './trialRows';

export const TaskAnalysisTrialCard = memo(function TaskAnalysisTrialCard(props: TaskAnalysisTrialCardProps) {
  const palette = usePalette();
  return (
    <View testID="ta-trial-card" style={[styles.card, { backgroundColor: palette.surface }]}>
      {props.isEditMode ? (
        <EditedTrial {...props} />
      ) : (
        <>
          <TrialHeader {...props} />
          {props.isExpanded ? <TrialSteps {...props} /> : null}
        </>
      )}
    </View>
  );
});

const styles = StyleSheet.create({ card: { borderRadius: 14, overflow: 'hidden' } });
