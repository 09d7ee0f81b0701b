// The decisions that the review of a behaviour offers to those who may edit the care plan.
import { StyleSheet, Text, View } from 'react-native';
import { PrimaryActionButton } from '../../../../components/buttons/PrimaryActionButton';
import { SmallButton } from '../../../../components/buttons/SmallButton';
import { Touchable } from '../../../../components/buttons/Touchable';
import { usePalette } from '../../../../components/hooks/usePalette';
import { useNarrowColumnStyle } from '../../../../components/page/layoutHooks';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import type { ReviewOutcomes } from './useReviewOutcomes';

export interface ReviewActionsProps {
  /**
   * Decides the main action: true offers to add ABC to the behaviour, false leads to the sheets
   * where it is matched or added.
   */
  readonly onCarePlan: boolean;
  readonly outcomes: ReviewOutcomes;
  /** Opens the behaviours of the care plan. */
  readonly onResolve: () => void;
  /**
   * Called as it is, with nothing recorded here; the review passes its way back.
   */
  readonly onKeep: () => void;
}

/**
 * Links the caption to the main button through aria-describedby. The id is fixed, so two copies of
 * these actions on screen would share it; the review draws them in one place at a time.
 */
const CAPTION_ID = 'abc-review-actions-caption';

/**
 * Holds no state of its own: progress comes from outcomes, and the sheets belong to the parent.
 */
export function ReviewActions({ onCarePlan, outcomes, onResolve, onKeep }: ReviewActionsProps) {
  const { isBusy, addAbc, dismiss } = outcomes;
  const palette = usePalette();
  const narrowColumn = useNarrowColumnStyle();
  // Spread into the main button below. The two cases differ in weight: addAbc starts the change at
  // once, while onResolve only opens the first sheet, where the choice is still to be made.
  // onResolve goes unused for a behaviour on the care plan.
  const main = onCarePlan
    ? {
        label: 'Add ABC',
        accessibilityHint: 'Adds ABC as a measure on this behavior',
        onPress: addAbc,
      }
    : {
        label: 'Resolve into the care plan',
        accessibilityHint: 'Opens the behaviors on the care plan to match this one to',
        onPress: onResolve,
      };
  // While one outcome is running, the main button shows it as loading and the other two are
  // disabled, so that leaving or dismissing can't cut across it.
  return (
    <View testID="abc-review-actions" style={styles.actions}>
      <PrimaryActionButton {...main} loading={isBusy} aria-describedby={CAPTION_ID} />
      <Text id={CAPTION_ID} style={[styles.caption, { color: palette.textTertiaryStronger }]}>
        {onCarePlan
          ? 'ABC becomes a measure on this behavior, and its observations count under it.'
          : 'Next, select the care plan behavior this matches or add it as a new behavior. Its observations move with it.'}
      </Text>
      <SmallButton
        label="Keep collecting ABC only"
        accessibilityHint="Leaves this behavior here for now"
        disabled={isBusy}
        onPress={onKeep}
      />
      <Touchable
        accessibilityRole="button"
        accessibilityHint="Stops this behavior appearing for review"
        accessibilityState={{ disabled: isBusy }}
        disabled={isBusy}
        testID="abc-review-dismiss"
        onPress={dismiss}
        style={[styles.dismiss, narrowColumn, isBusy && styles.dimmed]}
      >
        <Text style={[typography.headline, { color: palette.errorTextStrong }]}>Dismiss</Text>
      </Touchable>
    </View>
  );
}

const styles = StyleSheet.create({
  actions: { gap: spacing.sm, paddingHorizontal: spacing.md, paddingVertical: spacing.smd },
  caption: { ...typography.caption1, textAlign: 'center' },
  dismiss: { minHeight: 44, alignItems: 'center', justifyContent: 'center' },
  dimmed: { opacity: 0.45 },
});
