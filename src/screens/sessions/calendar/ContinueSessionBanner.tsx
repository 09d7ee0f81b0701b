// Along the bottom of the calendar while a session runs: the way back to it.
import { isToday, parseISO } from 'date-fns';
import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Touchable } from '../../../components/buttons/Touchable';
import { Icon } from '../../../components/icons/Icon';
import { formatDate } from '../../../ground/dates/formatDates';
import { spacing, type ThemePalette, typography } from '../../../ground/theme/themeTokens';
import type { Session } from '../../../services/sessions/list/Session';
import { sessionDisplayName } from './sessionDisplayName';

export interface ContinueSessionBannerProps {
  readonly session: Session;
  readonly theme: ThemePalette;
  /**
   * Gets only the id, so the receiver has to look up the session by itself.
   */
  readonly onPress: (sessionId: string) => void;
}

/**
 * The day is added to the name only when the session didn't start today, by the clock and time
 * zone of the device. One begun at 23:30 and still running after midnight gets its date with the
 * next render; nothing here renders again at midnight by itself.
 */
export function ContinueSessionBanner({ session, theme, onPress }: ContinueSessionBannerProps) {
  // The inset is added to the padding and not to a margin, so the background reaches the edge of
  // the screen while the text stays clear of the system's own controls. Where the inset is 0 the
  // padding is the same above and below.
  const { bottom } = useSafeAreaInsets();
  return (
    <Touchable
      testID="continue-session-banner"
      accessibilityRole="button"
      onPress={() => onPress(session.id)}
      style={[
        styles.banner,
        {
          paddingBottom: spacing.sm + bottom,
          backgroundColor: theme.surface,
          borderTopColor: theme.separator,
        },
      ]}
    >
      <View style={styles.texts}>
        <Text style={[typography.callout, { color: theme.primaryTextStrong }]}>Continue session</Text>
        <Text numberOfLines={1} style={[typography.caption1, { color: theme.textSecondary }]}>
          {isToday(parseISO(session.startDate))
            ? sessionDisplayName(session)
            : `${sessionDisplayName(session)} · ${formatDate(session.startDate, 'EEEE, MMM d')}`}
        </Text>
      </View>
      <View style={[styles.ring, { borderColor: theme.statusInProgress }]}>
        <Icon name="arrow-forward" size={14} color={theme.statusInProgress} />
      </View>
    </Touchable>
  );
}

/**
 * `flex: 1` with `minWidth: 0` lets the texts shrink below their natural width, so a long name is
 * cut to one line and doesn't push the ring out. The ring is a circle because its radius, 12, is
 * half its side.
 */
const styles = StyleSheet.create({
  banner: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.smd,
    paddingTop: spacing.sm,
    paddingHorizontal: spacing.md,
    borderTopWidth: StyleSheet.hairlineWidth,
  },
  texts: { flex: 1, minWidth: 0 },
  ring: {
    width: 24,
    height: 24,
    borderRadius: 12,
    borderWidth: 1.5,
    alignItems: 'center',
    justifyContent: 'center',
  },
});
