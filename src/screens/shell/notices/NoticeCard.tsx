// The look that notices about the account's data share: a faint red card, and bordered buttons in it.
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { Spinner } from '../../../components/display/Spinner';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';

/** About 9 % opacity, appended to a hexadecimal colour. */
const TINT_ALPHA = '18';

export interface NoticeCardProps {
  readonly testID: string;
  readonly title: string;
  /**
   * Stands below the heading with the card's own gap, so callers needn't add space between texts
   * and buttons.
   */
  readonly children?: ReactNode;
}

/**
 * The card's background joins palette.error and TINT_ALPHA as strings, so the palette's colour
 * must have the form #RRGGBB. The result is #RRGGBB18, and hexadecimal 18 is 24 of 255.
 */
export function NoticeCard({ testID, title, children }: NoticeCardProps) {
  const palette = usePalette();
  return (
    <View
      testID={testID}
      role="alert"
      style={[styles.card, { backgroundColor: `${palette.error}${TINT_ALPHA}` }]}
    >
      <View style={styles.heading}>
        <Icon name="warning-outline" size={18} color={palette.error} />
        <Text accessibilityRole="header" style={[styles.title, { color: palette.errorTextStrong }]}>
          {title}
        </Text>
      </View>
      {children}
    </View>
  );
}

/**
 * testID does more than mark the text for tests: with one, the text is a live region whose changes
 * are read out politely; without one, it is plain text that isn't announced.
 */
export function NoticeText({ testID, children }: { readonly testID?: string; readonly children: string }) {
  const palette = usePalette();
  return (
    <Text
      testID={testID}
      aria-live={testID ? 'polite' : undefined}
      style={[styles.text, { color: palette.text }]}
    >
      {children}
    </Text>
  );
}

export interface NoticeButtonProps {
  readonly label: string;
  /**
   * An async function fits too, but its promise isn't awaited here, so it has to deal with its own
   * failures.
   */
  readonly onPress: () => void;
  readonly busy?: boolean;
  /**
   * Extra words for screen readers; they aren't drawn.
   */
  readonly hint?: string;
  readonly testID?: string;
}

/**
 * While busy, the button refuses presses and shows a spinner in place of its label. The
 * accessibility label stays, so a screen reader can still name the button when its text is gone,
 * and hears of the busy state as well.
 */
export function NoticeButton({ label, onPress, busy = false, hint, testID }: NoticeButtonProps) {
  const palette = usePalette();
  return (
    <Touchable
      testID={testID}
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityHint={hint}
      accessibilityState={{ disabled: busy, busy }}
      disabled={busy}
      onPress={onPress}
      style={[styles.button, { borderColor: palette.error }]}
    >
      {busy ? (
        <Spinner size="small" color={palette.error} />
      ) : (
        <Text style={[styles.buttonLabel, { color: palette.errorTextStrong }]}>{label}</Text>
      )}
    </Touchable>
  );
}

/**
 * minHeight gives the button a touch height of at least 44 and helps it keep its size when the
 * spinner replaces the label. flex: 1 makes a long title wrap beside the icon.
 */
const styles = StyleSheet.create({
  card: { alignSelf: 'stretch', gap: spacing.sm, padding: spacing.md, borderRadius: borderRadius.smd },
  heading: { flexDirection: 'row', gap: spacing.sm },
  title: { ...typography.callout, flex: 1 },
  text: typography.subhead,
  button: {
    minHeight: 44,
    paddingHorizontal: spacing.md,
    borderWidth: 1,
    borderRadius: borderRadius.smd,
    alignItems: 'center',
    justifyContent: 'center',
  },
  buttonLabel: typography.callout,
});
