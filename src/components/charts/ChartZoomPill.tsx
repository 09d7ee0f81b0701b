// The buttons under a score chart: back and forth in time, and more or less of it.

import { StyleSheet, Text, View } from 'react-native';
import { borderRadius, type ThemePalette, typography } from '../../ground/theme/themeTokens';
import { Touchable, type TouchableProps } from '../buttons/Touchable';
import { Icon } from '../icons/Icon';
import { CHART_RANGE_ALL_INDEX, CHART_RANGE_LABELS } from './chartConstants';
import type { ChartNavigation } from './useChartNavigation';

/**
 * Shows two buttons that move the chart in time and two that change its range, with the name of
 * the current range between the latter. It keeps no state: presses go to page and zoom of the
 * chart's navigation, and the new range comes back as rangeIdx. In both calls -1 and 1 give the
 * direction: back or forth, narrower or wider.
 */
export interface ChartZoomPillProps extends Pick<ChartNavigation, 'page' | 'zoom'> {
  /**
   * Index into CHART_RANGE_LABELS. At 0 the chart cannot get narrower and at CHART_RANGE_ALL_INDEX
   * not wider, so the button for that direction is disabled.
   */
  readonly rangeIdx: number;
  readonly palette: ThemePalette;
}

export function ChartZoomPill({ rangeIdx, page, zoom, palette }: ChartZoomPillProps) {
  const color = palette.primary;
  return (
    <View style={[styles.pill, { backgroundColor: palette.chartOverlayPill }]}>
      <PillButton accessibilityLabel="Scroll chart back in time" onPress={() => page(-1)}>
        <Icon name="chevron-back" size={14} color={color} />
      </PillButton>
      <PillButton accessibilityLabel="Scroll chart forward in time" onPress={() => page(1)}>
        <Icon name="chevron-forward" size={14} color={color} />
      </PillButton>
      <View style={[styles.divider, { backgroundColor: palette.chartOverlayDivider }]} />
      <PillButton
        accessibilityLabel="Narrow date range"
        disabled={rangeIdx === 0}
        onPress={() => void zoom(-1)}
      >
        <Icon name="contract" size={18} color={color} />
      </PillButton>
      <Text style={[styles.range, { color: palette.textSecondary }]}>{CHART_RANGE_LABELS[rangeIdx]}</Text>
      <PillButton
        accessibilityLabel="Widen date range"
        disabled={rangeIdx === CHART_RANGE_ALL_INDEX}
        onPress={() => void zoom(1)}
      >
        <Icon name="expand" size={18} color={color} />
      </PillButton>
    </View>
  );
}

/**
 * The given props are spread first, so the role, state, hit area and style set here win over what
 * a caller passes. With hitSlop the 24 wide button takes presses over 24 + 2 * 8 = 40.
 */
function PillButton({ disabled = false, ...props }: TouchableProps) {
  return (
    <Touchable
      {...props}
      disabled={disabled}
      accessibilityRole="button"
      accessibilityState={{ disabled }}
      hitSlop={8}
      style={[styles.button, disabled && styles.disabled]}
    />
  );
}

/**
 * The range has a fixed width, so the zoom buttons do not move under the finger when its text
 * changes.
 */
const styles = StyleSheet.create({
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-end',
    gap: 6,
    paddingHorizontal: 6,
    paddingVertical: 4,
    borderRadius: borderRadius.round,
    boxShadow: '0 1px 3px rgba(0,0,0,0.12)',
  },
  button: {
    width: 24,
    height: 24,
    borderRadius: 12,
    alignItems: 'center',
    justifyContent: 'center',
    backgroundColor: 'rgba(118,118,128,0.12)',
  },
  disabled: { opacity: 0.3 },
  divider: { width: StyleSheet.hairlineWidth, height: 14 },
  range: { ...typography.caption1, fontWeight: '600', width: 28, textAlign: 'center' },
});
