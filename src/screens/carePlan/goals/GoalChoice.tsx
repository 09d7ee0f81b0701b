// The goals to choose from, those that were just added first. An editor can add one, or take some over from the library.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { StyleSheet, Text, View } from 'react-native';
import { InlineAddRow } from '../../../components/buttons/InlineAddRow';
import { useCharacterLimit } from '../../../components/hooks/useCharacterLimit';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { usePalette } from '../../../components/hooks/usePalette';
import { GroupedList } from '../../../components/lists/GroupedList';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { UserGoal } from '../../../queries/carePlan/goalBank';
import type { StudentsParams } from '../../../routes/routes';
import type { CarePlanNavigation } from '../CarePlanNavigation';
import { LibraryLink } from '../LibraryLink';
import { GoalRow, type GoalRowProps } from './GoalRow';
import type { GoalAdding } from './useGoalAdding';

/**
 * Also used by the edit list, so the add row looks the same in both modes. Both spread it before
 * the props from `useGoalAdding`, which therefore win where names meet.
 */
export const ADD_GOAL_ROW = {
  label: 'Add custom goal',
  placeholder: 'Goal name',
  hideLeadingIcon: true,
  offersCommitCircle: true,
} as const;

interface GoalChoiceProps {
  readonly goals: readonly UserGoal[];
  readonly hasLibrary: boolean;
  /**
   * Supplies the add row's props, the concept ids that were just added, and the one to highlight.
   */
  readonly adding: GoalAdding;
  /**
   * Gets the card's vertical offset within its parent, again whenever the layout changes, for
   * instance when the library link appears above it.
   */
  readonly onListTop: (top: number) => void;
}

interface GoalGroup {
  /** A group without a caption holds the whole list. */
  readonly caption?: 'Just added' | 'All goals';
  readonly goals: readonly UserGoal[];
}

/**
 * Shows the goals as one card, with the add row on top for editors. Goals that were just added are
 * moved to the front under a caption of their own.
 */
export function GoalChoice({ goals, hasLibrary, adding, onListTop }: GoalChoiceProps) {
  const { params } = useRoute<RouteProp<StudentsParams, 'Goals'>>();
  const { subDomainConceptId, subDomainName, domainName, carePlanId, episodeOfCareId } = params;
  const isEditor = params.canEditCarePlan === true;
  const navigation = useNavigation<CarePlanNavigation>();
  const limit = useCharacterLimit('goal');
  // A goal without a plan goal id is opened by its concept id instead, so `goalId` can hold either
  // kind.
  const openGoal = useEventCallback((goal: UserGoal) =>
    navigation.navigate('Targets', {
      goalId: goal.planGoalId ?? goal.conceptId,
      carePlanId,
      goalDefinitionId: goal.codeableConceptId,
      goalName: goal.name,
      subDomainName,
      domainName,
      canEditCarePlan: isEditor,
      episodeOfCareId,
    }),
  );
  const openLibrary = () =>
    navigation.navigate('CodeSystemDataLibrary', {
      codeSystemId: subDomainConceptId,
      subDomainName,
      domainName,
    });

  // Editors never get the empty message, since they need the add row to create a first goal. This
  // return has to stay below the hooks, which must run in the same order at each render.
  if (goals.length === 0 && !isEditor) return <NoGoals />;
  // The groups are flattened, so every goal is a direct child of the card, keyed by its concept
  // id. The caption goes to the first goal of a group, so an empty group shows no caption: when
  // every goal was just added, 'All goals' doesn't appear. The add row drops its divider as soon
  // as a goal follows it.
  return (
    <>
      {isEditor && hasLibrary ? <LibraryLink label="Browse Goal Library" onPress={openLibrary} /> : null}
      <View onLayout={(event) => onListTop(event.nativeEvent.layout.y)}>
        <GroupedList separatorInset={spacing.md}>
          {isEditor ? (
            <InlineAddRow
              key="add"
              {...ADD_GOAL_ROW}
              {...adding.row}
              maxLength={limit}
              hideDivider={goals.length > 0}
            />
          ) : null}
          {groupGoals(goals, adding.justAdded).flatMap(({ caption, goals: group }) =>
            group.map((goal, index) => (
              <CaptionedGoal
                key={goal.conceptId}
                caption={index === 0 ? caption : undefined}
                goal={goal}
                isJustAdded={caption === 'Just added'}
                isHighlighted={adding.highlighted === goal.conceptId}
                onPress={openGoal}
              />
            )),
          )}
        </GroupedList>
      </View>
    </>
  );
}

/** `justAdded` holds concept ids, newest first. */
function groupGoals(goals: readonly UserGoal[], justAdded: readonly string[]): readonly GoalGroup[] {
  // Walks the ids, not the goals, to keep the newest first. An id with no goal in the list, such
  // as one that is gone again, adds nothing, because `flatMap` flattens the empty array away.
  const added = justAdded.flatMap((id) => goals.find(({ conceptId }) => conceptId === id) ?? []);
  // Without new goals the list stays whole and uncaptioned.
  if (added.length === 0) return [{ goals }];
  // `includes` compares by identity, which works because `added` holds the very objects found in
  // `goals`. With goals a, b, c and the ids c, x, the groups become c and then a, b.
  const others = goals.filter((goal) => !added.includes(goal));
  return [
    { caption: 'Just added', goals: added },
    { caption: 'All goals', goals: others },
  ];
}

/** One child of the card, which draws no line between a caption and the goal below it. */
function CaptionedGoal({ caption, ...row }: GoalRowProps & { readonly caption?: string }) {
  return (
    <>
      {caption ? <ListGroupCaption caption={caption} /> : null}
      <GoalRow {...row} />
    </>
  );
}

/**
 * The header role and level 2 let screen readers jump between the two groups.
 */
function ListGroupCaption({ caption }: { readonly caption: string }) {
  const { textSecondary } = usePalette();
  return (
    <Text accessibilityRole="header" aria-level={2} style={[styles.caption, { color: textSecondary }]}>
      {caption}
    </Text>
  );
}

/**
 * Shown to readers of a plan without goals. The drawing is a plain `svg` element, so it needs a
 * DOM to render into. It is hidden from assistive technology, which leaves the sentence as the
 * only content read out.
 */
function NoGoals() {
  const palette = usePalette();
  return (
    <View style={styles.empty}>
      <svg
        aria-hidden
        width={120}
        height={120}
        viewBox="0 0 120 120"
        fill="none"
        stroke={palette.primary}
        strokeWidth="5"
        strokeLinecap="round"
        opacity={0.5}
      >
        <circle cx="56" cy="64" r="40" />
        <circle cx="56" cy="64" r="22" />
        <path d="M56 64l40-40M88 14v18h18" strokeLinejoin="round" />
      </svg>
      <Text style={[typography.body, { color: palette.textSecondary }]}>
        No goals found in this care plan.
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  caption: {
    ...typography.footnote,
    fontWeight: '600',
    paddingHorizontal: spacing.md,
    paddingTop: spacing.smd,
    paddingBottom: spacing.xs,
  },
  empty: { alignItems: 'center', gap: spacing.md, padding: spacing.xl },
});
