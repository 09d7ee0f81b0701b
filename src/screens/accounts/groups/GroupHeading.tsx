/*
 * Draws the line above a person's accounts, with their e-mail on the left and, if the caller
 * passes `signOut`, a button on the right. It keeps no state: the caller decides whether the
 * button exists, whether it can be pressed and which reason is spoken. An empty e-mail is replaced
 * by a general label in the visible text.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';

/**
 * Shared with the delete button in the footer, so that both blocked actions give a screen reader
 * the same reason.
 */
export const UNSYNCED_HINT = 'Unavailable until this account’s changes have synced';

export interface GroupHeadingProps {
  readonly email: string;
  /** Absent where people are not signed out. */
  readonly signOut?: {
    readonly onPress: () => void;
    readonly disabled: boolean;
    /**
     * Only adds the spoken hint. It doesn't block the button, so the caller must also set
     * `disabled`.
     */
    readonly hasUnsynced: boolean;
  };
}

/** Whose accounts follow, and the way to sign that person out of all of them. */
export function GroupHeading({ email, signOut }: GroupHeadingProps) {
  const palette = usePalette();
  return (
    <View style={styles.row}>
      <Text
        accessibilityRole="header"
        numberOfLines={1}
        style={[styles.email, { color: palette.textSecondary }]}
      >
        {email || 'Signed-in account'}
      </Text>
      {signOut ? (
        <Touchable
          testID={`env-picker-signout-${email}`}
          accessibilityRole="button"
          accessibilityLabel={`Sign out ${email}`}
          accessibilityHint={signOut.hasUnsynced ? UNSYNCED_HINT : undefined}
          accessibilityState={{ disabled: signOut.disabled }}
          disabled={signOut.disabled}
          hitSlop={8}
          onPress={signOut.onPress}
          style={signOut.disabled && styles.disabled}
        >
          <Text style={[typography.callout, { color: palette.errorTextStrong }]}>Sign out</Text>
        </Touchable>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: spacing.md,
    minHeight: 32,
    paddingHorizontal: spacing.lg,
    paddingTop: spacing.sm,
  },
  email: { ...typography.footnote, flexShrink: 1 },
  disabled: { opacity: 0.45 },
});
