// Turns a failure to draw anything below it into a screen that can be left again, and reports it once.
import { Component, type ErrorInfo, type ReactNode } from 'react';
import { ScrollView, StyleSheet, Text } from 'react-native';
import { Touchable } from '../../components/buttons/Touchable';
import { errorMessage } from '../../ground/logger/errorMessage';
import { errorReporter } from '../../ground/reporting/errorReporter';
import { borderRadius, lightTheme, spacing, typography } from '../../ground/theme/themeTokens';

interface BoundaryState {
  readonly hasError: boolean;
  readonly errorMessage: string;
  readonly componentStack: string;
}

/**
 * The starting state and also what "Try again" goes back to. It names every field, because
 * `setState` merges and would keep the old value of one left out.
 */
const NO_ERROR: BoundaryState = { hasError: false, errorMessage: '', componentStack: '' };

/**
 * A class, because React offers the two error methods below to class components only. It catches
 * what is thrown while its children render or run their lifecycles and effects, but not errors
 * from event handlers or from asynchronous code such as timers.
 */
export class RootErrorBoundary extends Component<{ readonly children?: ReactNode }, BoundaryState> {
  override state = NO_ERROR;

  /**
   * Runs while React is still rendering, so it must stay free of side effects; the report waits
   * for `componentDidCatch`. The returned part is merged into the state and leaves
   * `componentStack` alone.
   */
  static getDerivedStateFromError(error: unknown): Partial<BoundaryState> {
    return { hasError: true, errorMessage: errorMessage(error) };
  }

  /**
   * Called once the fallback is committed, with the component stack that
   * `getDerivedStateFromError` doesn't get.
   */
  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo): void {
    this.setState({ componentStack: componentStack ?? '' });
    const extras = { componentStack: componentStack ?? '' };
    const tags = { errorBoundary: 'RootErrorBoundary' };
    // Anything can be thrown in JavaScript. An `Error` goes out as an exception with its own
    // stack; something else, such as `throw 'x'`, goes out as the fatal message "x".
    if (error instanceof Error) errorReporter.captureException(error, extras, undefined, tags);
    else errorReporter.captureMessage(String(error), 'fatal', extras, undefined, tags);
  }

  override render(): ReactNode {
    // "Try again" resets the state, so the children are mounted afresh and their former local
    // state is gone. If they throw again, this screen returns and the new failure is reported as
    // well.
    if (!this.state.hasError) return this.props.children;
    return (
      <ScrollView style={styles.screen} contentContainerStyle={styles.content}>
        <Text accessibilityRole="header" style={styles.title}>
          Something went wrong
        </Text>
        <Text role="alert" style={styles.text}>
          An unexpected error occurred. The issue has been reported automatically.
        </Text>
        <Touchable
          accessibilityRole="button"
          accessibilityLabel="Try again"
          onPress={() => this.setState(NO_ERROR)}
          style={styles.button}
        >
          <Text style={styles.buttonLabel}>Try Again</Text>
        </Touchable>
      </ScrollView>
    );
  }
}

/**
 * Uses fixed light colours, since a class can't call the palette hook. The fallback thus looks the
 * same in every theme.
 */
const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: lightTheme.background },
  content: {
    flexGrow: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.md,
    padding: spacing.lg,
  },
  title: { ...typography.title2, color: lightTheme.text, textAlign: 'center' },
  text: { ...typography.body, color: lightTheme.textSecondary, textAlign: 'center', maxWidth: 420 },
  button: {
    minHeight: 44,
    paddingHorizontal: spacing.lg,
    borderRadius: borderRadius.smd,
    justifyContent: 'center',
    backgroundColor: lightTheme.primaryFillStrong,
  },
  buttonLabel: { ...typography.headline, color: lightTheme.surface },
});
