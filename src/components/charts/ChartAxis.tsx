// The fixed columns on the left of a score chart: the title of the axis and its values.
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { type ThemePalette, typography } from '../../ground/theme/themeTokens';
import {
  AXIS_TITLE_GAP,
  AXIS_TITLE_WIDTH,
  PLOT_HEIGHT,
  STEPS_ROW_HEIGHT,
  TICK_COLUMN_WIDTH,
} from './chartConstants';
import { formatChartTickLabel } from './chartYTicks';
import { plotY, type ScoreChartLayout } from './computeScoreChartLayout';

/**
 * Draws the part of a score chart that stays in place while the plot scrolls: a title turned on
 * its side and a column of values, with a name for the row of steps if there is one. Values are
 * placed by plotY with the layout's topTick, the same call that places the grid lines in the plot,
 * so both must go on using the same layout to stay level.
 */
export interface ChartAxisProps {
  readonly layout: ScoreChartLayout;
  readonly title: string;
  readonly measure: string;
  /**
   * When null, no mastery label is drawn. A tick of the same value is left out, so that 80 and 80%
   * do not stand on top of each other.
   */
  readonly masteryPercent: number | null;
  readonly hasStepsRow: boolean;
  readonly palette: ThemePalette;
}

const LABEL_HEIGHT = 12;
const TICK_COLUMN_HEIGHT = 207;

export const ChartAxis = memo(
  ({ layout, title, measure, masteryPercent, hasStepsRow, palette }: ChartAxisProps) => {
    const { yTicks, topTick, durationIsMinutes } = layout;
    // plotY gives the middle of the text: for a value at 50 the 12 high label starts at 44.
    const labelTop = (value: number) => plotY(value, topTick) - LABEL_HEIGHT / 2;
    const height = TICK_COLUMN_HEIGHT + (hasStepsRow ? STEPS_ROW_HEIGHT : 0);
    const tickStyle = [styles.tick, { color: palette.textTertiaryStrong }];
    return (
      <>
        <View style={styles.titleColumn}>
          <Text numberOfLines={1} style={[styles.title, { color: palette.chartLabel }]}>
            {title}
          </Text>
        </View>
        <View style={[styles.tickColumn, { height }]}>
          {yTicks.map((tick) =>
            tick === masteryPercent ? null : (
              <Text key={tick} style={[tickStyle, { top: labelTop(tick) }]}>
                {formatChartTickLabel(tick, measure, durationIsMinutes)}
              </Text>
            ),
          )}
          {masteryPercent === null ? null : (
            <Text
              style={[
                styles.tick,
                styles.mastery,
                { color: palette.successTextOnTint, top: labelTop(masteryPercent) },
              ]}
            >
              {masteryPercent}%
            </Text>
          )}
          {hasStepsRow ? <Text style={[tickStyle, { top: TICK_COLUMN_HEIGHT }]}>Steps</Text> : null}
        </View>
      </>
    );
  },
);

/**
 * Rotation comes after layout, so the title's width is what becomes its height on screen. It must
 * not shrink to the narrow column, or long titles would be cut.
 */
const styles = StyleSheet.create({
  titleColumn: {
    width: AXIS_TITLE_WIDTH,
    height: PLOT_HEIGHT,
    marginRight: AXIS_TITLE_GAP,
    alignItems: 'center',
    justifyContent: 'center',
  },
  title: {
    ...typography.caption2,
    width: PLOT_HEIGHT,
    maxWidth: PLOT_HEIGHT,
    flexShrink: 0,
    textAlign: 'center',
    transform: [{ rotate: '-90deg' }],
  },
  tickColumn: { width: TICK_COLUMN_WIDTH },
  tick: {
    position: 'absolute',
    right: 4,
    fontSize: 9,
    lineHeight: LABEL_HEIGHT,
    textAlign: 'right',
  },
  mastery: { fontWeight: '600' },
});
