// The changes of a target on its score chart: a dashed line at each, behind the data, and what changed, under the points of
// the data, in a task analysis also under their lines.
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { type ThemePalette, withAlpha } from '../../ground/theme/themeTokens';
import { type ChangeMarker, isPhaseMarker, PHASE_LABEL_GAP } from './changeMarkers';
import { AUTO_CHANGE_SUFFIX, PLOT_HEIGHT, PLOT_INSET } from './chartConstants';
import { DashedLine, type DashedLineProps } from './DashedLine';
import { layoutMarkerPills } from './layoutMarkerPills';

/**
 * Draws the changes of a target in two separate layers, lines and labels, so that the plot can put
 * the data between or above them. Both layers take the same markers and place them by cx. Labels
 * take one of two forms: in a task analysis they are pills arranged together by layoutMarkerPills,
 * elsewhere each marker is drawn alone, as text beside its line or reading upwards along it.
 */
interface ChartMarkersProps {
  readonly markers: readonly ChangeMarker[];
  readonly isTaskAnalysis: boolean;
  readonly palette: ThemePalette;
}

interface ChartMarkerLabelsProps extends ChartMarkersProps {
  /**
   * Needed by labels only: pills are laid out within it, and a label before its line is measured
   * from the right edge.
   */
  readonly canvasWidth: number;
}

/**
 * Length of an upright label once it is turned; longer text is cut to one line.
 */
const UPRIGHT_LABEL_WIDTH = 164;
const GROUND_ALPHA = 0.75;
/** From a line to the middle of the label that reads upwards along it. */
const UPRIGHT_LABEL_GAP = 9;

/**
 * The index is part of the key because several markers may have the same type.
 */
export const ChartMarkerLines = memo(({ markers, isTaskAnalysis, palette }: ChartMarkersProps) =>
  markers.map((marker, index) => (
    <View key={`${marker.type} ${index}`} style={[styles.line, { left: marker.cx }]}>
      <DashedLine
        direction="vertical"
        length={PLOT_HEIGHT}
        {...markerLineStyle(marker.type, isTaskAnalysis, palette)}
      />
    </View>
  )),
);

/**
 * A marker with an empty label keeps its line and gets no text, in both forms.
 */
export const ChartMarkerLabels = memo(
  ({ markers, canvasWidth, isTaskAnalysis, palette }: ChartMarkerLabelsProps) =>
    isTaskAnalysis ? (
      <MarkerPills markers={markers} canvasWidth={canvasWidth} palette={palette} />
    ) : (
      markers.map((marker, index) =>
        marker.label === '' ? null : (
          <MarkerLabel
            key={`${marker.type} ${index}`}
            marker={marker}
            canvasWidth={canvasWidth}
            palette={palette}
          />
        ),
      )
    ),
);

/**
 * The legend under the chart calls this too, so a change here reaches the plot and its explanation
 * together.
 */
export function markerLineStyle(
  type: ChangeMarker['type'],
  isTaskAnalysis: boolean,
  palette: ThemePalette,
): Pick<DashedLineProps, 'color' | 'thickness' | 'dashLength' | 'gapLength' | 'opacity'> {
  if (type === 'stepChange') {
    return { color: palette.statusScheduled, thickness: 1.5, dashLength: 1.5, gapLength: 2.5, opacity: 0.9 };
  }
  // Only a task analysis gives condition changes a colour of their own; elsewhere they look like
  // phase changes.
  const isCondition = type === 'conditionChange' && isTaskAnalysis;
  return {
    color: isCondition ? palette.statusIncomplete : palette.statusInProgress,
    thickness: 1,
    dashLength: 4,
    gapLength: 3,
    opacity: 0.85,
  };
}

function MarkerPills({ markers, canvasWidth, palette }: Omit<ChartMarkerLabelsProps, 'isTaskAnalysis'>) {
  // Markers without a label go through the layout as well and are dropped afterwards, so the index
  // in the key counts all results of the layout.
  return layoutMarkerPills(markers, canvasWidth).map(({ marker, text, left, width, y }, index) => {
    if (marker.label === '') return null;
    const { backgroundColor, color } = pillColors(marker.type, palette);
    return (
      <View
        key={`${marker.type} ${index}`}
        testID="ta-marker-pill"
        style={[styles.pill, { left, width, top: y, backgroundColor }]}
      >
        <Text numberOfLines={1} style={[styles.pillText, { color }]}>
          {text}
        </Text>
      </View>
    );
  });
}

function pillColors(type: ChangeMarker['type'], palette: ThemePalette) {
  switch (type) {
    case 'stepChange':
      return { backgroundColor: palette.accentBackgroundSoft, color: palette.accentTextStrong };
    case 'conditionChange':
      return { backgroundColor: palette.warningBackgroundSoft, color: palette.taConditionPillText };
    default:
      return { backgroundColor: palette.infoTint, color: palette.infoTintText };
  }
}

interface MarkerLabelProps extends Pick<ChartMarkerLabelsProps, 'canvasWidth' | 'palette'> {
  readonly marker: ChangeMarker;
}

function MarkerLabel({ marker, canvasWidth, palette }: MarkerLabelProps) {
  const { cx, label, labelY = PLOT_INSET, labelOffsetX = 0, isAuto } = marker;
  // A label in the scheduled colour is drawn in the chart's normal label colour instead; its line
  // is not affected.
  const color = marker.color === palette.statusScheduled ? palette.chartLabel : marker.color;
  if (!isPhaseMarker(marker)) {
    // The box turns around its middle, so left is set from there: with cx 200 and no offset it is
    // 200 + 9 - 82 = 127, which puts the middle at 209, 9 to the right of the line.
    const left = cx + UPRIGHT_LABEL_GAP - UPRIGHT_LABEL_WIDTH / 2 + labelOffsetX;
    return (
      <Text numberOfLines={1} style={[styles.label, styles.uprightLabel, { left, color }]}>
        {label}
      </Text>
    );
  }
  // A label before its line is fixed by its right edge, so it grows to the left and its width need
  // not be known.
  return (
    <Text
      numberOfLines={1}
      // On its own ground, so that lines which run through the text are pale.
      style={[
        styles.label,
        marker.isLabelBefore
          ? { right: canvasWidth - cx + PHASE_LABEL_GAP }
          : { left: cx + PHASE_LABEL_GAP + labelOffsetX },
        {
          top: labelY,
          color,
          backgroundColor: withAlpha(palette.surface, GROUND_ALPHA),
        },
      ]}
    >
      {label}
      {isAuto ? <Text style={styles.auto}>{AUTO_CHANGE_SUFFIX}</Text> : null}
    </Text>
  );
}

/**
 * The upright label is 10 high from 85, so its middle is at 90; turned, its 164 reach from 8 to
 * 172.
 */
const styles = StyleSheet.create({
  line: { position: 'absolute', top: 0 },
  label: { position: 'absolute', fontSize: 8, lineHeight: 10, opacity: 0.9 },
  auto: { fontWeight: '700' },
  uprightLabel: {
    top: 85,
    width: UPRIGHT_LABEL_WIDTH,
    textAlign: 'center',
    transform: [{ rotate: '-90deg' }],
  },
  pill: {
    position: 'absolute',
    height: 14,
    borderRadius: 7,
    alignItems: 'center',
    justifyContent: 'center',
  },
  pillText: { fontSize: 9, lineHeight: 12, fontWeight: '700' },
});
