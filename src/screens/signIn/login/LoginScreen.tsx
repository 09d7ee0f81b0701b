// The first screen of a signed-out user. The store signs in, and what it then holds decides which screen follows: this one
// never navigates.
import { useEffect } from 'react';
import { ScrollView, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { SafeAreaView } from 'react-native-safe-area-context';
import { InfoBanner } from '../../../components/banners/InfoBanner';
import { PrimaryActionButton } from '../../../components/buttons/PrimaryActionButton';
import { KeyboardAvoidingContainer } from '../../../components/fields/KeyboardAvoidingContainer';
import { usePalette } from '../../../components/hooks/usePalette';
import { isDesktopWindow } from '../../../ground/platform/isDesktopWindow';
import { TABLET_FORM_STYLE } from '../../../ground/theme/layoutConstants';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { biometryIconName, biometryLabel } from '../../../services/auth/unlock/biometryTexts';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { LoginNetworkBadge } from '../network/LoginNetworkBadge';
import { OutlinedButton } from '../OutlinedButton';
import { BiometricChoiceRow } from './BiometricChoiceRow';
import { LoginBuildInfo } from './LoginBuildInfo';
import { LoginErrorArea } from './LoginErrorArea';
import { LoginHelp } from './LoginHelp';
import { LoginWaveform } from './LoginWaveform';
import { useBiometricChoice } from './useBiometricChoice';
import { useProviderSignIn } from './useProviderSignIn';

/** Of the form without its help and the band below it, about. */
const COLLAPSED_HEIGHT = 480;
/** Of the free height, so that a tall window isn't all empty below the form. */
const UPPER_PART = 0.4;

const BROWSER_TEXT =
  'A browser can’t keep your learners’ data safely. To work with it, sign in with the Vima desktop app.';

/**
 * Puts the form together and passes state between its hooks: the biometric choice feeds the
 * provider sign-in, and whether that was attempted tells the error area if it must announce the
 * error itself.
 */
export function LoginScreen() {
  const isLoading = useAuthStore((state) => state.isLoading);
  const biometryType = useAuthStore((state) => state.biometryType);
  const isBiometricEnabled = useAuthStore((state) => state.isBiometricEnabled);
  const palette = usePalette();
  // Shared with `BiometricChoiceRow` below, so the switch on show and the decision made at sign-in
  // rest on the same state.
  const choice = useBiometricChoice();
  // True only if a successful sign-in should also switch biometrics on: the switch is on, the
  // device has biometry, and it isn't enabled yet. Once it is enabled this turns false, and later
  // sign-ins leave the setting alone.
  const wantsBiometrics = choice.isOn && biometryType !== null && !isBiometricEnabled;
  // `start` keeps the `wantsBiometrics` of the render it was pressed in. `wasAttempted` covers
  // provider sign-ins only, so an error from a biometric attempt is still announced by the error
  // area if no provider attempt came before it.
  const { start, isBusy, wasAttempted } = useProviderSignIn(wantsBiometrics);
  useAutomaticBiometricSignIn();

  const { height } = useWindowDimensions();
  // A window 880 high leaves 400 free, and 0.4 of that puts 160 above the form. At 500 it would be
  // just 8, and below 480 negative, so `spacing.xxxl` is the floor. The height comes from a hook,
  // so the padding follows resizing and rotation.
  const paddingTop = Math.max(spacing.xxxl, UPPER_PART * (height - COLLAPSED_HEIGHT));

  // `isLoading` is the store's own state and `isBusy` that of the attempt started here. Either one
  // holds back the sign-in buttons and the biometric switch, so no second way in can be started
  // meanwhile.
  const isBlocked = isLoading || isBusy;
  const biometry = biometryLabel(biometryType);
  return (
    <KeyboardAvoidingContainer style={[styles.screen, { backgroundColor: palette.background }]}>
      <SafeAreaView style={styles.screen}>
        <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.scroll}>
          <View testID="login-form" style={[TABLET_FORM_STYLE, styles.form, { paddingTop }]}>
            <Text
              testID="login-title"
              accessibilityRole="header"
              style={[styles.title, { color: palette.text }]}
            >
              Welcome
            </Text>
            <Text testID="login-subtitle" style={[styles.subtitle, { color: palette.textSecondary }]}>
              Sign in with the work email your organization has on file for you.
            </Text>
            {isDesktopWindow() ? null : (
              <InfoBanner message={BROWSER_TEXT} theme={palette} style={styles.notice} />
            )}
            <LoginErrorArea isAnnounced={!wasAttempted} />
            <View style={styles.actions}>
              <PrimaryActionButton
                testID="login-auth0-button"
                label="Sign In"
                accessibilityLabel="Sign in with Brevan"
                accessibilityHint="Double tap to sign in"
                loading={isBlocked}
                onPress={() => void start({})}
              />
              <OutlinedButton
                testID="login-auth0-signup-button"
                label="Create Account"
                accessibilityLabel="Create an account"
                accessibilityHint="Double tap to create a new Brevan account"
                disabled={isBlocked}
                onPress={() => void start({ signUp: true })}
              />
              {isBiometricEnabled ? (
                <OutlinedButton
                  label={`Sign in with ${biometry}`}
                  icon={biometryIconName(biometryType)}
                  accessibilityHint={`Double tap to sign in using ${biometry}`}
                  disabled={isBlocked}
                  onPress={signInWithBiometrics}
                />
              ) : null}
            </View>
            <BiometricChoiceRow choice={choice} disabled={isBlocked} />
            <LoginNetworkBadge />
            <LoginHelp />
            <LoginBuildInfo />
          </View>
          <LoginWaveform />
        </ScrollView>
      </SafeAreaView>
    </KeyboardAvoidingContainer>
  );
}

/**
 * Reads the actions from the store at the press, so it needs no hook and can live outside the
 * component. The old error goes first, lest it stand there during the new attempt. The result
 * isn't awaited here.
 */
function signInWithBiometrics(): void {
  const { clearError, loginWithBiometric } = useAuthStore.getState();
  clearError();
  void loginWithBiometric();
}

/** Once in a run of the app, until the store allows it again. */
function useAutomaticBiometricSignIn(): void {
  // Yields a single boolean. If the biometry type becomes known only after the first render, this
  // turns true then and the effect below runs late instead of not at all.
  const isDue = useAuthStore(
    (state) =>
      state.isBiometricEnabled && state.biometryType !== null && !state.hasAttemptedBiometricAutoLogin,
  );
  useEffect(() => {
    if (!isDue) return;
    const { markBiometricAutoLoginAttempted, loginWithBiometric } = useAuthStore.getState();
    // Marked before the sign-in starts, not after it ends. The mark lives in the store and
    // outlasts this component, so a screen mounted again while the attempt runs, or after it
    // failed, doesn't prompt a second time.
    markBiometricAutoLoginAttempted();
    void loginWithBiometric();
  }, [isDue]);
}

/**
 * `flexGrow` makes the content at least as tall as the window, and `space-between` then pushes the
 * waveform to the bottom. Content taller than the window simply scrolls.
 */
const styles = StyleSheet.create({
  screen: { flex: 1 },
  scroll: { flexGrow: 1, justifyContent: 'space-between' },
  form: { paddingHorizontal: spacing.lg },
  title: { ...typography.heroTitle, textAlign: 'center' },
  subtitle: { ...typography.body, textAlign: 'center', marginTop: spacing.sm, marginBottom: spacing.lg },
  notice: { marginBottom: spacing.md },
  actions: { gap: spacing.smd },
});
