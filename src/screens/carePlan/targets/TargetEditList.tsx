// The target list in edit mode: the clinician's library targets, then the learner's targets that stem from no library.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { InlineAddRow } from '../../../components/buttons/InlineAddRow';
import { Touchable } from '../../../components/buttons/Touchable';
import { maxLengthFor, useCharacterLimit } from '../../../components/hooks/useCharacterLimit';
import { usePalette } from '../../../components/hooks/usePalette';
import { ListChevron } from '../../../components/lists/ListChevron';
import { EDGE_TO_EDGE } from '../../../ground/theme/edgeToEdge';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { StudentsParams } from '../../../routes/routes';
import type { CarePlanNavigation } from '../CarePlanNavigation';
import { NameEditRow } from '../NameEditRow';
import { ADD_TARGET_ROW } from './TargetChoice';
import { type GoalTargetItem, isCustomPlanTarget, isOwnLibraryTarget } from './targetListItems';
import type { CustomTargetRow } from './useTargetAdding';
import type { TargetEdits } from './useTargetEdits';
import type { TargetList } from './useTargetList';

interface TargetEditListProps {
  readonly list: TargetList;
  readonly edits: TargetEdits;
  readonly addRow: CustomTargetRow;
}

/**
 * Shown when no row is a custom target of the care plan, so that the edits stay within the target
 * list.
 */
const NOTE =
  "The changes made here will only affect your target list. They won't change targets that are already in the care plan.";

/** Where the list also has targets that are in the care plan alone. */
const PLAN_NOTE =
  'The targets at the end of this list are in the care plan, and your changes to them are made there. The other changes only affect your target list.';

/**
 * Sorts the rows into two cards by two tests. A row that meets neither is left out of edit mode,
 * though it stands in the list outside it. Both cards work on the same edits object, and the
 * header of the screen, not this component, saves or cancels what it holds.
 */
export function TargetEditList({ list, edits, addRow }: TargetEditListProps) {
  const { params } = useRoute<RouteProp<StudentsParams, 'Targets'>>();
  const { carePlanId, goalName, subDomainName, domainName, episodeOfCareId } = params;
  // Turns a missing parameter into false, so both configuration screens are given a plain boolean.
  const canEditCarePlan = params.canEditCarePlan === true;
  const navigation = useNavigation<CarePlanNavigation>();
  const palette = usePalette();
  const limit = useCharacterLimit('target');
  // Decides two things: the rows of the second card and the note below the list. A single such row
  // is enough to bring up PLAN_NOTE, because edits then reach beyond the target list.
  const planTargets = list.rows.filter(isCustomPlanTarget);
  // The id of an own library row is that of the library target, even when the learner already has
  // a target made from it, so it can go out as planDefGoalId. The name sent along is the stored
  // one; text typed in the row but not yet saved is not passed on.
  const configureLibraryTarget = ({ id, description }: GoalTargetItem) =>
    navigation.navigate('LibraryTargetConfig', {
      planDefGoalId: id,
      carePlanId,
      targetName: description,
      goalName,
      subDomainName,
      domainName,
      canEditCarePlan,
      episodeOfCareId,
    });
  // Here the row's id is that of the learner's target itself, which is why this kind needs a
  // different screen and no library id.
  const configureTarget = ({ id }: GoalTargetItem) =>
    navigation.navigate('TargetConfiguration', { targetId: id, canEditCarePlan });
  return (
    <>
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.content}>
        <EditCard
          testID="targets-card-library"
          rows={list.rows.filter((row) => isOwnLibraryTarget(row, list.userId))}
          edits={edits}
          limit={limit}
          onConfigure={configureLibraryTarget}
        />
        <EditCard
          testID="targets-card-custom"
          rows={planTargets}
          edits={edits}
          limit={limit}
          onConfigure={configureTarget}
        />
      </ScrollView>
      <View
        dataSet={EDGE_TO_EDGE}
        style={[styles.bar, { backgroundColor: palette.surface, borderTopColor: palette.separator }]}
      >
        <InlineAddRow {...ADD_TARGET_ROW} {...addRow} maxLength={limit} />
        <Text style={[styles.note, { color: palette.textSecondary }]}>
          {planTargets.length > 0 ? PLAN_NOTE : NOTE}
        </Text>
      </View>
    </>
  );
}

interface EditCardProps {
  readonly testID: string;
  readonly rows: readonly GoalTargetItem[];
  readonly edits: TargetEdits;
  /**
   * The general limit for target names. The card works out the limit of each row from it together
   * with the row's stored name.
   */
  readonly limit: number;
  /**
   * Differs between the two cards, as library targets and the learner's own targets open different
   * screens.
   */
  readonly onConfigure: (row: GoalTargetItem) => void;
}

/**
 * The name in the field comes from the edits, so typed text shows before it is saved, while the
 * length limit and the label of the configure button go by the stored name. An empty card renders
 * nothing at all, so it leaves no extra gap in the scroll view.
 */
function EditCard({ testID, rows, edits, limit, onConfigure }: EditCardProps) {
  const palette = usePalette();
  if (rows.length === 0) return null;
  return (
    <View testID={testID} style={{ backgroundColor: palette.surface }}>
      {rows.map((row, index) => (
        <NameEditRow
          key={row.id}
          label={edits.nameOf(row)}
          entityLabel="Target"
          theme={palette}
          maxLength={maxLengthFor(limit, row.description)}
          showSeparator={index < rows.length - 1}
          onLabelChange={(name) => edits.rename(row, name)}
          onDelete={() => edits.remove(row)}
          trailing={
            <Touchable
              accessibilityRole="button"
              accessibilityLabel={`Configure ${row.description}`}
              hitSlop={8}
              onPress={() => onConfigure(row)}
            >
              <ListChevron />
            </Touchable>
          }
        />
      ))}
    </View>
  );
}

/**
 * The bar stands after the scroll view, not inside it, so the add row and the note stay in view
 * however long the cards are.
 */
const styles = StyleSheet.create({
  content: { gap: spacing.md, paddingVertical: spacing.smd },
  bar: { paddingBottom: spacing.smd, borderTopWidth: StyleSheet.hairlineWidth },
  note: { ...typography.caption1, paddingHorizontal: spacing.md, paddingTop: spacing.sm },
});
