// How often each option of an ABC section was chosen, as columns. Antecedents and consequences stand on an axis and count
// against all observations; context is smaller and counts against those that have it.
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { useFontScale } from '../../../../components/page/layoutHooks';
import { borderRadius, spacing, type ThemePalette, typography } from '../../../../ground/theme/themeTokens';
import {
  abcAxisScale,
  abcKindColors,
  abcKindDescription,
} from '../../../../services/observations/abcDisplay';
import type { AbcChartSection, AbcSlice } from '../../../../shared/observations/abcChartData';

export interface AbcCountBarsProps {
  readonly section: AbcChartSection;
  /** Of the whole report. */
  readonly observationCount: number;
  readonly behaviorName: string;
  readonly rangeLabel: string;
  readonly theme: ThemePalette;
}

/**
 * Maps counts to points: a value equal to top takes the full plotHeight. With top 10 and
 * plotHeight 120, heightAt gives 18 for 10, 78 for 5 and 138 for 0, measured from the upper edge
 * including the room for the count. The ticks must leave out 0, because Axis adds that label
 * itself and Plot draws the baseline for it.
 */
interface Scale {
  readonly top: number;
  readonly ticks: readonly number[];
  readonly plotHeight: number;
}

const AXIS_PLOT_HEIGHT = 120;
const CONTEXT_PLOT_HEIGHT = 80;
const COLUMN_WIDTH = 88;
/**
 * Keeps an option that was never chosen visible as a thin line instead of no bar.
 */
const MIN_BAR_HEIGHT = 2;
/** Room above the plot for the count on the highest bar. */
const COUNT_HEIGHT = 18;
/**
 * Serves as the line height of a label and, halved, to center it on its tick. The axis is also
 * this much taller than the plot, so the label of 0, which reaches 7 below the baseline, still
 * lies within it.
 */
const AXIS_LABEL_HEIGHT = 14;

/**
 * The axis stands outside the horizontal ScrollView, so it stays in place while the columns move.
 * Both get the same scale object; computing it separately could let the labels drift from the
 * gridlines. Context has neither axis nor footer and states its own base in the head instead, such
 * as '4 of 10 recorded'.
 */
export function AbcCountBars(props: AbcCountBarsProps) {
  const { section, observationCount, theme } = props;
  const isContext = section.kind === 'context';
  const recorded = isContext ? `${section.recordedCount} of ${observationCount} recorded` : null;
  const description = abcKindDescription(section.kind);
  const scale = scaleOf(section);
  const secondary = { color: theme.textTertiaryStronger };
  return (
    <View testID={`abc-chart-${section.id}`} style={[styles.card, { backgroundColor: theme.surface }]}>
      <View style={styles.head}>
        <Text accessibilityRole="header" aria-level={3} style={[styles.title, { color: theme.text }]}>
          {section.title}
        </Text>
        {recorded ? <Text style={[typography.caption1, secondary]}>{recorded}</Text> : null}
      </View>
      {description ? <Text style={[typography.caption1, secondary]}>{description}</Text> : null}
      <View style={styles.chart}>
        {isContext ? null : <Axis id={section.id} scale={scale} theme={theme} />}
        <ScrollView horizontal tabIndex={0} contentContainerStyle={styles.scrolled}>
          <Plot section={section} scale={scale} recorded={recorded} theme={theme} />
        </ScrollView>
      </View>
      {isContext ? null : <Footer {...props} />}
    </View>
  );
}

function scaleOf({ kind, slices }: AbcChartSection): Scale {
  // The 1 keeps the scale above zero when there are no slices or all counts are 0; otherwise the
  // context case would divide by zero in heightAt and Column.
  const largest = Math.max(1, ...slices.map(({ count }) => count));
  // Context has no rounded axis: its largest count fills the plot exactly. With counts 4 and 2 the
  // bars are 80 and 40 high.
  if (kind === 'context') return { top: largest, ticks: [], plotHeight: CONTEXT_PLOT_HEIGHT };
  const { axisMax, ticks } = abcAxisScale(largest);
  return { top: axisMax, ticks, plotHeight: AXIS_PLOT_HEIGHT };
}

/** From the top of the plot's box. */
const heightAt = (value: number, { top, plotHeight }: Scale): number =>
  COUNT_HEIGHT + plotHeight * (1 - value / top);

/**
 * Hidden from screen readers, as Plot speaks the counts. The labels are placed absolutely and so
 * give the box no width; the transparent copy of scale.top does that, on the assumption that no
 * tick is wider. Each label is moved up by half its height: with top 10, the label of 5 starts at
 * 71 and is centered on the line at 78.
 */
function Axis({ id, scale, theme }: { id: string; scale: Scale; theme: ThemePalette }) {
  return (
    <View
      aria-hidden
      testID={`abc-axis-${id}`}
      style={[styles.axis, { height: COUNT_HEIGHT + scale.plotHeight + AXIS_LABEL_HEIGHT }]}
    >
      <Text style={[styles.axisLabel, styles.widestLabel]}>{scale.top}</Text>
      {[0, ...scale.ticks].map((tick) => (
        <Text
          key={tick}
          testID="abc-axis-label"
          style={[
            styles.axisLabel,
            styles.placedLabel,
            { top: heightAt(tick, scale) - AXIS_LABEL_HEIGHT / 2, color: theme.textTertiaryStronger },
          ]}
        >
          {tick}
        </Text>
      ))}
    </View>
  );
}

interface PlotProps {
  readonly section: AbcChartSection;
  readonly scale: Scale;
  readonly recorded: string | null;
  readonly theme: ThemePalette;
}

/**
 * Is a single image to a screen reader, with one sentence for the title, the recorded part if
 * there is one, and each option, such as 'Noise: 3, 30 percent'. The order of the children matters
 * for drawing: gridlines come first and lie behind the bars, the baseline comes last and covers
 * their feet.
 */
function Plot({ section, scale, recorded, theme }: PlotProps) {
  const spoken = section.slices.map(({ label, count, percent }) => `${label}: ${count}, ${percent} percent`);
  const line = { backgroundColor: theme.separator };
  return (
    <View
      accessible
      role="img"
      accessibilityLabel={`${[section.title, ...(recorded ? [recorded] : []), ...spoken].join('. ')}.`}
      testID={`abc-plot-${section.id}`}
      style={styles.plot}
    >
      {scale.ticks.map((tick) => (
        <View
          key={tick}
          testID="abc-gridline"
          style={[styles.gridline, line, { top: heightAt(tick, scale) }]}
        />
      ))}
      {section.slices.map((slice) => (
        <Column
          key={slice.optionId}
          slice={slice}
          scale={scale}
          fill={abcKindColors(section.kind, theme).fill}
          theme={theme}
        />
      ))}
      <View testID="abc-baseline" style={[styles.baseline, line, { top: heightAt(0, scale) }]} />
    </View>
  );
}

interface ColumnProps {
  readonly slice: AbcSlice;
  readonly scale: Scale;
  readonly fill: string;
  readonly theme: ThemePalette;
}

/**
 * The bar area is as high as COUNT_HEIGHT and plotHeight together and is filled from below. Its
 * lower edge therefore meets the baseline, and a bar of full height leaves exactly the room for
 * its count.
 */
function Column({ slice, scale, fill, theme }: ColumnProps) {
  const { label, count, percent } = slice;
  // Grows with the font size so that labels keep about the same number of characters per line: a
  // scale of 1.5 gives 132.
  const width = COLUMN_WIDTH * useFontScale();
  // Rounded to whole points, with the minimum applied last: 3 of a top of 10 on a plot of 120
  // gives 36, and 0 gives 2 instead of 0.
  const height = Math.max(MIN_BAR_HEIGHT, Math.round((count / scale.top) * scale.plotHeight));
  return (
    <View testID="abc-column" style={{ width }}>
      <View style={[styles.barArea, { height: COUNT_HEIGHT + scale.plotHeight }]}>
        <Text testID="abc-count" style={[styles.count, { color: theme.text }]}>
          {count}
        </Text>
        <View testID="abc-bar" style={[styles.bar, { height, backgroundColor: fill, borderColor: fill }]} />
      </View>
      <Text numberOfLines={4} style={[styles.option, { color: theme.text }]}>
        {label}
      </Text>
      <Text style={[styles.percent, { color: theme.textTertiaryStronger }]}>{percent}%</Text>
    </View>
  );
}

/**
 * An empty behavior name or range is left out together with its separator. The number of
 * observations remains even at 0, since 'n = 0' is a text that isn't empty.
 */
function Footer({ section, observationCount, behaviorName, rangeLabel, theme }: AbcCountBarsProps) {
  const facts = [behaviorName, rangeLabel, `n = ${observationCount}`].filter(Boolean).join(' · ');
  const style = [typography.caption2, { color: theme.textTertiaryStronger }];
  return (
    <View style={styles.footer}>
      <Text style={style}>{`Observations per ${section.kind}`}</Text>
      <Text style={[style, styles.facts]}>{facts}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  card: { marginHorizontal: spacing.md, padding: spacing.md, borderRadius: borderRadius.smd },
  head: {
    flexDirection: 'row',
    alignItems: 'baseline',
    justifyContent: 'space-between',
    gap: spacing.sm,
  },
  title: { ...typography.headline, flexShrink: 1 },
  chart: { flexDirection: 'row', marginTop: spacing.xs },
  axis: { marginRight: spacing.xs },
  axisLabel: { ...typography.caption2, lineHeight: AXIS_LABEL_HEIGHT, textAlign: 'right' },
  // Gives the column its width; the labels themselves are placed.
  widestLabel: { opacity: 0 },
  placedLabel: { position: 'absolute', right: 0 },
  scrolled: { flexGrow: 1 },
  plot: { flexDirection: 'row', flexGrow: 1 },
  gridline: { position: 'absolute', left: 0, right: 0, height: StyleSheet.hairlineWidth },
  baseline: { position: 'absolute', left: 0, right: 0, height: 1 },
  barArea: { alignItems: 'center', justifyContent: 'flex-end' },
  count: { ...typography.caption1, lineHeight: COUNT_HEIGHT, fontWeight: '600' },
  // The edge is what high contrast of the system's own leaves of it.
  bar: { width: '45%', borderWidth: 1, borderTopLeftRadius: 4, borderTopRightRadius: 4 },
  option: {
    ...typography.caption1,
    marginTop: spacing.xs,
    paddingHorizontal: spacing.xs,
    textAlign: 'center',
  },
  percent: { ...typography.caption2, textAlign: 'center' },
  footer: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    justifyContent: 'space-between',
    gap: spacing.xs,
    marginTop: spacing.sm,
  },
  facts: { flexShrink: 1, textAlign: 'right' },
});
