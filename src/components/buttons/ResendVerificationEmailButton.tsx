// Sends the link again by which an e-mail address is verified, and says what came of it.
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { spacing, typography } from '../../ground/theme/themeTokens';
import {
  type ResendOutcome,
  resendEmailLabel,
  resendOutcomeMessage,
} from '../../services/auth/identity/emailVerificationTexts';
import { resendVerificationEmail } from '../../services/auth/identity/resendVerificationEmail';
import { usePalette } from '../hooks/usePalette';
import { Touchable } from './Touchable';

export interface ResendVerificationEmailButtonProps {
  /**
   * Used just for wording the outcome. The sending call is given no address.
   */
  readonly email: string | null;
  readonly align?: 'center' | 'start';
}

export function ResendVerificationEmailButton({
  email,
  align = 'center',
}: ResendVerificationEmailButtonProps) {
  // One value holds both progress and outcome, so an old result can't be shown while a new attempt
  // runs. It goes from idle to sending to an outcome, and from an outcome back to sending on the
  // next press.
  const [state, setState] = useState<'idle' | 'sending' | ResendOutcome>('idle');
  const palette = usePalette();
  const isSending = state === 'sending';
  // Setting "sending" first disables the button for as long as the call runs. The resolved outcome
  // is what ends that state, so a failure has to arrive as an outcome too for its message to be
  // shown.
  const send = async () => {
    setState('sending');
    setState(await resendVerificationEmail());
  };
  // The press handler discards the promise because nothing waits for it; the result comes back
  // through the state. The result text is a polite live region, so a screen reader can report it
  // without interrupting.
  return (
    <View testID="resend-verification-email" style={align === 'start' ? styles.start : styles.center}>
      <Touchable
        testID="resend-verification-email-button"
        accessibilityRole="button"
        accessibilityLabel={resendEmailLabel}
        accessibilityState={{ disabled: isSending, busy: isSending }}
        disabled={isSending}
        onPress={() => void send()}
        style={[styles.button, isSending && styles.sending]}
      >
        <Text style={[typography.callout, { color: palette.primaryTextStrong }]}>{resendEmailLabel}</Text>
      </Touchable>
      {state === 'idle' || isSending ? null : (
        <Text
          testID="resend-verification-email-result"
          aria-live="polite"
          style={[
            typography.caption1,
            { color: palette.textSecondary, textAlign: align === 'start' ? 'left' : 'center' },
          ]}
        >
          {resendOutcomeMessage(state, email)}
        </Text>
      )}
    </View>
  );
}

/**
 * The button is bare text, so the minimum height of 44 is what gives it a comfortable area to
 * press.
 */
const styles = StyleSheet.create({
  center: { alignItems: 'center', gap: spacing.xs },
  start: { alignItems: 'flex-start', gap: spacing.xs },
  button: { justifyContent: 'center', minHeight: 44 },
  sending: { opacity: 0.5 },
});
