// Under a person's accounts in the manager: the deletion of their sign-in, or why it isn't possible here.
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { Spinner } from '../../../components/display/Spinner';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { deleteAccountSublabel } from '../../settings/accountDeletion/runAccountDeletion';
import { UNSYNCED_HINT } from './GroupHeading';
import type { IdentityFooter } from './identityNote';
import type { IdentityActions } from './useIdentityActions';

/**
 * The footer's buttons read these props too, since `IdentityFooterView` spreads all of them into
 * whichever part it shows.
 */
export interface IdentityFooterViewProps {
  /** Of the group. */
  readonly email: string;
  /**
   * Decides between the delete button and a note. Only a note can carry an address to switch back
   * to.
   */
  readonly footer: IdentityFooter;
  /**
   * Shared by the groups of the screen, so `deleting` may name a person other than this group's.
   */
  readonly actions: IdentityActions;
  readonly isRowBusy: boolean;
  /**
   * Blocks switching back but not deletion: `DeleteButton` doesn't read it.
   */
  readonly isAdding: boolean;
  readonly hasUnsynced: boolean;
}

/**
 * Shows exactly one of two things: the delete button when the footer is 'deletable', otherwise the
 * note's text, with the switch-back button below it if the note names an address.
 */
export function IdentityFooterView(props: IdentityFooterViewProps) {
  const { email, footer } = props;
  const palette = usePalette();
  if (footer.kind === 'deletable') return <DeleteButton {...props} identity={footer.identity} />;
  return (
    <View style={styles.block}>
      <Text
        testID={`env-picker-delete-account-unavailable-${email}`}
        style={[typography.caption1, { color: palette.textSecondary }]}
      >
        {footer.text}
      </Text>
      {footer.switchBackTo ? <SwitchBack {...props} address={footer.switchBackTo} /> : null}
    </View>
  );
}

/**
 * Deletes by `identity`, which comes from the footer, while `email` only labels the button and its
 * test ID. The two can differ, so don't pass one for the other.
 */
function DeleteButton({
  email,
  identity,
  actions,
  isRowBusy,
  hasUnsynced,
}: IdentityFooterViewProps & { readonly identity: string }) {
  const palette = usePalette();
  // Any running deletion blocks this button, also one for another identity. The spinner below is
  // stricter and turns only for this identity, so that a second group's button goes dim without
  // seeming to work.
  const disabled = isRowBusy || actions.deleting !== null || hasUnsynced;
  return (
    <View style={[styles.block, styles.line]}>
      <Touchable
        testID={`env-picker-delete-account-${email}`}
        accessibilityRole="button"
        accessibilityLabel={`Delete Account ${email}. ${deleteAccountSublabel('this')}`}
        accessibilityHint={hasUnsynced ? UNSYNCED_HINT : undefined}
        accessibilityState={{ disabled }}
        disabled={disabled}
        hitSlop={8}
        onPress={() => actions.deleteIdentity(identity)}
        style={disabled && styles.disabled}
      >
        <Text style={[typography.callout, { color: palette.errorTextStrong }]}>Delete Account</Text>
      </Touchable>
      {actions.deleting === identity ? <Spinner size="small" color={palette.error} /> : null}
    </View>
  );
}

/**
 * Offers to make `address` the device's sign-in again and shows the message of the last try under
 * the button. The message comes from `actions`, so it outlives this component.
 */
function SwitchBack({
  email,
  address,
  actions,
  isRowBusy,
  isAdding,
}: IdentityFooterViewProps & { readonly address: string }) {
  const palette = usePalette();
  const { isSwitchingBack, switchBackMessage } = actions;
  // Switching back changes the device's sign-in, so it waits for an opening row, a deletion and an
  // account being added. `switchBack` checks again for all of these but the adding, which is held
  // off only here.
  const disabled = isSwitchingBack || isRowBusy || actions.deleting !== null || isAdding;
  return (
    <>
      <View style={styles.line}>
        <Touchable
          testID={`env-picker-switch-back-${email}`}
          accessibilityRole="button"
          accessibilityLabel={`Switch back to ${address}`}
          accessibilityHint="Makes this account the device’s sign-in again. Nothing is deleted."
          accessibilityState={{ disabled, busy: isSwitchingBack }}
          disabled={disabled}
          hitSlop={8}
          onPress={() => actions.switchBack(address)}
          style={disabled && styles.disabled}
        >
          <Text style={[typography.callout, { color: palette.primaryTextStrong }]}>
            {`Switch back to ${address}`}
          </Text>
        </Touchable>
        {isSwitchingBack ? <Spinner size="small" color={palette.primary} /> : null}
      </View>
      {switchBackMessage ? (
        <Text
          testID={`env-picker-switch-back-message-${email}`}
          aria-live="polite"
          style={[typography.caption1, { color: palette.errorTextStrong }]}
        >
          {switchBackMessage}
        </Text>
      ) : null}
    </>
  );
}

const styles = StyleSheet.create({
  block: { gap: spacing.sm, paddingHorizontal: spacing.lg, paddingVertical: spacing.xs },
  line: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm, minHeight: 32 },
  disabled: { opacity: 0.45 },
});
