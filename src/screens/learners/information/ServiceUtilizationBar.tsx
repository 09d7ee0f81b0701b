/*
 * Draws the use of one service as two lines of text, a bar and, where some time is used, a note
 * that scheduled sessions are included. The texts come ready made in the `ServiceUtilization`;
 * what is worked out here is how far the bar is filled. It keeps no state, so it changes just with
 * its prop and the palette.
 */
import { StyleSheet, Text, View } from 'react-native';
import { GradientTrack } from '../../../components/display/GradientTrack';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import {
  INCLUDES_SCHEDULED_SESSIONS_TEXT,
  type ServiceUtilization,
  serviceUtilizationText,
} from '../../../services/sessions/editing/serviceUtilization';

/** How much of a service's authorized time is used; empty for a service without any. */
export function ServiceUtilizationBar({ utilization }: { readonly utilization: ServiceUtilization }) {
  // The bar's percentage comes from these two: 30 of 120 fills 25%, and 150 of 120 stops at 100%.
  // A maximum of 0 gives 0 and avoids the division. The accessibility label gets the numbers
  // uncapped, so an overrun isn't lost there.
  const { current, maximum } = utilization;
  const palette = usePalette();
  const faint = { color: palette.textTertiaryStronger };
  return (
    <View style={styles.usage}>
      <View style={styles.line}>
        <Text numberOfLines={1} style={[styles.used, { color: palette.textSecondary }]}>
          {utilization.leftTopTitle}
        </Text>
        <Text numberOfLines={1} style={[typography.subhead, faint]}>
          {utilization.rightTitle}
        </Text>
      </View>
      <Text style={[typography.caption1, faint]}>{utilization.leftBottomTitle}</Text>
      <GradientTrack
        percent={maximum > 0 ? 100 * Math.min(1, current / maximum) : 0}
        accessibilityLabel={serviceUtilizationText(current, maximum)}
      />
      {current > 0 ? (
        <Text style={[typography.caption1, faint]}>{INCLUDES_SCHEDULED_SESSIONS_TEXT}</Text>
      ) : null}
    </View>
  );
}

/**
 * `flexShrink` lets a long left title give way and be cut to its one line, so that the right title
 * keeps its place.
 */
const styles = StyleSheet.create({
  usage: { gap: spacing.xs },
  line: { flexDirection: 'row', justifyContent: 'space-between', gap: spacing.sm },
  used: { ...typography.subhead, flexShrink: 1 },
});
