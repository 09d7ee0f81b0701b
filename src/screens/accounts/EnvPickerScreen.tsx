// The accounts on this device, grouped by who signs in to them: where a signed-out person begins, and where accounts are
// switched, added, signed out and disconnected.
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { SafeAreaView } from 'react-native-safe-area-context';
import { Spinner } from '../../components/display/Spinner';
import { ScreenHeader } from '../../components/headers/ScreenHeader';
import { usePalette } from '../../components/hooks/usePalette';
import { SectionHeader } from '../../components/lists/SectionHeader';
import { usePullToRefresh } from '../../components/lists/usePullToRefresh';
import { TABLET_FORM_STYLE } from '../../ground/theme/layoutConstants';
import { spacing, typography } from '../../ground/theme/themeTokens';
import { useLoginNetworkCheck } from '../../services/networkDiagnostics/useLoginNetworkCheck';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { LoadingProgress } from '../shell/start/LoadingProgress';
import { LoginNetworkBadge } from '../signIn/network/LoginNetworkBadge';
import { AddAccountButton } from './AddAccountButton';
import { EnvErrorArea } from './EnvErrorArea';
import { AccountGroupView } from './groups/AccountGroupView';
import { SupportSection } from './support/SupportSection';
import { type EnvPicker, useEnvPicker } from './useEnvPicker';

/**
 * Calls `useEnvPicker` once and hands its result down, so the error area, the support section and
 * the account groups all work from the same busy key and rows.
 */
export function EnvPickerScreen() {
  const picker = useEnvPicker();
  const syncProgressFraction = useAuthStore((state) => state.syncProgressFraction);
  const closeEnvManager = useAuthStore((state) => state.closeEnvManager);
  const palette = usePalette();
  const { refreshControl, refreshAction } = usePullToRefresh(picker.refresh, 'env-list-refresh');
  // Replaces the whole screen, header included, while the only row opens by itself. This return
  // has to stay below the hooks, which must run in the same order on each render.
  if (picker.isOpeningOnlyRow) {
    return <LoadingProgress testID="env-auto-select-loading" fraction={syncProgressFraction} />;
  }
  // One flag governs both ways to refresh, the header action and the pull, so they come and go
  // together. The back button depends on `mode` alone: with a mode but nobody authenticated, there
  // is a way back but no refresh.
  const canRefresh = picker.isAuthenticated && picker.mode !== null;
  return (
    <SafeAreaView testID="env-picker-screen" style={[styles.screen, { backgroundColor: palette.background }]}>
      <ScreenHeader
        title={picker.kind === 'pick' ? 'Choose Environment' : 'Manage Environments'}
        onBack={picker.mode ? closeEnvManager : undefined}
        trailingActions={canRefresh ? [refreshAction] : undefined}
      />
      <ScrollView refreshControl={canRefresh ? refreshControl : undefined}>
        <View style={[TABLET_FORM_STYLE, styles.content]}>
          <EnvErrorArea
            error={picker.error}
            signIn={picker.errorSignIn}
            isRowBusy={picker.guards.busyKey !== null}
          />
          <SupportSection busyKey={picker.guards.busyKey} openAccountRow={picker.opening.openAccountRow} />
          {picker.rows.length > 0 ? <AccountList picker={picker} /> : <EmptyList picker={picker} />}
          {showsAddAccount(picker) ? (
            <AddAccountButton isAdding={picker.isAdding} onPress={picker.addAccount} />
          ) : null}
        </View>
      </ScrollView>
    </SafeAreaView>
  );
}

/**
 * Rendered only when there is at least one row. The network check covers all listed environments
 * at once, and its single report serves the badge and each group. The support-session heading and
 * the closing hint exclude each other, because the hint needs `isSupportSession` to be false.
 */
function AccountList({ picker }: { readonly picker: EnvPicker }) {
  const { rows, groups, kind, isSupportSession } = picker;
  const palette = usePalette();
  const envs = rows.map(({ env }) => env);
  const { report, refresh } = useLoginNetworkCheck(true, { envs });
  return (
    <>
      <LoginNetworkBadge envs={envs} report={report} onRefresh={refresh} style={styles.badge} />
      {isSupportSession ? (
        <SectionHeader title="Your Environments" subtitle="Selecting one ends the support session" />
      ) : null}
      {groups.map((group) => (
        <AccountGroupView key={group.key} group={group} picker={picker} report={report} />
      ))}
      {kind === 'pick' && !isSupportSession ? (
        <Text style={[styles.hint, { color: palette.textSecondary }]}>
          Select an environment to continue. The first time you open one, its database is built on this
          device.
        </Text>
      ) : null}
    </>
  );
}

/**
 * Stands in for the list when there are no rows, and tells apart why. Support access on offer is a
 * resting state, so it gets no spinner. With a mode and a loaded list the last account is gone;
 * otherwise loading is still going on.
 */
function EmptyList({ picker }: { readonly picker: EnvPicker }) {
  const palette = usePalette();
  const offersSupport = startsWithSupport(picker);
  // The error above says that the list can't be read.
  if (picker.mode && !picker.isListLoaded && picker.error) return null;
  // The offer of support is tested first, but can't hide the "returning to sign in" text: it
  // requires that there is no mode, and that text requires one.
  return (
    <View style={styles.empty}>
      {offersSupport ? null : <Spinner color={palette.primary} />}
      <Text style={[styles.hint, { color: palette.textSecondary }]}>
        {offersSupport
          ? 'No environments for your account. Use Support access above, or add an account below.'
          : picker.mode && picker.isListLoaded
            ? 'No environments left — returning to sign in…'
            : 'Loading environments…'}
      </Text>
    </View>
  );
}

/**
 * The order of the tests decides. A mode allows adding even during a support session; without one,
 * a support session rules it out. After that "pick" is enough, while "switch" needs support on
 * offer and an empty list. So "switch" with support allowed and no rows shows the button that
 * EmptyList's text points to, and a single row takes it away.
 */
function showsAddAccount(picker: EnvPicker): boolean {
  const { kind, mode, isSupportSession, rows } = picker;
  if (mode) return true;
  if (isSupportSession) return false;
  return kind === 'pick' || (startsWithSupport(picker) && rows.length === 0);
}

/** Nobody is signed in and nothing is stored, but support sessions can begin here. */
function startsWithSupport({ kind, mode, isSupportAllowed }: EnvPicker): boolean {
  // Doesn't look at the rows: EmptyList is rendered only without them, and showsAddAccount tests
  // their number itself.
  return isSupportAllowed && kind === 'switch' && !mode;
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  content: { paddingVertical: spacing.md },
  badge: { marginTop: spacing.sm, marginBottom: spacing.sm },
  hint: {
    ...typography.subhead,
    textAlign: 'center',
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.smd,
  },
  empty: { alignItems: 'center', paddingVertical: spacing.xl },
});
