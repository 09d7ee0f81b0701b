// The body of every full-window wait: wordmark, what is going on, and a bar that shows how far it is, or pulses while
// nobody knows. The page animates the bar, so that it keeps moving while a database opens.
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { TABLET_FORM_STYLE } from '../../../ground/theme/layoutConstants';
import { spacing, typography } from '../../../ground/theme/themeTokens';

export interface LoadingProgressProps {
  /**
   * Left out or empty, it draws no header. It also names the bar for screen readers when there is
   * no message.
   */
  readonly title?: string;
  readonly message?: string;
  /** From 0 to 1; absent while unknown. */
  readonly fraction?: number;
  /** An empty bar that doesn't move. */
  readonly paused?: boolean;
  /**
   * Stands below the action. Line breaks in it are kept, which the sync screen uses for its
   * two-line hints.
   */
  readonly hint?: string;
  /**
   * Drawn between the bar and the hint; null leaves no gap, so a caller can pass its condition
   * straight in.
   */
  readonly action?: ReactNode;
  readonly testID?: string;
}

export function LoadingProgress(props: LoadingProgressProps) {
  // paused defaults to false, so a caller that gives neither it nor a fraction gets the pulsing
  // bar.
  const { title, message, fraction, paused = false, hint, action, testID } = props;
  const palette = usePalette();
  return (
    <View testID={testID} style={styles.screen}>
      <View style={[TABLET_FORM_STYLE, styles.content]}>
        <Text style={[styles.wordmark, { color: palette.text }]}>Vima</Text>
        {title ? (
          <Text accessibilityRole="header" style={[styles.title, { color: palette.text }]}>
            {title}
          </Text>
        ) : null}
        {message ? <Text style={[styles.message, { color: palette.textSecondary }]}>{message}</Text> : null}
        <View style={styles.progress}>
          <ProgressBar fraction={fraction} paused={paused} label={message ?? title ?? 'Loading'} />
          {fraction === undefined ? null : (
            <Text style={[styles.percent, { color: palette.textSecondary }]}>{percentText(fraction)}</Text>
          )}
        </View>
        {action ? <View style={styles.action}>{action}</View> : null}
        {hint ? <Text style={[styles.hint, { color: palette.textTertiaryStrong }]}>{hint}</Text> : null}
      </View>
    </View>
  );
}

/**
 * The fraction may be undefined but has to be passed, so the unknown state is handed on
 * deliberately. The label is required because a progress bar without a name tells a screen reader
 * nothing.
 */
interface ProgressBarProps {
  readonly fraction: number | undefined;
  readonly paused: boolean;
  readonly label: string;
}

function ProgressBar({ fraction, paused, label }: ProgressBarProps) {
  const palette = usePalette();
  // Settles which of three looks the bar gets. Paused gives 0 and so an empty, still bar, whatever
  // the fraction; a known 0.42 gives a width of 42%; undefined selects the pulse. The test further
  // down must be against undefined, because a fraction of 0 is known too and must not pulse.
  const known = paused ? 0 : fraction;
  return (
    <View
      role="progressbar"
      accessibilityLabel={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={fraction === undefined ? undefined : Math.round(fraction * 100)}
      style={[styles.track, { backgroundColor: palette.controlFill }]}
    >
      <View
        style={[
          styles.fill,
          { backgroundColor: palette.primary },
          known === undefined ? styles.pulse : { width: `${known * 100}%` },
        ]}
      />
    </View>
  );
}

/**
 * Rounds to whole percent: 0.456 becomes "46%". The caller leaves the text out while the fraction
 * is undefined, so this only sees numbers.
 */
function percentText(fraction: number): string {
  return `${Math.round(fraction * 100)}%`;
}

/**
 * The pulse lasts 1800 ms, and 55.6% of that is about 1000 ms for filling, which leaves some 800
 * ms for emptying. It scales a full-width fill from its left edge, and the track's hidden overflow
 * keeps the fill within the rounded ends. Tabular digits keep the percentage from shifting as its
 * digits change.
 */
const styles = StyleSheet.create({
  screen: { flex: 1, alignItems: 'center', justifyContent: 'center', padding: spacing.lg },
  content: { alignItems: 'center', width: '100%' },
  wordmark: { ...typography.heroTitle, marginBottom: spacing.lg },
  title: { ...typography.title2, textAlign: 'center', marginBottom: spacing.sm },
  message: { ...typography.body, textAlign: 'center' },
  progress: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.smd,
    width: '80%',
    maxWidth: 400,
    marginVertical: spacing.lg,
  },
  track: { flex: 1, height: 6, borderRadius: 3, overflow: 'hidden' },
  fill: { height: '100%', borderRadius: 3 },
  percent: { ...typography.footnote, fontVariant: ['tabular-nums'] },
  action: { alignSelf: 'stretch' },
  hint: { ...typography.subhead, textAlign: 'center', marginTop: spacing.md },
  /** A second to full, a little less back to empty. */
  pulse: {
    width: '100%',
    transformOrigin: 'left',
    animationKeyframes: [
      {
        '0%': { transform: 'scaleX(0)' },
        '55.6%': { transform: 'scaleX(1)' },
        '100%': { transform: 'scaleX(0)' },
      },
    ],
    animationDuration: '1800ms',
    animationIterationCount: 'infinite',
    animationTimingFunction: 'ease-in-out',
  },
});
