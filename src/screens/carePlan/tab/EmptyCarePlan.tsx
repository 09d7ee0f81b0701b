// What the care plan tab shows for a time frame without targets.
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { CarePlanTimeFrame } from '../../../queries/carePlan/carePlanTimeFrame';

/**
 * Typed as a record over `CarePlanTimeFrame`, so a new time frame doesn't compile until it has its
 * texts. The title comes first in each pair.
 */
const TEXTS: Readonly<Record<CarePlanTimeFrame, readonly [title: string, subtitle: string]>> = {
  inProgress: [
    'There are no targets in progress.',
    'Start a target to see it in this part of your care plan.',
  ],
  future: ['There are no future targets.', 'Add goals and targets to see them in your care plan.'],
  past: ['There are no past targets.', 'When your learner masters targets you will see them here.'],
};

/**
 * Future gets no picture, as the tab may draw `AddCue` over that state. The art uses plain `svg`
 * elements and therefore needs a DOM to render into.
 */
export function EmptyCarePlan({ timeFrame }: { readonly timeFrame: CarePlanTimeFrame }) {
  const palette = usePalette();
  const [title, subtitle] = TEXTS[timeFrame];
  // The disc turns off the stroke that the icons inherit from the `svg`. With Future ruled out
  // before, the choice between medal and checklist leaves the checklist to In Progress.
  return (
    <View testID="care-plan-empty-state" style={styles.state}>
      {timeFrame === 'future' ? null : (
        <View aria-hidden testID="care-plan-empty-state-art">
          <svg
            aria-hidden
            width={120}
            height={120}
            viewBox="0 0 120 120"
            fill="none"
            stroke={palette.primary}
          >
            <circle cx="60" cy="60" r="56" fill={palette.controlFill} stroke="none" />
            {timeFrame === 'past' ? <Medal /> : <Checklist />}
          </svg>
        </View>
      )}
      <Text style={[styles.title, { color: palette.text }]}>{title}</Text>
      <Text style={[styles.subtitle, { color: palette.textSecondary }]}>{subtitle}</Text>
    </View>
  );
}

/**
 * Has to stand inside the `svg` above, which supplies colour and coordinates. The sheet is centred
 * on the disc: 36 + 48 / 2 and 30 + 60 / 2 both give 60.
 */
const Checklist = () => (
  <g strokeWidth="4" strokeLinecap="round" strokeLinejoin="round">
    <rect x="36" y="30" width="48" height="60" rx="6" />
    <path d="M45 48l4 4 7-8M64 48h12M45 66l4 4 7-8M64 66h12" />
  </g>
);

/**
 * The ribbon starts at y 67, just inside the circle's lower edge at 70, so the two join without a
 * gap.
 */
const Medal = () => (
  <g strokeWidth="4" strokeLinecap="round" strokeLinejoin="round">
    <circle cx="60" cy="50" r="20" />
    <path d="M51 50l6 6 12-13M48 67l-6 25 18-9 18 9-6-25" />
  </g>
);

/** Leads the eye to the control that adds to the plan. */
export function AddCue({ isBelowToolbar }: { readonly isBelowToolbar: boolean }) {
  const { textTertiary } = usePalette();
  // Drawn pointing down to the right, with the tip at 140, 179; the style decides whether it is
  // used as drawn or flipped.
  return (
    <View
      aria-hidden
      testID="future-empty-state-add-cue"
      style={[styles.cue, isBelowToolbar ? styles.belowToolbar : styles.aboveButton]}
    >
      <svg
        aria-hidden
        width={156}
        height={192}
        viewBox="0 0 156 192"
        fill="none"
        stroke={textTertiary}
        strokeWidth="3"
      >
        <path d="M8 8C92 16 136 80 140 176" strokeDasharray="1 10" strokeLinecap="round" />
        <path d="M126 162l14 17 13-18" strokeLinecap="round" strokeLinejoin="round" />
      </svg>
    </View>
  );
}

/**
 * `cue` repeats the size of the `svg`, 156 by 192, and lets touches through to what lies beneath.
 * Flipping it around its middle moves the tip from y 179 to 13, so it points up at the toolbar.
 */
const styles = StyleSheet.create({
  state: {
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.xxl,
  },
  title: { ...typography.headline, marginTop: spacing.sm, textAlign: 'center' },
  subtitle: { ...typography.subhead, textAlign: 'center' },
  cue: { position: 'absolute', width: 156, height: 192, pointerEvents: 'none' },
  // Below the review card, which may lead on at its right end.
  belowToolbar: { top: 128, right: 28, transform: [{ scaleY: -1 }] },
  aboveButton: { bottom: 88, right: 36 },
});
