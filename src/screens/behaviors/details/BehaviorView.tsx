// A behaviour as it reads: what it is, its objectives, and what to do about it.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { FloatingAddButton } from '../../../components/buttons/FloatingAddButton';
import { SelectableText } from '../../../components/display/SelectableText';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { usePalette } from '../../../components/hooks/usePalette';
import { GroupedList } from '../../../components/lists/GroupedList';
import { SectionHeader } from '../../../components/lists/SectionHeader';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { StudentsParams } from '../../../routes/routes';
import type { BehaviorPlan } from '../../../services/behaviors/behaviorPlans';
import type { CarePlanNavigation } from '../../carePlan/CarePlanNavigation';
import { ObjectiveRow } from './ObjectiveRow';
import type { LoadedBehavior } from './useBehaviorDetails';

/**
 * Props of the reading view. The plan comes on its own although LoadedBehavior has one too,
 * because there it may be null; whoever renders this view has to rule that out first.
 */
interface BehaviorViewProps {
  readonly plan: BehaviorPlan;
  readonly behavior: LoadedBehavior;
  /**
   * Not shown here; it only travels on to ObjectiveDetails as a route parameter.
   */
  readonly patientName: string;
}

/** Room for the floating button. */
const SPACE_BELOW = 80;

/**
 * Lays out the plan's texts in one scroll view and leaves the objectives to the component below.
 * Category and instructions are left out when empty, while topography and the two interventions
 * keep their place and show a placeholder. The button is a sibling of the scroll view, not a
 * child, so it stays put while the content moves under it.
 */
export function BehaviorView({ plan, behavior, patientName }: BehaviorViewProps) {
  // A route without canEditCarePlan counts as read-only, so the button for adding objectives
  // appears only when the opener passed true.
  const { behaviorId, canEditCarePlan = false } =
    useRoute<RouteProp<StudentsParams, 'BehaviorDetails'>>().params;
  const navigation = useNavigation<CarePlanNavigation>();
  const palette = usePalette();
  return (
    <>
      <ScrollView contentContainerStyle={styles.content}>
        <View style={styles.heading}>
          {plan.category ? (
            <SelectableText style={[typography.subhead, { color: palette.textSecondary }]}>
              {plan.category}
            </SelectableText>
          ) : null}
          <SelectableText style={[styles.name, { color: palette.text }]}>{plan.name}</SelectableText>
        </View>
        <GroupedList separatorInset={spacing.md}>
          {behavior.instructions ? <Field label="Instructions" text={behavior.instructions} /> : null}
          <Field label="Topography" text={plan.topography} />
        </GroupedList>
        <SectionHeader title="Objectives" />
        <Objectives behavior={behavior} patientName={patientName} />
        <SectionHeader title="Behavior Intervention Plan" />
        <GroupedList separatorInset={spacing.md}>
          <Field label="Antecedent Intervention" text={plan.antecedentIntervention} />
          <Field label="Consequential Intervention" text={plan.consequentialIntervention} />
        </GroupedList>
      </ScrollView>
      {canEditCarePlan ? (
        <FloatingAddButton
          accessibilityLabel="Add objectives"
          bottom={spacing.lg}
          right={spacing.md}
          onPress={() => navigation.navigate('BehaviorObjectives', { behaviorId })}
        />
      ) : null}
    </>
  );
}

/**
 * Reads the route itself instead of taking more props, with the same read-only default as the view
 * above. It shows either a bordered note, when there are no objectives, or one row for each
 * objective in the order in which they were loaded.
 */
function Objectives({ behavior, patientName }: Omit<BehaviorViewProps, 'plan'>) {
  const { patientId, canEditCarePlan = false } =
    useRoute<RouteProp<StudentsParams, 'BehaviorDetails'>>().params;
  const navigation = useNavigation<CarePlanNavigation>();
  const palette = usePalette();
  // One handler serves all rows, as each row hands back its own id. ObjectiveRow is memoized, so a
  // closure made for each row would be a new prop at every render and undo that. The edit right
  // goes along, so the next screen gets the same answer as this one.
  const open = useEventCallback((objectiveId: string) =>
    navigation.navigate('ObjectiveDetails', { objectiveId, patientName, canEditCarePlan, patientId }),
  );
  const { objectives, unread } = behavior;
  if (objectives.length === 0) {
    const style = [styles.emptyText, { color: palette.textSecondary }];
    return (
      <View style={[styles.empty, { backgroundColor: palette.surface, borderColor: palette.border }]}>
        <Text style={style}>No objectives.</Text>
        <Text style={style}>Click "+" to add an objective for the problem behavior.</Text>
      </View>
    );
  }
  // The unread mark needs both the right to edit and the objective's id in the unread set; a
  // read-only user sees no mark even when the set has the id.
  return (
    <GroupedList separatorInset={spacing.md}>
      {objectives.map((objective) => (
        <ObjectiveRow
          key={objective.id}
          objective={objective}
          hasUnreadComment={canEditCarePlan && unread.has(objective.id)}
          onPress={open}
        />
      ))}
    </GroupedList>
  );
}

/**
 * A label above its text. An empty text is replaced by the word "Undefined" in a paler colour, so
 * a field that was never filled in can be told from one that was.
 */
function Field({ label, text }: { readonly label: string; readonly text: string }) {
  const palette = usePalette();
  return (
    <View style={styles.field}>
      <Text style={[styles.label, { color: palette.textSecondary }]}>{label}</Text>
      <SelectableText
        style={[typography.body, { color: text ? palette.text : palette.textTertiaryStronger }]}
      >
        {text || 'Undefined'}
      </SelectableText>
    </View>
  );
}

/**
 * The content's bottom padding applies with or without the button, so the last group can be
 * scrolled clear of it.
 */
const styles = StyleSheet.create({
  content: { paddingBottom: SPACE_BELOW },
  heading: { gap: 2, paddingHorizontal: spacing.md, paddingTop: spacing.md, paddingBottom: spacing.sm },
  name: { ...typography.title2, fontWeight: '700' },
  field: { gap: 2, paddingHorizontal: spacing.md, paddingVertical: spacing.smd },
  label: { ...typography.caption1, fontWeight: '600' },
  empty: {
    alignItems: 'center',
    gap: spacing.xs,
    marginHorizontal: spacing.md,
    marginVertical: spacing.sm,
    padding: spacing.lg,
    borderWidth: 1,
    borderRadius: 14,
  },
  emptyText: { ...typography.body, textAlign: 'center' },
});
