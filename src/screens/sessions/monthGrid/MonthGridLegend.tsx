// What the colours of the month grid stand for; only those that it shows.
import { StyleSheet, Text, View } from 'react-native';
import { getSessionStatusColor, getSessionStatusLabel } from '../../../components/icons/sessionStatusDisplay';
import { HEADER_MAX_FONT_SCALE } from '../../../ground/theme/layoutConstants';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { Session } from '../../../services/sessions/list/Session';
import { useMonthGridTheme } from './monthGridStyle';
import { countStatuses } from './monthWeeks';

/**
 * Draws a swatch and a label for each status that countStatuses finds, in the order in which it
 * returns them. The counts themselves are not shown.
 */
export function MonthGridLegend({ sessions }: { readonly sessions: readonly Session[] }) {
  const { palette } = useMonthGridTheme();
  // The pills of the chosen day use the same function, so legend and pills agree on the status
  // under which a session counts.
  const statuses = countStatuses(sessions);
  // Without statuses the whole view is left out, so its padding takes no height from the grid. The
  // check follows the hook, which has to run at each render.
  if (statuses.length === 0) return null;
  return (
    <View testID="month-grid-legend" style={styles.legend}>
      {statuses.map(({ status }) => (
        <View key={status} testID={`month-grid-legend-${status}`} style={styles.entry}>
          <View style={[styles.swatch, { backgroundColor: getSessionStatusColor(status) }]} />
          <Text
            maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
            style={[typography.caption1, { color: palette.textSecondary }]}
          >
            {getSessionStatusLabel(status)}
          </Text>
        </View>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  legend: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.smd, paddingTop: spacing.sm },
  entry: { flexDirection: 'row', alignItems: 'center', gap: 5 },
  swatch: { width: 10, height: 10, borderRadius: 3 },
});
