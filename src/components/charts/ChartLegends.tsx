// What the lines of a score chart stand for.
import { StyleSheet, Text, View } from 'react-native';
import { type ThemePalette, typography } from '../../ground/theme/themeTokens';
import { markerLineStyle } from './ChartMarkers';
import { type ChangeMarker, isPhaseMarker } from './changeMarkers';
import type { ChartMarkerType } from './chartConstants';
import { DashedLine } from './DashedLine';

export interface MasteryLegendProps {
  readonly masteryPercent: number;
  /** The criterion waits until every step of the chain is taught. */
  readonly isChained: boolean;
  readonly palette: ThemePalette;
}

const MARKER_TEXTS: readonly (readonly [type: ChartMarkerType, text: string])[] = [
  ['stepChange', 'Step added or removed automatically'],
  ['phaseChange', 'Phase change'],
  ['conditionChange', 'Condition change'],
];

export function MasteryLegend({ masteryPercent, isChained, palette }: MasteryLegendProps) {
  const suffix = isChained ? ' · applies once all steps are taught' : '';
  return (
    <View
      accessible
      role="img"
      accessibilityLabel={`Mastery criterion: ${masteryPercent}%${suffix}`}
      style={styles.row}
    >
      <View style={[styles.swatch, { backgroundColor: palette.success }]} />
      <Text style={[styles.mastery, { color: palette.successTextOnTint }]}>
        {`Mastery criterion (${masteryPercent}%)${suffix}`}
      </Text>
    </View>
  );
}

export function MarkerLegend({
  markers,
  palette,
}: {
  readonly markers: readonly ChangeMarker[];
  readonly palette: ThemePalette;
}) {
  const isShown = (type: ChartMarkerType) =>
    markers.some((marker) => marker.type === type || (type === 'phaseChange' && isPhaseMarker(marker)));
  return (
    <View testID="ta-marker-legend" style={styles.legend}>
      {MARKER_TEXTS.filter(([type]) => isShown(type)).map(([type, text]) => (
        <View key={type} style={styles.row}>
          <DashedLine length={14} {...markerLineStyle(type, true, palette)} />
          <Text style={[styles.text, { color: palette.textSecondary }]}>{text}</Text>
        </View>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  legend: { flexDirection: 'row', flexWrap: 'wrap', columnGap: 12, rowGap: 2, marginTop: 4 },
  row: { flexDirection: 'row', alignItems: 'center', gap: 6 },
  swatch: { width: 16, height: 2, borderRadius: 1 },
  text: typography.caption2,
  mastery: { ...typography.caption2, fontWeight: '500', flexShrink: 1 },
});
