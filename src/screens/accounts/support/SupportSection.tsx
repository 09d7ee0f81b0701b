// The support controls of the account list: the form that starts a session, then the customer's environments.
import { useState } from 'react';
import { StyleSheet, Text, TextInput, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { Spinner } from '../../../components/display/Spinner';
import { FRAMES_FIELD_INSIDE } from '../../../components/fields/SearchField';
import { useBusyHold } from '../../../components/hooks/useBusyHold';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { GroupedList, ThemedListRow } from '../../../components/lists/GroupedList';
import { SectionHeader } from '../../../components/lists/SectionHeader';
import { type AccountKey, accountKeyFor, environmentKeyFor } from '../../../config/environmentKeys';
import { healthColors, spacing, typography } from '../../../ground/theme/themeTokens';
import type { DiscoveredAccount } from '../../../services/accounts/records/accountLists';
import { useSupportSessionStore } from '../../../stores/auth/useSupportSessionStore';
import { type SupportSessionStart, useSupportSessionStart } from './useSupportSessionStart';

export interface SupportSectionProps {
  /**
   * Has to be built as `accountKeyFor(env, targetEmail)` builds it, since the rows find themselves
   * by comparing with that key.
   */
  readonly busyKey: AccountKey | null;
  readonly openAccountRow: (entry: DiscoveredAccount) => Promise<boolean>;
}

/**
 * Shared by the rows of both states. `as const` keeps the icon name a literal type, which a prop
 * that takes only known names needs.
 */
const EYE = { icon: 'eye-outline', iconBackground: healthColors.purple } as const;

/**
 * A running session comes before eligibility: with a session id and a target email the
 * environments are shown even if `eligible` has turned false. Without a session an eligible device
 * gets the form, and any other device gets nothing.
 */
export function SupportSection(props: SupportSectionProps) {
  const { eligible, sessionId, targetEmail } = useSupportSessionStore();
  // Outlives the form, which closes as the session starts: a session without environments still says so.
  const sessionStart = useSupportSessionStart();
  // Both values are needed, as the rows derive their account keys from the email.
  if (sessionId && targetEmail) return <CustomerEnvironments {...props} targetEmail={targetEmail} />;
  return eligible ? <SupportAccess {...sessionStart} /> : null;
}

/**
 * Lists what the session may open. Each row hands the customer's email on with its environment, so
 * the account opened is the customer's and not that of the engineer who is signed in.
 */
function CustomerEnvironments({
  busyKey,
  openAccountRow,
  targetEmail,
}: SupportSectionProps & { readonly targetEmail: string }) {
  // Empty between the start of the session and the end of discovery, because the session is stored
  // before its environments are. That is why an empty list shows a spinner and not a message that
  // nothing was found.
  const envs = useSupportSessionStore((state) => state.targetEnvs);
  return (
    <View>
      <SectionHeader title="Support Session" subtitle={`${targetEmail} — read only`} />
      <GroupedList>
        {envs.length === 0 ? (
          <ThemedListRow
            {...EYE}
            label="Finding environments…"
            sublabel={targetEmail}
            trailing={<Spinner size="small" />}
          />
        ) : (
          envs.map((env) => {
            // Serves both as React's key and for the busy comparison. The email is part of it, so
            // the same environment under another person's email is another account.
            const key = accountKeyFor(env, targetEmail);
            // Only the row being opened shows a spinner and ignores taps; the other rows stay
            // pressable.
            const isBusy = key === busyKey;
            return (
              <ThemedListRow
                key={key}
                {...EYE}
                label={env.name || environmentKeyFor(env)}
                sublabel="Open read-only"
                trailing={isBusy ? <Spinner size="small" /> : undefined}
                onPress={() => {
                  if (!isBusy) void openAccountRow({ env, authEmail: targetEmail });
                }}
              />
            );
          })
        )}
      </GroupedList>
    </View>
  );
}

/** Goes away with the session that it starts, and so forgets what was typed. */
function SupportAccess(sessionStart: SupportSessionStart) {
  // May be missing, and then the sublabel ends after "read-only" without naming an identity.
  const identity = useSupportSessionStore((state) => state.eligibleIdentity);
  // Switches between the row and the form. The error below stands outside that switch, so it stays
  // readable when the form has been closed.
  const [isOpen, setIsOpen] = useState(false);
  const palette = usePalette();
  // The hold follows the open form, not just a running start, so it also spans the time spent
  // typing.
  useBusyHold(isOpen);
  return (
    <View>
      <SectionHeader title="Support" />
      <GroupedList>
        {isOpen ? (
          <SupportForm {...sessionStart} onClose={() => setIsOpen(false)} />
        ) : (
          <ThemedListRow
            {...EYE}
            label="Support access"
            sublabel={`Open another account read-only${identity ? ` · as ${identity}` : ''}`}
            onPress={() => setIsOpen(true)}
          />
        )}
      </GroupedList>
      {sessionStart.error ? (
        <Text role="alert" style={[styles.error, { color: palette.errorTextStrong }]}>
          {sessionStart.error}
        </Text>
      ) : null}
    </View>
  );
}

/**
 * Adds closing to what the start hook provides. `error` comes along in the spread but is drawn by
 * the parent, not by the form.
 */
interface SupportFormProps extends SupportSessionStart {
  readonly onClose: () => void;
}

/**
 * The field and both buttons are locked while a start runs, so the address can't change and the
 * form can't be closed from here until the start has settled.
 */
function SupportForm({ start, starting, onClose }: SupportFormProps) {
  // Lives in the form, which unmounts on close, so cancelling and opening again begins with an
  // empty field.
  const [email, setEmail] = useState('');
  const palette = usePalette();
  // Spaces alone don't count: "  " leaves the button disabled. The trimming is only for this test,
  // and `start` receives the text as it was typed.
  const canStart = email.trim() !== '' && !starting;
  // The keyboard's submit key comes here without passing the button, so its `disabled` state is no
  // protection. The check stops an empty address or a second start by that way.
  const submit = () => {
    if (canStart) void start(email);
  };
  return (
    <View dataSet={FRAMES_FIELD_INSIDE} style={styles.form}>
      <Icon name="mail-outline" size={20} color={palette.textTertiaryStrong} />
      <TextInput
        value={email}
        onChangeText={setEmail}
        onSubmitEditing={submit}
        placeholder="User email"
        placeholderTextColor={palette.textTertiaryStrong}
        accessibilityLabel="User email to open read-only"
        autoCapitalize="none"
        autoCorrect={false}
        autoFocus
        keyboardType="email-address"
        editable={!starting}
        style={[styles.input, { color: palette.text }]}
      />
      <Touchable
        accessibilityRole="button"
        accessibilityLabel="Cancel support access"
        accessibilityState={{ disabled: starting }}
        disabled={starting}
        onPress={onClose}
        style={styles.button}
      >
        <Icon name="close" size={20} color={palette.textSecondary} />
      </Touchable>
      <Touchable
        testID="support-start"
        accessibilityRole="button"
        accessibilityLabel="Start support session"
        accessibilityState={{ disabled: !canStart, busy: starting }}
        disabled={!canStart}
        onPress={submit}
        style={styles.button}
      >
        {starting ? (
          <Spinner size="small" color={palette.primary} />
        ) : (
          <Icon
            name="arrow-forward"
            size={20}
            color={email.trim() ? palette.primary : palette.textTertiary}
          />
        )}
      </Touchable>
    </View>
  );
}

/**
 * The input takes the space left by the icon and the two 44-wide buttons. `minWidth: 0` lets it
 * shrink below its content's width, so a long address doesn't push the buttons out of the row.
 */
const styles = StyleSheet.create({
  form: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.xs,
    paddingLeft: spacing.md,
    minHeight: 50,
    // The card's own, for the focus ring.
    borderRadius: 14,
  },
  input: { ...typography.body, flex: 1, minWidth: 0, minHeight: 44, paddingHorizontal: spacing.sm },
  button: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  error: { ...typography.subhead, paddingHorizontal: spacing.lg, paddingBottom: spacing.sm },
});
