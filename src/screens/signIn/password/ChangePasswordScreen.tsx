// Sets a new password, with the current one or with the token of a reset link.
import { useNavigation, useRoute } from '@react-navigation/native';
import { useState } from 'react';
import { Alert, ScrollView, StyleSheet, Text, View } from 'react-native';
import { SafeAreaView } from 'react-native-safe-area-context';
import { Touchable } from '../../../components/buttons/Touchable';
import { Spinner } from '../../../components/display/Spinner';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { TABLET_FORM_STYLE } from '../../../ground/theme/layoutConstants';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import type { AuthParams } from '../../../routes/routes';
import { authService } from '../../../services/auth/authService';
import { PASSWORD_RULES } from '../../../shared/text/passwordRules';
import { PasswordField } from './PasswordField';
import { PasswordRules } from './PasswordRules';

const log = logger.child('ChangePasswordScreen');

/**
 * Draws what `useChangePassword` holds and keeps no state itself. The fields are controlled by
 * that hook, the rules read the same two texts, and the button receives the hook's result by
 * spreading it.
 */
export function ChangePasswordScreen() {
  const navigation = useNavigation();
  // The screen may be opened without any parameters, hence the `undefined`. The cast is not
  // checked at run time, so the token is read as optional.
  const params = useRoute().params as Partial<AuthParams['ChangePassword']> | undefined;
  // A token turns the screen into a reset: the field for the current password disappears and the
  // token is sent in its place.
  const form = useChangePassword(params?.token, navigation.goBack);
  const palette = usePalette();
  return (
    <SafeAreaView style={[styles.screen, { backgroundColor: palette.background }]}>
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.scroll}>
        <View style={[TABLET_FORM_STYLE, styles.form]}>
          <Touchable
            accessibilityRole="button"
            accessibilityLabel="Go back"
            onPress={navigation.goBack}
            style={styles.back}
          >
            <Icon name="chevron-back" size={24} color={palette.primaryTextStrong} />
          </Touchable>
          <Text accessibilityRole="header" style={[typography.title1, { color: palette.text }]}>
            Change Password
          </Text>
          {form.isReset ? null : (
            <PasswordField
              label="Current Password"
              testID="current-password"
              value={form.currentPassword}
              onChangeText={form.typeCurrent}
            />
          )}
          <PasswordField
            label="New Password"
            testID="new-password"
            value={form.newPassword}
            onChangeText={form.typeNew}
          />
          <PasswordField
            label="Confirm New Password"
            testID="confirm-password"
            value={form.confirmPassword}
            onChangeText={form.typeConfirmation}
          />
          <PasswordRules password={form.newPassword} confirmation={form.confirmPassword} />
          {form.errorText ? (
            <Text role="alert" style={[typography.subhead, { color: palette.errorTextStrong }]}>
              {form.errorText}
            </Text>
          ) : null}
          <SubmitButton {...form} />
        </View>
      </ScrollView>
    </SafeAreaView>
  );
}

/**
 * Holds the three texts, the running request and the last error. Whether the form may be sent is
 * worked out afresh on each render, so it cannot fall behind the texts.
 */
function useChangePassword(token: string | undefined, goBack: () => void) {
  const [currentPassword, setCurrentPassword] = useState('');
  const [newPassword, setNewPassword] = useState('');
  const [confirmPassword, setConfirmPassword] = useState('');
  const [submitting, setSubmitting] = useState(false);
  const [errorText, setErrorText] = useState<string | null>(null);

  // An empty token counts as none, and the current password is then asked for.
  const isReset = Boolean(token);
  // Three conditions together: the current password unless this is a reset, all shared password
  // rules, and an exact repetition. The repetition is compared as typed, so 'Abc' and 'abc' or a
  // trailing space do not match.
  const canSubmit =
    (isReset || currentPassword !== '') &&
    PASSWORD_RULES.every(({ test }) => test(newPassword)) &&
    confirmPassword === newPassword;

  // Wraps a setter so that an edit in any of the three fields also removes the error of the last
  // attempt, which no longer describes what is in the form.
  const typing = (setText: (text: string) => void) => (text: string) => {
    setErrorText(null);
    setText(text);
  };

  // Failures end up in `errorText` and are not thrown on, so the caller has nothing to catch.
  const submit = async () => {
    // Repeats the condition of the button, so the function does not depend on the button being
    // disabled to turn down an incomplete form.
    if (!canSubmit || submitting) return;
    setSubmitting(true);
    setErrorText(null);
    try {
      // Exactly one proof is sent with the new password: `{ token, newPassword }` for a reset,
      // otherwise `{ currentPassword, newPassword }`. The confirmation stays on the device, as it
      // was compared before.
      await authService.changePassword({
        ...(isReset ? { token } : { currentPassword }),
        newPassword,
      });
      // Leaving is tied to the OK button, so the screen stays in place until the user has answered
      // the message.
      Alert.alert('Success', 'Your password has been changed.', [{ text: 'OK', onPress: goBack }]);
    } catch (error) {
      // The error goes to the log as it was caught, while the user sees the text that
      // `errorMessage` makes of it. The passwords stay in the fields for another try.
      log.error('onPress', error);
      setErrorText(errorMessage(error, 'Failed to change password. Please try again.'));
    } finally {
      // Runs after success and failure alike. Without it a failed attempt would leave the spinner
      // turning and the button disabled.
      setSubmitting(false);
    }
  };

  return {
    isReset,
    currentPassword,
    newPassword,
    confirmPassword,
    typeCurrent: typing(setCurrentPassword),
    typeNew: typing(setNewPassword),
    typeConfirmation: typing(setConfirmPassword),
    canSubmit,
    submitting,
    errorText,
    // `void` discards the promise, so the button gets a handler that returns nothing.
    submit: () => void submit(),
  };
}

/**
 * Derived from the hook, so a change to what it returns reaches the button's props without a
 * second declaration.
 */
type Form = ReturnType<typeof useChangePassword>;

/**
 * Disabled covers two cases, an incomplete form and a running request. Just the second is also
 * marked busy and swaps the label for a spinner; the accessibility label stays the same in both.
 */
function SubmitButton({ canSubmit, submitting, submit }: Pick<Form, 'canSubmit' | 'submitting' | 'submit'>) {
  const palette = usePalette();
  const isEnabled = canSubmit && !submitting;
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel="Change password"
      accessibilityState={{ disabled: !isEnabled, busy: submitting }}
      disabled={!isEnabled}
      onPress={submit}
      style={[
        styles.submit,
        { backgroundColor: isEnabled ? palette.primaryFillStrong : palette.textQuaternary },
      ]}
    >
      {submitting ? (
        <Spinner color="#FFFFFF" />
      ) : (
        <Text style={[typography.headline, styles.submitLabel]}>Change Password</Text>
      )}
    </Touchable>
  );
}

/**
 * The back button keeps a pressable area of at least 44 by 44 around its 24-point icon. The
 * minimum height of the submit button holds its size when the spinner replaces the label.
 */
const styles = StyleSheet.create({
  screen: { flex: 1 },
  scroll: { padding: spacing.lg },
  form: { gap: spacing.md },
  back: { justifyContent: 'center', alignSelf: 'flex-start', minWidth: 44, minHeight: 44 },
  submit: { minHeight: 50, borderRadius: borderRadius.lg, alignItems: 'center', justifyContent: 'center' },
  submitLabel: { color: '#FFFFFF' },
});
