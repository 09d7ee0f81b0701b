// Where a behaviour that was recorded off the care plan can go: into one of the plan's behaviours, or under a category as
// a behaviour of its own.
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../../components/buttons/Touchable';
import { usePalette } from '../../../../components/hooks/usePalette';
import { Icon } from '../../../../components/icons/Icon';
import { GroupedList, ThemedListRow } from '../../../../components/lists/GroupedList';
import { borderRadius, spacing, typography } from '../../../../ground/theme/themeTokens';
import { ReviewSheet } from './ReviewSheet';
import type { BehaviorReview, CarePlanBehavior, ReviewCategory } from './useBehaviorReview';
import type { ReviewOutcomes } from './useReviewOutcomes';

/**
 * The path runs from null to 'match' and on to 'category'. Back from 'category' returns to
 * 'match', and back from 'match' closes; a final choice in either sheet goes straight to null.
 */
export type OpenSheet = 'match' | 'category' | null;

export interface ReviewSheetsProps {
  readonly behaviorName: string;
  readonly review: BehaviorReview;
  readonly outcomes: ReviewOutcomes;
  readonly open: OpenSheet;
  /**
   * Asks the parent, which holds the open sheet, to change it. Nothing moves here until the new
   * value comes back as open.
   */
  readonly onOpen: (sheet: OpenSheet) => void;
}

/**
 * Label and hint are each both shown and spoken, so one constant for each keeps the two the same.
 */
const ADD_LABEL = 'Add as a new behavior';
const ADD_HINT = 'Choose a category. The behavior is added to the care plan with its observations.';

/**
 * Both sheets are rendered all the time and visible picks between them. As open holds one value,
 * moving from the behaviours to the categories hides the first sheet in the same update that shows
 * the second.
 */
export function ReviewSheets({ behaviorName, review, outcomes, open, onOpen }: ReviewSheetsProps) {
  return (
    <>
      <ReviewSheet
        visible={open === 'match'}
        title={behaviorName}
        onBack={() => onOpen(null)}
        testID="abc-review-match-sheet"
      >
        <MatchChoices
          behaviors={review.behaviors}
          outcomes={outcomes}
          onMatch={(behaviorId) => {
            // The sheet is told to close before the match starts, and the result isn't awaited
            // here. Progress is seen on the review underneath, whose buttons follow the same
            // outcomes.isBusy.
            onOpen(null);
            outcomes.match(behaviorId);
          }}
          onAddNew={() => onOpen('category')}
        />
      </ReviewSheet>
      <ReviewSheet
        visible={open === 'category'}
        title="Add Behavior"
        subtitle="Choose a category"
        onBack={() => onOpen('match')}
        testID="abc-review-category-sheet"
      >
        <GroupedList separatorInset={spacing.md}>
          {review.categories.map((category) => (
            <CategoryRow
              key={category.codeableConceptId}
              category={category}
              isDisabled={outcomes.isBusy}
              onPress={() => {
                // Goes to null and not back to 'match', so both steps are closed once a category
                // is chosen. The category is passed on by its concept id, the same value that keys
                // the rows.
                onOpen(null);
                outcomes.addUnder(category.codeableConceptId);
              }}
            />
          ))}
        </GroupedList>
      </ReviewSheet>
    </>
  );
}

interface MatchChoicesProps {
  readonly behaviors: readonly CarePlanBehavior[];
  readonly outcomes: ReviewOutcomes;
  readonly onMatch: (behaviorId: string) => void;
  readonly onAddNew: () => void;
}

/**
 * Pressing a row is the decision itself, as no button confirms it afterwards. An empty care plan
 * replaces the list with a message but keeps the button below it, so adding the behaviour as a new
 * one remains a way forward.
 */
function MatchChoices({ behaviors, outcomes, onMatch, onAddNew }: MatchChoicesProps) {
  const palette = usePalette();
  // The marked row comes from outcomes and not from state in this sheet, so closing and opening
  // the sheet doesn't clear it. While isBusy is true, the rows and the button for a new behaviour
  // are all disabled.
  const { isBusy, matchedId } = outcomes;
  return (
    <>
      <Text style={[styles.text, { color: palette.text }]}>
        Select the care plan behavior this matches. Its ABC observations will move to that behavior.
      </Text>
      <Text
        accessibilityRole="header"
        aria-level={2}
        style={[styles.heading, { color: palette.textSecondary }]}
      >
        CARE PLAN BEHAVIORS
      </Text>
      {behaviors.length === 0 ? (
        <Text testID="abc-review-match-empty" style={[styles.text, { color: palette.textSecondary }]}>
          No behaviors are on the care plan yet.
        </Text>
      ) : (
        <View role="radiogroup" accessibilityLabel="Care plan behaviors">
          <GroupedList separatorInset={spacing.md}>
            {behaviors.map((behavior) => (
              <MatchRow
                key={behavior.behaviorId}
                behavior={behavior}
                isChosen={behavior.behaviorId === matchedId}
                isDisabled={isBusy}
                onPress={() => onMatch(behavior.behaviorId)}
              />
            ))}
          </GroupedList>
        </View>
      )}
      <Touchable
        accessibilityRole="button"
        accessibilityLabel={ADD_LABEL}
        accessibilityHint={ADD_HINT}
        accessibilityState={{ disabled: isBusy }}
        disabled={isBusy}
        testID="abc-review-match-new"
        onPress={onAddNew}
        style={[styles.addNew, { borderColor: palette.border }]}
      >
        <Text style={[typography.headline, { color: palette.primaryTextStrong }]}>{ADD_LABEL}</Text>
        <Text style={[typography.caption1, { color: palette.textTertiaryStronger }]}>{ADD_HINT}</Text>
      </Touchable>
    </>
  );
}

interface MatchRowProps {
  readonly behavior: CarePlanBehavior;
  /**
   * True for the behaviour whose id equals outcomes.matchedId; with no match, every row stays
   * unmarked.
   */
  readonly isChosen: boolean;
  readonly isDisabled: boolean;
  readonly onPress: () => void;
}

/**
 * Drawn and announced as a radio button: the icon shows the choice to the eye, and the checked
 * state tells it to a screen reader.
 */
function MatchRow({ behavior, isChosen, isDisabled, onPress }: MatchRowProps) {
  const { behaviorId, name, categoryName, hasAbcObjective } = behavior;
  const palette = usePalette();
  // Says what a match will do to this behaviour. With an ABC objective, the category is left out
  // and only the effect is told. Without one, a category "Safety" gives "Safety · An ABC objective
  // is created for the observations.", and a missing category leaves just the sentence, without a
  // separator.
  const sublabel = hasAbcObjective
    ? 'Has an ABC objective. The observations are added to it.'
    : [categoryName, 'An ABC objective is created for the observations.'].filter(Boolean).join(' · ');
  // The trailing icon takes the place of the chevron, as a press acts on the behaviour and opens
  // no further page. The spoken label includes the sublabel, so the effect of the match is heard
  // before it is chosen.
  return (
    <ThemedListRow
      label={name}
      sublabel={sublabel}
      sublabelNumberOfLines={2}
      trailing={
        <Icon
          name={isChosen ? 'radio-button-on' : 'radio-button-off'}
          size={22}
          color={isChosen ? palette.primary : palette.textTertiary}
        />
      }
      hideChevron
      disabled={isDisabled}
      accessibilityRole="radio"
      accessibilityState={{ checked: isChosen }}
      accessibilityLabel={`${name}, ${sublabel}`}
      accessibilityHint="Moves every observation onto this behavior"
      testID={`abc-review-match-${behaviorId}`}
      onPress={onPress}
    />
  );
}

interface CategoryRowProps {
  readonly category: ReviewCategory;
  readonly isDisabled: boolean;
  readonly onPress: () => void;
}

/**
 * Unlike a match row, it shows no chosen state: a press closes the sheet and adds the behaviour.
 */
function CategoryRow({ category, isDisabled, onPress }: CategoryRowProps) {
  const { codeableConceptId, name, behaviorCount } = category;
  // Only 1 takes the singular, so a category without behaviours reads "0 behaviors".
  const value = behaviorCount === 1 ? '1 behavior' : `${behaviorCount} behaviors`;
  return (
    <ThemedListRow
      label={name}
      value={value}
      disabled={isDisabled}
      accessibilityLabel={`${name}, ${value}`}
      accessibilityHint="Adds this behavior to the care plan under this category"
      testID={`abc-review-category-${codeableConceptId}`}
      onPress={onPress}
    />
  );
}

const styles = StyleSheet.create({
  text: { ...typography.subhead, paddingHorizontal: spacing.md, paddingBottom: spacing.smd },
  heading: { ...typography.caption1, fontWeight: '600', letterSpacing: 0.5, paddingHorizontal: spacing.md },
  addNew: {
    gap: 2,
    margin: spacing.md,
    padding: spacing.md,
    borderWidth: 1,
    borderStyle: 'dashed',
    borderRadius: borderRadius.smd,
  },
});
