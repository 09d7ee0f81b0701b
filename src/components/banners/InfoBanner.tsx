// A row that tells something about what is on the screen, with an optional control of its own at its end.
import type { ReactNode } from 'react';
import { type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import {
  borderRadius,
  lightTheme,
  spacing,
  type ThemePalette,
  typography,
} from '../../ground/theme/themeTokens';
import { Icon } from '../icons/Icon';

export interface InfoBannerProps {
  readonly message: string;
  /**
   * Tested for truthiness, so null, undefined and an empty string alike leave out the second line.
   */
  readonly detail?: string | null;
  /** Spoken in place of message and detail. */
  readonly accessibilityLabel?: string;
  readonly style?: StyleProp<ViewStyle>;
  readonly theme?: ThemePalette;
  readonly testID?: string;
  readonly action?: ReactNode;
}

/**
 * The default label is built from message and detail, so both must stay ahead of it in the
 * parameter list. With message "Saved" and detail "On this device" it reads "Saved On this
 * device".
 */
export function InfoBanner({
  message,
  detail = null,
  accessibilityLabel = detail ? `${message} ${detail}` : message,
  style,
  theme = lightTheme,
  testID,
  action = null,
}: InfoBannerProps) {
  const content = (
    <>
      <Icon name="information-circle-outline" size={20} color={theme.primary} />
      <View style={styles.texts}>
        <Text style={[typography.footnote, { color: theme.text }]}>{message}</Text>
        {detail ? (
          <Text testID="info-banner-detail" style={[typography.caption1, { color: theme.textSecondary }]}>
            {detail}
          </Text>
        ) : null}
      </View>
    </>
  );
  // An accessible view is read as one element together with its children, so these props go on the
  // view around the text and not on one that holds the action as well. Otherwise the action could
  // not be reached by itself.
  const text = { accessible: true, role: 'note', accessibilityLabel } as const;
  const banner = [styles.row, styles.banner, { backgroundColor: theme.notificationBackground }, style];
  // With an action the text moves into an inner row that takes the remaining width. Without one
  // the banner itself carries the note role and label.
  return action ? (
    <View testID={testID} style={banner}>
      <View {...text} style={[styles.row, styles.texts]}>
        {content}
      </View>
      {action}
    </View>
  ) : (
    <View {...text} testID={testID} style={banner}>
      {content}
    </View>
  );
}

/**
 * minWidth 0 lets a long message shrink and wrap instead of pushing the action out of the row.
 */
const styles = StyleSheet.create({
  banner: { paddingHorizontal: spacing.md, paddingVertical: spacing.smd, borderRadius: borderRadius.smd },
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  texts: { flex: 1, minWidth: 0 },
});
