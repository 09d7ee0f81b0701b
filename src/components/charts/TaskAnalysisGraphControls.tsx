// Which lines of a task analysis its chart shows beside the overall one, and how to read them.
import { StyleSheet, Text, View } from 'react-native';
import { borderRadius, spacing, type ThemePalette, typography } from '../../ground/theme/themeTokens';
import { Touchable } from '../buttons/Touchable';
import { ToggleSwitch } from '../fields/ToggleSwitch';
import type { StepSeries } from './stepSeries';

/**
 * The controls keep no state of their own. The caller holds the switches and the set of hidden
 * steps, and a press only calls one of the functions here; the display changes when new props
 * arrive.
 */
export interface TaskAnalysisGraphControlsProps {
  /**
   * Decides which pair of props counts: `showNewest` with its setter for a chained task,
   * `showEach` with its setter for any other. The other pair is then without effect.
   */
  readonly isChained: boolean;
  readonly showNewest: boolean;
  readonly setShowNewest: (isShown: boolean) => void;
  readonly showEach: boolean;
  readonly setShowEach: (isShown: boolean) => void;
  readonly stepSeries: readonly StepSeries[];
  /**
   * Holds keys of `stepSeries`. It lists what is hidden, not what is shown, so an empty set shows
   * all steps.
   */
  readonly hiddenSteps: ReadonlySet<string>;
  readonly toggleStep: (key: string) => void;
  /**
   * Handed to `showOnly` as it is. When empty, the button for the most missed steps is left out.
   */
  readonly mostMissedIds: readonly string[];
  /** Hides every other step. */
  readonly showOnly: (keys: readonly string[]) => void;
  readonly palette: ThemePalette;
}

/**
 * One switch serves both kinds of task analysis: `isChained` chooses its label, its value and its
 * setter together, so these three must change together. Below it stands the legend or the chips,
 * never both, and only while the switch is on. The note is drawn in either case.
 */
export function TaskAnalysisGraphControls(props: TaskAnalysisGraphControlsProps) {
  const { isChained, showNewest, showEach, stepSeries, hiddenSteps, palette } = props;
  // Both the visible text and the accessible name of the switch, by which the chart's tests find
  // it.
  const label = isChained ? 'Show newest step' : 'Show each step';
  // Asks the series and not the size of the set. With steps s0 and s1, hiding s0 leaves this true
  // and hiding both makes it false; without any series it is false too.
  const isSomeStepShown = stepSeries.some(({ key }) => !hiddenSteps.has(key));
  return (
    <View testID="ta-graph-controls" style={styles.controls}>
      <View style={styles.switchRow}>
        <Text style={[styles.switchLabel, { color: palette.text }]}>{label}</Text>
        <ToggleSwitch
          accessibilityLabel={label}
          value={isChained ? showNewest : showEach}
          onValueChange={isChained ? props.setShowNewest : props.setShowEach}
        />
      </View>
      {isChained && showNewest ? <NewestStepLegend palette={palette} /> : null}
      {!isChained && showEach ? <StepChips {...props} /> : null}
      <Text style={[styles.note, { color: palette.textSecondary }]}>
        {taGraphNote(isChained, showEach, isSomeStepShown)}
      </Text>
    </View>
  );
}

/**
 * The cases are tested in order: a chained task gets its text whatever the other two arguments
 * say, and `isSomeStepShown` matters only when each step is drawn.
 */
export function taGraphNote(isChained: boolean, showEach: boolean, isSomeStepShown: boolean): string {
  const breaks = 'Lines break at phase changes, step changes, and condition changes.';
  if (isChained) {
    return `Plotted: % correct on the steps being taught. The "Steps" row shows how many steps were taught each session. ${breaks}`;
  }
  if (!showEach) return `Plotted: % correct across all steps. ${breaks}`;
  // Carries its own leading space, so leaving the sentence out does not leave two spaces in the
  // note. It is left out once all the chips are switched off, as there is then no coloured line to
  // tell the grey one from.
  const grey = isSomeStepShown ? ' Grey is the whole chain.' : '';
  return `Each step has its own data path: correct trials ÷ scored trials for that step. Gaps are N/A.${grey} ${breaks}`;
}

/**
 * Read out as one image with one label, since the coloured sample means nothing to a screen
 * reader. The label calls the line blue, so it has to change if `taNewestStep` takes another
 * colour.
 */
function NewestStepLegend({ palette }: { readonly palette: ThemePalette }) {
  return (
    <View
      accessible
      role="img"
      accessibilityLabel="Newest step score: the blue line with dots"
      style={styles.legend}
    >
      <View style={[styles.sampleLine, { backgroundColor: palette.taNewestStep }]} />
      <Text style={[styles.note, { color: palette.textSecondary }]}>Newest step score</Text>
    </View>
  );
}

/**
 * Two rows with different effects. The buttons of the first replace the whole selection through
 * `showOnly`: "All" passes the key of every series, "Most missed" the listed ids. A chip of the
 * second row turns only its own step on or off and leaves the others as they are.
 */
function StepChips(props: TaskAnalysisGraphControlsProps) {
  const { stepSeries, hiddenSteps, toggleStep, mostMissedIds, showOnly, palette } = props;
  // Shared by the two buttons of the first row, which look the same whatever is shown; the chips
  // of the steps style themselves.
  const chipStyle = [styles.chip, { borderColor: palette.separator }];
  const chipTextStyle = [styles.chipText, { color: palette.primaryTextStrong }];
  return (
    <>
      <View style={styles.chips}>
        {mostMissedIds.length > 0 ? (
          <Touchable
            accessibilityRole="button"
            accessibilityLabel="Show the most missed steps"
            onPress={() => showOnly(mostMissedIds)}
            style={chipStyle}
          >
            <Text style={chipTextStyle}>Most missed</Text>
          </Touchable>
        ) : null}
        <Touchable
          accessibilityRole="button"
          accessibilityLabel="Show every step"
          onPress={() => showOnly(stepSeries.map(({ key }) => key))}
          style={chipStyle}
        >
          <Text style={chipTextStyle}>All</Text>
        </Touchable>
      </View>
      <View style={styles.chips}>
        {stepSeries.map((series) => (
          <StepChip
            key={series.key}
            series={series}
            isShown={!hiddenSteps.has(series.key)}
            onPress={() => toggleStep(series.key)}
            palette={palette}
          />
        ))}
      </View>
    </>
  );
}

interface StepChipProps {
  readonly series: StepSeries;
  /**
   * The reverse of membership in `hiddenSteps`, worked out by `StepChips`.
   */
  readonly isShown: boolean;
  readonly onPress: () => void;
  readonly palette: ThemePalette;
}

/**
 * A shown step has its line's colour on the border and in the filled swatch, a hidden one the
 * separator colour and an empty swatch. The selected state tells the same to those who cannot see
 * colours. The border keeps its width in both states, so a press does not move the neighbouring
 * chips.
 */
function StepChip({ series: { label, name, color }, isShown, onPress, palette }: StepChipProps) {
  // A blank name gives an empty string here, so the label is just "Step 2"; with the name "Soap"
  // it becomes "Step 2 (Soap)".
  const description = name.trim() && ` (${name.trim()})`;
  return (
    <Touchable
      testID={`ta-step-chip-${label}`}
      accessibilityRole="button"
      accessibilityLabel={`Step ${label}${description}`}
      accessibilityState={{ selected: isShown }}
      onPress={onPress}
      style={[styles.chip, styles.stepChip, { borderColor: isShown ? color : palette.separator }]}
    >
      <View
        testID={`ta-step-swatch-${label}`}
        style={[
          styles.swatch,
          { borderColor: isShown ? color : palette.separator },
          isShown && { backgroundColor: color },
        ]}
      />
      <Text style={[styles.chipText, { color: isShown ? palette.text : palette.textSecondary }]}>
        {label}
      </Text>
    </Touchable>
  );
}

/**
 * `stepChip` overrides parts of `chip` and has to come after it in a style list. The minimum of 44
 * keeps the chips and the switch row large enough for a finger, however short their text is.
 */
const styles = StyleSheet.create({
  controls: { marginTop: 4, gap: 4 },
  switchRow: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    minHeight: 44,
    gap: spacing.sm,
  },
  switchLabel: { ...typography.footnote, flexShrink: 1 },
  legend: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  sampleLine: { width: 16, height: 2, borderRadius: 1 },
  note: typography.caption2,
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: 4 },
  chip: {
    minWidth: 44,
    minHeight: 44,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 4,
    paddingHorizontal: spacing.sm,
    borderWidth: 1,
    borderRadius: borderRadius.md,
  },
  // The thicker border takes its width from the padding.
  stepChip: { borderWidth: 2, paddingHorizontal: spacing.sm - 1 },
  swatch: { width: 8, height: 8, borderRadius: 4, borderWidth: 1 },
  chipText: { ...typography.caption1, fontWeight: '600' },
});
