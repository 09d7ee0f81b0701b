// One account of the list: whether its data is on this device, how it stands, and the way into it.
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { Spinner } from '../../../components/display/Spinner';
import { usePalette } from '../../../components/hooks/usePalette';
import { ListChevron } from '../../../components/lists/ListChevron';
import type { AccountKey } from '../../../config/environmentKeys';
import { healthColors, spacing, typography } from '../../../ground/theme/themeTokens';
import { resultsForEnvironment } from '../../../services/networkDiagnostics/loginNetworkCheck';
import type { NetworkCheckEnv } from '../../../services/networkDiagnostics/networkCheckTypes';
import type { ShownNetworkCheck } from '../../../services/networkDiagnostics/useLoginNetworkCheck';
import { type EnvRowFacts, envRowState, type RowAction, rowNetwork } from './envRowState';
import { OnDeviceBox } from './OnDeviceBox';

/**
 * Extends the facts that `envRowState` needs, so the whole props object can be handed to it
 * without building another.
 */
export interface EnvPickerRowProps extends EnvRowFacts {
  readonly accountKey: AccountKey;
  readonly env: NetworkCheckEnv;
  readonly report: ShownNetworkCheck;
  readonly isSupportSession: boolean;
  /**
   * Gets the action that the row showed when pressed, so the caller needn't work it out again from
   * progress that may have moved on.
   */
  readonly onPress: (accountKey: AccountKey, action: RowAction) => void;
  /**
   * `wantsOnDevice` is the state asked for, not the present one. `action` comes along in case the
   * toggle ends in an ordinary press.
   */
  readonly onToggle: (accountKey: AccountKey, wantsOnDevice: boolean, action: RowAction) => void;
}

/**
 * Needs a colour for each status that `rowNetwork` can return, as the dot looks its colour up by
 * that status.
 */
const NETWORK_COLORS = { ok: healthColors.green, warning: healthColors.orange, error: healthColors.red };

/**
 * `memo` skips the render while all props are shallowly equal. A caller that makes a new handler
 * or `env` object on each render loses that for every row.
 */
export const EnvPickerRow = memo(function EnvPickerRow(props: EnvPickerRowProps) {
  const { accountKey, kind, name, isActive, isBusy } = props;
  const palette = usePalette();
  const state = envRowState(props);
  // Null when the report holds no results for this environment; then there is no dot and nothing
  // about the network is spoken.
  const network = rowNetwork(resultsForEnvironment(props.report, props.env));
  // Built once and placed in one of two spots below. In a 'pick' list it gets no handler and only
  // indicates; elsewhere a tap asks for the opposite of `isOnDevice`. An open account doesn't
  // disable the box, though it does disable the row's main button, so its data can still be
  // toggled.
  const box = (
    <OnDeviceBox
      accountKey={accountKey}
      name={name}
      isOnDevice={state.isOnDevice}
      disabled={state.isSyncing || isBusy || props.isOtherBusy || props.isSupportSession}
      onToggle={
        kind === 'pick' ? undefined : () => props.onToggle(accountKey, !state.isOnDevice, state.action)
      }
    />
  );
  // Outside 'pick' the box sits beside the main button, so that each takes its own taps. In a
  // 'pick' list it sits inside, and a tap on the circle presses the row. A spinner takes the place
  // of the network dot while the account is busy or syncing. The dot is hidden from screen readers
  // because the button's label already ends with the network text.
  return (
    <View testID={`env-picker-row-${accountKey}`} style={[styles.row, { backgroundColor: palette.surface }]}>
      {kind === 'pick' ? null : box}
      <Touchable
        testID={`env-picker-row-action-${accountKey}`}
        accessibilityRole="button"
        accessibilityLabel={[state.spokenAction, network?.text].filter(Boolean).join('. ')}
        accessibilityState={{ selected: isActive, disabled: !state.isEnabled }}
        disabled={!state.isEnabled}
        onPress={() => props.onPress(accountKey, state.action)}
        style={styles.main}
      >
        {kind === 'pick' ? box : null}
        <View style={styles.texts}>
          <View style={styles.nameLine}>
            <Text numberOfLines={1} style={[styles.name, { color: palette.text }]}>
              {name}
            </Text>
            {isBusy || state.isSyncing ? (
              <Spinner size={14} color={palette.primary} />
            ) : network ? (
              <View aria-hidden style={[styles.dot, { backgroundColor: NETWORK_COLORS[network.status] }]} />
            ) : null}
          </View>
          <Text
            style={[
              typography.caption1,
              { color: state.hasUnsynced ? palette.warningTextOnTint : palette.textSecondary },
            ]}
          >
            {state.statusLine}
          </Text>
        </View>
        {state.hasChevron ? <ListChevron /> : null}
      </Touchable>
    </View>
  );
});

/**
 * Both `minWidth: 0` entries and the name's `flexShrink` let a long name be cut off instead of
 * pushing the dot and chevron out of the row. The dot's radius of 5 is half its width of 10, which
 * makes it round.
 */
const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', minHeight: 60, paddingLeft: spacing.md },
  main: {
    flex: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    minHeight: 60,
    paddingRight: spacing.md,
  },
  texts: { flex: 1, minWidth: 0 },
  nameLine: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  name: { ...typography.headline, flexShrink: 1 },
  dot: { width: 10, height: 10, borderRadius: 5 },
});
