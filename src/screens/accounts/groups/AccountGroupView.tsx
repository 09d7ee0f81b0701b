// One person's accounts.
import { StyleSheet, Text } from 'react-native';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { usePalette } from '../../../components/hooks/usePalette';
import { GroupedList } from '../../../components/lists/GroupedList';
import type { AccountKey } from '../../../config/environmentKeys';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { accountKeyOfEntry } from '../../../services/accounts/records/accountLists';
import type { ShownNetworkCheck } from '../../../services/networkDiagnostics/useLoginNetworkCheck';
import { useSupportSessionExit } from '../../shell/support/useSupportSessionExit';
import { type AccountGroup, environmentName } from '../accountRows';
import { EnvPickerRow } from '../rows/EnvPickerRow';
import type { RowAction } from '../rows/envRowState';
import type { EnvPicker } from '../useEnvPicker';
import { GroupHeading } from './GroupHeading';
import { IdentityFooterView } from './IdentityFooterView';
import { identityFooter } from './identityNote';

/**
 * `group` is one person's rows. `picker` carries the state and actions of the whole screen, so its
 * busy key and progress may concern an account of another group.
 */
export interface AccountGroupViewProps {
  readonly group: AccountGroup;
  readonly picker: EnvPicker;
  readonly report: ShownNetworkCheck;
}

/**
 * Puts heading, rows and footer together for one person. The heading's sign-out and the notes
 * below the list appear only when `kind` is 'switch'; the footer also needs an identity in the
 * slot, because `identityFooter` compares the group's owner with it.
 */
export function AccountGroupView({ group, picker, report }: AccountGroupViewProps) {
  const { kind, guards, device, removal, isSupportSession } = picker;
  const palette = usePalette();
  const { exiting } = useSupportSessionExit();
  const isRowBusy = guards.busyKey !== null;
  // `Number` turns a missing count or 'unknown' into NaN, and NaN > 0 is false, so only a known
  // count above zero makes this true. Counts of 0, 'unknown' and 2 in three rows give true because
  // of the 2.
  const hasUnsynced = group.rows.some((row) => Number(device.unsynced.get(accountKeyOfEntry(row))) > 0);
  const entryOf = (key: AccountKey) => group.rows.find((row) => accountKeyOfEntry(row) === key);
  // The row hands back its key, not its entry, so one handler serves every row of the group. The
  // entry is looked up at the press; a key that is no longer in the group does nothing.
  const pressRow = useEventCallback((key: AccountKey, action: RowAction) => {
    const entry = entryOf(key);
    if (entry) picker.opening.pressRow(entry, action);
  });
  // The last argument gives the removal code a way to run the row's ordinary press, with the
  // action the row had when its box was tapped.
  const toggleRow = useEventCallback((key: AccountKey, wantsOnDevice: boolean, action: RowAction) => {
    const entry = entryOf(key);
    if (entry) removal.toggleRowOnDevice(entry, wantsOnDevice, () => pressRow(key, action));
  });
  // One row stands for the whole person when signing out. An empty group has no first row and so
  // gets no sign-out button.
  const [firstRow] = group.rows;
  return (
    <>
      <GroupHeading
        email={group.email}
        signOut={
          kind === 'switch' && firstRow
            ? {
                onPress: () => removal.confirmSignOutAccount(firstRow),
                disabled: isRowBusy || hasUnsynced || isSupportSession,
                hasUnsynced,
              }
            : undefined
        }
      />
      <GroupedList separatorInset={spacing.md}>
        {group.rows.map((row) => {
          // The same key finds the row's progress, database and unsynced count. While one account
          // is busy, its row gets `isBusy` and the others get `isOtherBusy`, even when the busy
          // one belongs to another group.
          const key = accountKeyOfEntry(row);
          return (
            <EnvPickerRow
              key={key}
              accountKey={key}
              kind={kind}
              name={environmentName(row)}
              email={row.authEmail || row.env.ostrelEmail || ''}
              progress={picker.syncProgress[key]}
              isActive={picker.isAuthenticated && key === picker.activeKey}
              isBusy={key === guards.busyKey}
              isRemoving={guards.isRemoving}
              isOtherBusy={isRowBusy && key !== guards.busyKey}
              hasDatabase={device.onDevice.has(key)}
              unsynced={device.unsynced.get(key)}
              isSupportSessionEnding={exiting}
              isSupportSession={isSupportSession}
              env={row.env}
              report={report}
              onPress={pressRow}
              onToggle={toggleRow}
            />
          );
        })}
      </GroupedList>
      {kind === 'switch' && hasUnsynced ? (
        <Text style={[styles.note, { color: palette.textSecondary }]}>
          Sign out is unavailable until this account’s changes have synced, so they are not deleted.
        </Text>
      ) : null}
      {kind === 'switch' && picker.slot.identity ? (
        <IdentityFooterView
          email={group.email}
          footer={identityFooter({
            group,
            slot: { ...picker.slot, identity: picker.slot.identity },
            storedEmail: device.storedEmail,
            activeKey: picker.activeKey,
            isSupportSession,
          })}
          actions={picker.identityActions}
          isRowBusy={isRowBusy}
          isAdding={picker.isAdding}
          hasUnsynced={hasUnsynced}
        />
      ) : null}
    </>
  );
}

const styles = StyleSheet.create({
  note: { ...typography.caption1, paddingHorizontal: spacing.lg, paddingBottom: spacing.xs },
});
