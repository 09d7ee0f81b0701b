// A step on the way to a new problem behaviour: the clinician ticks own behaviours of one category, or adds one, and puts them
// into the learner's care plan. An edit mode renames and deletes own behaviours.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { StyleSheet, View } from 'react-native';
import { SavingOverlay } from '../../../components/display/SavingOverlay';
import { Spinner } from '../../../components/display/Spinner';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { usePalette } from '../../../components/hooks/usePalette';
import { ReadFailure } from '../../../components/lists/ReadFailure';
import type { StudentsParams } from '../../../routes/routes';
import { BehaviorEditList } from './BehaviorEditList';
import { BehaviorPicker } from './BehaviorPicker';
import { useBehaviorChoice } from './useBehaviorChoice';
import { useBehaviorEdits } from './useBehaviorEdits';
import { useBehaviors } from './useBehaviors';

export function BehaviorsScreen() {
  const { categoryName } = useRoute<RouteProp<StudentsParams, 'Behaviors'>>().params;
  const navigation = useNavigation();
  const palette = usePalette();
  const { behaviors, isLoading, isUnknown, reload } = useBehaviors();
  const choice = useBehaviorChoice(behaviors, reload);
  const edits = useBehaviorEdits({ behaviors, reload, onEnd: choice.closeAddRow });
  const controls = edits.isEditing
    ? {
        leadingAction: { text: 'Cancel', label: 'Cancel edit mode', onPress: edits.cancel },
        trailingActions: [{ text: 'OK', label: 'Done editing', onPress: edits.save }],
      }
    : {
        onBack: navigation.goBack,
        trailingActions: [{ text: 'Edit', label: 'Edit behaviors', onPress: edits.start }],
      };
  return (
    <View style={[styles.fill, { backgroundColor: palette.background }]}>
      <ScreenHeader flat title="Add Behavior" subtitle="Custom Behavior" {...controls} />
      {isLoading ? (
        <Spinner size="large" color={palette.primary} style={styles.fill} />
      ) : isUnknown ? (
        <ReadFailure onRetry={reload} />
      ) : edits.isEditing ? (
        <BehaviorEditList
          edits={edits}
          addRow={choice.addRow}
          categoryName={categoryName}
          isEmpty={behaviors.length === 0}
        />
      ) : (
        <BehaviorPicker behaviors={behaviors} choice={choice} categoryName={categoryName} />
      )}
      <SavingOverlay visible={edits.isSaving} theme={palette} />
    </View>
  );
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
});
