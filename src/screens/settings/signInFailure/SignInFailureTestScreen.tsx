// A tool for staff: lists the ways to break this device's sign-in, and says under each how the sync coped.
import { Fragment, useState } from 'react';
import { Alert, StyleSheet, Text, View } from 'react-native';
import { Spinner } from '../../../components/display/Spinner';
import { usePalette } from '../../../components/hooks/usePalette';
import { GroupedList, ThemedListRow } from '../../../components/lists/GroupedList';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { auth0Service } from '../../../services/auth/provider/auth0Service';
import { SettingsNote } from '../SettingsNote';
import { SettingsPage } from '../SettingsPage';
import { runSignInFailureTest, type SignInTestOutcome } from './runSignInFailureTest';
import { SIGN_IN_FAILURE_MODES, type SignInFailureMode } from './signInFailureModes';

/**
 * What to show under one row. There is a single result for the whole screen, so starting another
 * test replaces the text of the one before.
 */
interface TestResult {
  /**
   * Matched against each mode's id to find the row that the result belongs under.
   */
  readonly modeId: string;
  /**
   * Adds 'running' to the tones that a finished test can have. It brings up the spinner and locks
   * the rows.
   */
  readonly tone: SignInTestOutcome['tone'] | 'running';
  readonly text: string;
}

export function SignInFailureTestScreen() {
  const [result, setResult] = useState<TestResult | null>(null);
  // Asked once, when the screen mounts. If the answer is false, the modes with a `plant` function
  // are left out, and of the four present modes just 'clear-credentials' stays, because clearing
  // needs nothing planted.
  const [canPlant] = useState(() => auth0Service.canRepointCredentialSlot());
  // Disables every row, not just the pressed one, so that two tests can't change the same stored
  // sign-in at once.
  const isRunning = result?.tone === 'running';

  const run = async (mode: SignInFailureMode) => {
    // Set before the first await, so the rows lock and the spinner shows while the test is under
    // way.
    setResult({ modeId: mode.id, tone: 'running', text: 'Breaking the sign-in, then syncing…' });
    // The outcome brings `tone` and `text`, which end the running state. This counts on
    // `runSignInFailureTest` turning its failures into outcomes: a rejection would leave the tone
    // at 'running' and the rows disabled.
    setResult({ modeId: mode.id, ...(await runSignInFailureTest(mode)) });
  };
  // Nothing is broken until the destructive button is pressed; Cancel has no handler and leaves
  // everything as it was.
  const ask = (mode: SignInFailureMode) =>
    Alert.alert(`${mode.title}?`, mode.expected, [
      { text: 'Cancel', style: 'cancel' },
      { text: 'Break sign-in', style: 'destructive', onPress: () => void run(mode) },
    ]);

  return (
    <SettingsPage title="Test sign-in failures" testID="sign-in-failure-test-screen">
      <SettingsNote text="Each option breaks the sign-in on this device only, then runs a sync. Your local data is never deleted." />
      <GroupedList separatorInset={spacing.md}>
        {SIGN_IN_FAILURE_MODES.filter(({ plant }) => canPlant || !plant).map((mode) => (
          <Fragment key={mode.id}>
            <ThemedListRow
              testID={`sign-in-failure-${mode.id}`}
              label={mode.title}
              sublabel={mode.expected}
              sublabelNumberOfLines={0}
              accessibilityLabel={`${mode.title}. ${mode.expected}`}
              disabled={isRunning}
              onPress={() => ask(mode)}
            />
            {result?.modeId === mode.id ? <ResultLine result={result} /> : null}
          </Fragment>
        ))}
      </GroupedList>
    </SettingsPage>
  );
}

/**
 * Colours just a failed outcome as an error; 'running' and 'done' share the secondary colour. The
 * live region lets a screen reader announce the text when it changes from running to the outcome.
 */
function ResultLine({ result }: { readonly result: TestResult }) {
  const palette = usePalette();
  return (
    <View style={styles.result}>
      {result.tone === 'running' ? <Spinner size="small" color={palette.primary} /> : null}
      <Text
        aria-live="polite"
        style={[
          styles.resultText,
          { color: result.tone === 'failed' ? palette.errorTextStrong : palette.textSecondary },
        ]}
      >
        {result.text}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  result: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.md,
    paddingBottom: spacing.smd,
  },
  resultText: { ...typography.caption1, flex: 1 },
});
