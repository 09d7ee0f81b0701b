// The small status of the network, which opens the details of its check. It runs the check itself, unless the screen
// around it does and hands over what it found.
import { useState } from 'react';
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { Spinner } from '../../../components/display/Spinner';
import { usePalette } from '../../../components/hooks/usePalette';
import { borderRadius, spacing } from '../../../ground/theme/themeTokens';
import type { NetworkCheckEnv } from '../../../services/networkDiagnostics/networkCheckTypes';
import {
  type ShownNetworkCheck,
  useLoginNetworkCheck,
} from '../../../services/networkDiagnostics/useLoginNetworkCheck';
import { NetworkCheckDetailsModal } from './NetworkCheckDetailsModal';
import { networkBadgeLabel, STATUS_COLORS, tinted } from './networkCheckTexts';

export interface LoginNetworkBadgeProps {
  readonly envs?: readonly NetworkCheckEnv[];
  /**
   * Counts only together with `onRefresh`; without that it is ignored. Null hides the badge, and
   * undefined means that the result is still awaited.
   */
  readonly report?: ShownNetworkCheck;
  /** With it, `report` is shown and no check of its own runs. */
  readonly onRefresh?: () => void;
  readonly style?: StyleProp<ViewStyle>;
}

export function LoginNetworkBadge({ envs, report, onRefresh, style }: LoginNetworkBadgeProps) {
  // Called on every render, as React demands of hooks, with the first argument switching the
  // badge's own check off when the parent supplies `onRefresh`.
  const own = useLoginNetworkCheck(!onRefresh, { envs });
  const [isOpen, setIsOpen] = useState(false);
  // Chosen by `onRefresh` and not by whether `report` is there. A parent still waiting for its
  // result thus gets the pending badge, not a fallback to `own.report`.
  const shown = onRefresh ? report : own.report;
  if (shown === null) return null;
  // Pending disables the pill, but `isOpen` is separate state: details that are already open stay
  // open and show themselves as refreshing until the report arrives.
  const isPending = shown === undefined;
  return (
    <View style={[styles.place, style]}>
      <BadgePill report={shown} onPress={() => setIsOpen(true)} />
      <NetworkCheckDetailsModal
        visible={isOpen}
        onClose={() => setIsOpen(false)}
        report={shown}
        onRefresh={onRefresh ?? own.refresh}
        refreshing={isPending}
      />
    </View>
  );
}

/**
 * Without a report the pill shows a spinner for the dot, is disabled and says that it is busy, so
 * the details can't be opened before there are any.
 */
function BadgePill({
  report,
  onPress,
}: {
  readonly report: ShownNetworkCheck;
  readonly onPress: () => void;
}) {
  const palette = usePalette();
  const label = networkBadgeLabel(report);
  // Holds names of palette entries, not colours, so one table serves every palette. It is empty
  // while there is no report, and the secondary text colour steps in.
  const names = report && STATUS_COLORS[report.overall];
  // Colours the dot and, thinned by `tinted`, the background. The label takes the separate
  // `onTint` entry instead, falling back to this colour while pending.
  const color = names ? palette[names.status] : palette.textSecondary;
  return (
    <Touchable
      testID="login-network-badge"
      accessibilityRole="button"
      accessibilityLabel={`Network status: ${label}`}
      accessibilityHint="Double tap to see the checked service URLs"
      accessibilityState={{ disabled: !report, busy: !report }}
      disabled={!report}
      hitSlop={8}
      onPress={onPress}
      style={[styles.pill, { backgroundColor: tinted(color, '1A') }]}
    >
      {report ? (
        <View style={[styles.dot, { backgroundColor: color }]} />
      ) : (
        <Spinner size={12} color={color} />
      )}
      <Text numberOfLines={1} style={[styles.label, { color: names ? palette[names.onTint] : color }]}>
        {label}
      </Text>
    </Touchable>
  );
}

/**
 * The pill is 28 high, and the `hitSlop` of 8 above and below brings the touch area to 44.
 * Changing one means adjusting the other.
 */
const styles = StyleSheet.create({
  place: { alignItems: 'center', marginTop: spacing.lg },
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    height: 28,
    paddingHorizontal: spacing.smd,
    borderRadius: borderRadius.round,
  },
  dot: { width: 7, height: 7, borderRadius: 3.5 },
  label: { fontSize: 12, lineHeight: 16, fontWeight: '600' },
});
