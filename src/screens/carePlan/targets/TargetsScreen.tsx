// The last step on the way to new targets: the clinician's target list for a goal, from which targets are added to the
// learner's care plan. An edit mode renames and deletes what is the clinician's own.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { SavingOverlay } from '../../../components/display/SavingOverlay';
import { Spinner } from '../../../components/display/Spinner';
import { KeyboardAvoidingContainer } from '../../../components/fields/KeyboardAvoidingContainer';
import { ScreenHeader, type ScreenHeaderProps } from '../../../components/headers/ScreenHeader';
import { usePalette } from '../../../components/hooks/usePalette';
import type { StudentsParams } from '../../../routes/routes';
import { TargetChoice } from './TargetChoice';
import { TargetEditList } from './TargetEditList';
import { isCustomPlanTarget, isInCarePlan, isOwnLibraryTarget } from './targetListItems';
import { useCustomTarget } from './useTargetAdding';
import { type TargetEdits, useTargetEdits } from './useTargetEdits';
import { useTargetList } from './useTargetList';

/**
 * Holds the state that both modes share. Switching to edit mode unmounts TargetChoice, so ticks
 * and the unfolded row are kept here to outlast the switch. The list, its edits and the add row
 * come from three hooks that build on the same list object.
 */
export function TargetsScreen() {
  const isEditor = useRoute<RouteProp<StudentsParams, 'Targets'>>().params.canEditCarePlan === true;
  const navigation = useNavigation();
  const palette = usePalette();
  const list = useTargetList();
  // Ids in the order of ticking, some of which may be out of date; what gets added is the filtered
  // list below.
  const [ticked, setTicked] = useState<readonly string[]>([]);
  // A target can leave the list, or join the care plan, after it was ticked.
  const chosen = ticked.filter((id) => list.rows.some((row) => row.id === id && !isInCarePlan(row)));
  const [expandedId, setExpandedId] = useState<string | null>(null);
  const edits = useTargetEdits(list, () => setExpandedId(null));
  // Works on the state's current value, so it stays right when a callback from an earlier render
  // calls it. Ticking again puts an id last: from [a, b], two toggles of a give [b] and then [b,
  // a]. The add row gets it too, which is how a newly created target comes to be ticked.
  const toggleChosen = (id: string) =>
    setTicked((ids) => (ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id]));
  const addRow = useCustomTarget(list, toggleChosen);

  // Uses the same two tests that fill the cards of the edit list, so edit mode is offered only
  // when it has at least one row to show.
  const canEditRows =
    isEditor && list.rows.some((row) => isOwnLibraryTarget(row, list.userId) || isCustomPlanTarget(row));
  const edit = { text: 'Edit', label: 'Edit custom targets', onPress: edits.start };
  const header: ScreenHeaderProps = edits.isEditing
    ? editHeader(edits)
    : {
        title: 'Add Targets',
        subtitle: 'Target List',
        onBack: navigation.goBack,
        trailingActions: canEditRows ? [edit] : [],
      };
  return (
    <View style={[styles.fill, { backgroundColor: palette.background }]}>
      <ScreenHeader flat compact {...header} />
      {list.isLoading ? (
        <Spinner size="large" color={palette.primary} style={styles.fill} />
      ) : (
        <KeyboardAvoidingContainer testID="targets-keyboard-avoiding" style={styles.fill}>
          {edits.isEditing ? (
            <TargetEditList list={list} edits={edits} addRow={addRow} />
          ) : (
            <TargetChoice
              list={list}
              addRow={addRow}
              chosen={chosen}
              onToggleChosen={toggleChosen}
              onClearChosen={() => setTicked([])}
              expandedId={expandedId}
              onExpand={setExpandedId}
            />
          )}
        </KeyboardAvoidingContainer>
      )}
      <SavingOverlay visible={edits.isSaving} theme={palette} />
    </View>
  );
}

/**
 * Has no back action: edit mode is left through Cancel or OK, so that leaving means a decision
 * about the pending names.
 */
const editHeader = (edits: TargetEdits): ScreenHeaderProps => ({
  title: 'Target List',
  leadingAction: { text: 'Cancel', label: 'Cancel edit mode', onPress: edits.cancel },
  trailingActions: [{ text: 'OK', label: 'Save edits', onPress: edits.save }],
});

const styles = StyleSheet.create({
  fill: { flex: 1 },
});
