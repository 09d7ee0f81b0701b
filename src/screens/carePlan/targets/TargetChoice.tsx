// The target list from which targets are chosen, with the button that adds them.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { ScrollView, StyleSheet, View } from 'react-native';
import { InlineAddRow } from '../../../components/buttons/InlineAddRow';
import { PrimaryActionButton } from '../../../components/buttons/PrimaryActionButton';
import { SelectableText } from '../../../components/display/SelectableText';
import { useCharacterLimit } from '../../../components/hooks/useCharacterLimit';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { useFooterGrowth } from '../../../components/hooks/useFooterGrowth';
import { usePalette } from '../../../components/hooks/usePalette';
import { GroupedList } from '../../../components/lists/GroupedList';
import { ListNotice } from '../../../components/lists/ListNotice';
import { ReadFailure } from '../../../components/lists/ReadFailure';
import { EDGE_TO_EDGE } from '../../../ground/theme/edgeToEdge';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { StudentsParams } from '../../../routes/routes';
import type { CarePlanNavigation } from '../CarePlanNavigation';
import { LibraryLink } from '../LibraryLink';
import { TargetListRow } from './TargetListRow';
import { type CustomTargetRow, useAddChosen } from './useTargetAdding';
import type { TargetList } from './useTargetList';

/**
 * Spread into the add row here and in edit mode, so that both offer the same field. The props of
 * addRow are spread after it and win wherever both set the same key.
 */
export const ADD_TARGET_ROW = {
  label: 'Add custom target',
  placeholder: 'Target name',
  hideLeadingIcon: true,
  offersCommitCircle: true,
} as const;

interface TargetChoiceProps {
  readonly list: TargetList;
  readonly addRow: CustomTargetRow;
  /** Ids of rows, in the order in which they were chosen. */
  readonly chosen: readonly string[];
  readonly onToggleChosen: (id: string) => void;
  readonly onClearChosen: () => void;
  /**
   * One id for the whole list, so at most one row is unfolded; null means that all are folded.
   */
  readonly expandedId: string | null;
  readonly onExpand: (id: string | null) => void;
}

/**
 * The footer lies over the scroll view with absolute position. For editors the content therefore
 * ends with this height plus the measured growth as padding, or the last rows would stay hidden
 * behind the button.
 */
const FOOTER_HEIGHT = 64;

/**
 * Without edit rights there is no footer, and the padding made for it is dropped too. The button
 * is blocked while targets are being added and while the add row is active, so a name that is
 * still being entered is not left behind.
 */
export function TargetChoice(props: TargetChoiceProps) {
  const { list, addRow, chosen, onClearChosen } = props;
  const { params } = useRoute<RouteProp<StudentsParams, 'Targets'>>();
  // Only an explicit true gives edit rights; a missing parameter leaves the list without add row,
  // library link and footer.
  const isEditor = params.canEditCarePlan === true;
  const palette = usePalette();
  const { growth, onLayout } = useFooterGrowth();
  const { isAdding, add } = useAddChosen(list, chosen, onClearChosen);
  const addsToGoal = params.comingFrom === 'GoalDetails';
  // Coming from a goal's details, the button reads "Add" and needs at least one choice. On any
  // other way here an empty choice is allowed: with 0 chosen it reads "Save & Add Targets Later",
  // with 1 or more it reads "Add".
  const label = addsToGoal || chosen.length > 0 ? 'Add' : 'Save & Add Targets Later';
  return (
    <>
      <ScrollView
        dataSet={EDGE_TO_EDGE}
        testID="targets-scroll"
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={{ paddingBottom: isEditor ? FOOTER_HEIGHT + growth + spacing.md : spacing.md }}
      >
        <View style={styles.goal}>
          {params.subDomainName ? (
            <SelectableText numberOfLines={1} style={[typography.caption1, { color: palette.textSecondary }]}>
              {params.subDomainName}
            </SelectableText>
          ) : null}
          {params.goalName ? (
            <SelectableText numberOfLines={3} style={[styles.goalName, { color: palette.text }]}>
              {params.goalName}
            </SelectableText>
          ) : null}
        </View>
        <Targets {...props} isEditor={isEditor} />
      </ScrollView>
      {isEditor ? (
        <View style={styles.footer}>
          <PrimaryActionButton
            label={isAdding ? 'Adding…' : label}
            disabled={isAdding || addRow.isActive || (addsToGoal && chosen.length === 0)}
            onPress={add}
            onLayout={onLayout}
          />
        </View>
      ) : null}
    </>
  );
}

/**
 * The content below the goal's name. Library link and add row both need a goal definition, so an
 * editor who comes without one gets just the rows.
 */
function Targets(props: TargetChoiceProps & { readonly isEditor: boolean }) {
  const { list, addRow, chosen, expandedId, isEditor } = props;
  const { params } = useRoute<RouteProp<StudentsParams, 'Targets'>>();
  const { goalId, goalDefinitionId, carePlanId, goalName, comingFrom, episodeOfCareId } = params;
  const navigation = useNavigation<CarePlanNavigation>();
  const limit = useCharacterLimit('target');
  // The screen makes a new toggle function at each render. Handed on directly, it would defeat the
  // memo of TargetListRow and render every row again for each tick.
  const toggle = useEventCallback(props.onToggleChosen);
  const expand = useEventCallback(props.onExpand);

  // Comes before the test for an empty list, because a list that could not be read must not pass
  // for a goal without targets.
  if (list.isUnknown) return <ReadFailure text="Failed to load targets." onRetry={list.readAgain} />;
  // An editor goes on with an empty list, since the add row below is the way to a first target.
  if (list.rows.length === 0 && !isEditor) {
    return <ListNotice icon="cube-outline" text="No targets found." />;
  }
  // Takes the definition's id as a parameter because it is optional in the route's params, and the
  // check that it is there is made in the JSX below.
  const openLibrary = (definitionId: string) =>
    navigation.navigate('TargetDefinitionLibrary', {
      goalId,
      goalDefinitionId: definitionId,
      carePlanId,
      goalName,
      comingFrom,
      episodeOfCareId,
    });
  return (
    <>
      {isEditor && goalDefinitionId && list.hasLibrary ? (
        <LibraryLink
          label="Browse Target Library"
          text="Browse Target Library >"
          onPress={() => openLibrary(goalDefinitionId)}
        />
      ) : null}
      <GroupedList separatorInset={spacing.md}>
        {isEditor && goalDefinitionId ? (
          <InlineAddRow key="add" {...ADD_TARGET_ROW} {...addRow} maxLength={limit} hideDivider />
        ) : null}
        {list.rows.map((row) => (
          <TargetListRow
            key={row.id}
            row={row}
            isChosen={chosen.includes(row.id)}
            isExpanded={row.id === expandedId}
            onToggle={toggle}
            onExpand={expand}
          />
        ))}
      </GroupedList>
    </>
  );
}

const styles = StyleSheet.create({
  goal: { gap: 2, paddingHorizontal: spacing.md, paddingTop: spacing.smd },
  goalName: { ...typography.title3, fontWeight: '700' },
  footer: { position: 'absolute', left: spacing.md, right: spacing.md, bottom: spacing.md },
});
