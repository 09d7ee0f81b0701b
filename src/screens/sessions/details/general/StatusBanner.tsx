// The status of the session in its colour, across a phone-sized window.
import { StyleSheet, Text, View } from 'react-native';
import { Spinner } from '../../../../components/display/Spinner';
import { Icon } from '../../../../components/icons/Icon';
import {
  getSessionStatusColor,
  getSessionStatusIcon,
  getSessionStatusOpacity,
  readableStatusColor,
} from '../../../../components/icons/sessionStatusDisplay';
import { borderRadius, lightTheme, spacing, typography } from '../../../../ground/theme/themeTokens';
import type { SessionStatus } from '../../../../shared/sessions/sessionStatusTypes';

export interface StatusBannerProps {
  readonly status: SessionStatus;
  readonly text: string;
  /** The server is at work on the session. */
  readonly isBusy: boolean;
}

/**
 * One fixed white for the icon, the spinner and the text, whatever the theme.
 */
const ON_COLOR = '#FFFFFF';

export function StatusBanner({ status, text, isBusy }: StatusBannerProps) {
  // Always worked out with the light theme, even when another palette is active. The white on top
  // doesn't follow the theme, so the background doesn't either.
  const backgroundColor = readableStatusColor(getSessionStatusColor(status), lightTheme);
  // The opacity lies on a wrapper around the symbol alone, so a status with a faded icon keeps its
  // text at full strength. A busy session swaps the icon for a spinner but keeps its text and
  // background.
  return (
    <View style={[styles.banner, { backgroundColor }]}>
      <View style={{ opacity: getSessionStatusOpacity(status) }}>
        {isBusy ? (
          <Spinner size="small" color={ON_COLOR} />
        ) : (
          <Icon name={getSessionStatusIcon(status)} size={18} color={ON_COLOR} />
        )}
      </View>
      <Text style={styles.text}>{text}</Text>
    </View>
  );
}

/**
 * A minimum height instead of a fixed one lets the banner grow when the text wraps or the font is
 * enlarged.
 */
const styles = StyleSheet.create({
  banner: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.sm,
    minHeight: 40,
    marginHorizontal: spacing.md,
    marginBottom: spacing.smd,
    borderRadius: borderRadius.smd,
  },
  text: { ...typography.callout, color: ON_COLOR },
});
