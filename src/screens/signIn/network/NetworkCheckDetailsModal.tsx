// Every server that was checked, how it answered and who signed its certificate.
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { Spinner } from '../../../components/display/Spinner';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { DoneSheet } from '../../../components/modals/DoneSheet';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import type { NetworkCheckReport } from '../../../services/networkDiagnostics/networkCheckTypes';
import { NetworkServiceRows } from './NetworkServiceRows';
import { networkCheckSummary, STATUS_COLORS, STATUS_ICONS, tinted } from './networkCheckTexts';

/**
 * The two halves of these props work separately: `report` decides what the body and the time in
 * the footer say, while `refreshing` decides how the refresh button looks and whether it can be
 * pressed.
 */
export interface NetworkCheckDetailsModalProps {
  readonly visible: boolean;
  readonly onClose: () => void;
  /** Absent while a check runs. */
  readonly report?: NetworkCheckReport | null;
  readonly onRefresh: () => void;
  /**
   * Disables the refresh button and puts a spinner in its place. It does not hide a report, so a
   * parent that wants the "Checking" texts must also pass no `report`.
   */
  readonly refreshing: boolean;
}

/**
 * Holds no state of its own. The body shows the banner once there is a report and a waiting text
 * before that, and the whole props object goes on to `CheckFooter`, which reads the same `report`,
 * so both switch in the same render.
 */
export function NetworkCheckDetailsModal(props: NetworkCheckDetailsModalProps) {
  const { visible, onClose, report } = props;
  const palette = usePalette();
  return (
    <DoneSheet
      testID="login-network-details-modal"
      title="Network Check"
      visible={visible}
      onClose={onClose}
      footer={<CheckFooter {...props} />}
    >
      <View style={styles.content}>
        {report ? (
          <SummaryBanner report={report} />
        ) : (
          <Text style={[styles.checking, { color: palette.textSecondary }]}>
            Checking the services this app needs to reach…
          </Text>
        )}
        {/* Stays while a check runs, and so remembers which rows were opened. */}
        <NetworkServiceRows results={report?.results ?? []} />
      </View>
    </DoneSheet>
  );
}

/**
 * Takes its icon, colours and sentence from `report.overall` alone, apart from the summary text,
 * which also looks at the single results.
 */
function SummaryBanner({ report }: { readonly report: NetworkCheckReport }) {
  const palette = usePalette();
  // The table holds names of palette entries and not colours, so both names must be looked up in
  // the current palette before use.
  const { status, onTint } = STATUS_COLORS[report.overall];
  const statusColor = palette[status];
  const isWarning = report.overall === 'warning';
  // A warning has a background of its own in the palette. For the others the status colour is made
  // faint: '18' is hexadecimal for 24 of 255, about 9 percent opacity, so #112233 would become
  // #11223318. A colour in another notation comes back from `tinted` at full strength.
  const backgroundColor = isWarning ? palette.warningBackgroundSoft : tinted(statusColor, '18');
  return (
    <View style={[styles.summary, { backgroundColor }]}>
      <Icon
        name={STATUS_ICONS[report.overall]}
        size={18}
        color={isWarning ? palette.warningTextStrong : statusColor}
      />
      <Text style={[styles.summaryText, { color: palette[onTint] }]}>{networkCheckSummary(report)}</Text>
    </View>
  );
}

/**
 * The time is written in the device's locale and without a date. While `refreshing` is true the
 * button is both disabled and marked busy, so a screen reader can tell a running check from a
 * button that is merely unavailable.
 */
function CheckFooter({ report, onRefresh, refreshing }: NetworkCheckDetailsModalProps) {
  const palette = usePalette();
  return (
    <View style={[styles.footer, { borderColor: palette.separator }]}>
      <Text style={[typography.caption1, { color: palette.textSecondary }]}>
        {report ? `Checked at ${new Date(report.checkedAt).toLocaleTimeString()}` : 'Checking…'}
      </Text>
      <Touchable
        testID="login-network-refresh"
        accessibilityRole="button"
        accessibilityLabel="Check again"
        accessibilityState={{ disabled: refreshing, busy: refreshing }}
        disabled={refreshing}
        hitSlop={12}
        onPress={onRefresh}
      >
        {refreshing ? (
          <Spinner size="small" color={palette.primary} />
        ) : (
          <Icon name="refresh" size={20} color={palette.primary} />
        )}
      </Touchable>
    </View>
  );
}

/**
 * `flex: 1` on the summary text makes a long sentence wrap in the space beside the icon instead of
 * running past the edge of the banner.
 */
const styles = StyleSheet.create({
  footer: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.smd,
    borderTopWidth: StyleSheet.hairlineWidth,
  },
  content: { padding: spacing.md, gap: spacing.sm },
  summary: { flexDirection: 'row', gap: spacing.sm, padding: spacing.smd, borderRadius: borderRadius.sm },
  summaryText: { ...typography.subhead, flex: 1 },
  checking: { ...typography.subhead, paddingVertical: spacing.md },
});
