// Who is signed in, and the way to share feedback.
import { StyleSheet, Text, View } from 'react-native';
import {
  FEEDBACK_BUTTON_ICON,
  SHARE_FEEDBACK_BUTTON_PROPS,
  useShareFeedbackButton,
} from '../../components/modals/feedbackHost';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { RailButton } from './RailButton';
import type { SideRailPalette } from './sideRailPalettes';

export interface RailUserProps {
  /**
   * Stacks the avatar above the button and leaves the texts out; the initials then are the one
   * visible sign of who is signed in.
   */
  readonly isCollapsed: boolean;
  readonly palette: SideRailPalette;
}

/**
 * Without a name and an email the avatar and the texts are left out, and the feedback button
 * stands alone.
 */
export function RailUser({ isCollapsed, palette }: RailUserProps) {
  // Missing values become empty strings, so that the joining, the comparison and the initials
  // below need no null checks.
  const firstName = useAuthStore((state) => state.userFirstName) ?? '';
  const lastName = useAuthStore((state) => state.userLastName) ?? '';
  const email = useAuthStore((state) => state.userEmail) ?? '';
  const { onPress, isCapturing } = useShareFeedbackButton();
  // Dropping empty parts avoids a stray space: an empty first name with "Park" gives "Park", not "
  // Park". With both empty the email takes the place of the name, and the second line is then left
  // out because it would repeat the first.
  const name = [firstName, lastName].filter(Boolean).join(' ') || email;
  return (
    <View style={[styles.foot, isCollapsed && styles.collapsed, { borderTopColor: palette.separator }]}>
      {name ? (
        <>
          <View aria-hidden style={[styles.avatar, { backgroundColor: palette.accent }]}>
            <Text allowFontScaling={false} style={[styles.initials, { color: palette.selected }]}>
              {initialsOf(firstName, lastName, email)}
            </Text>
          </View>
          {isCollapsed ? null : (
            <View style={styles.texts}>
              <Text numberOfLines={1} style={[styles.name, { color: palette.userName }]}>
                {name}
              </Text>
              {email && email !== name ? (
                <Text numberOfLines={1} style={[styles.email, { color: palette.userEmail }]}>
                  {email}
                </Text>
              ) : null}
            </View>
          )}
        </>
      ) : null}
      <RailButton
        icon={FEEDBACK_BUTTON_ICON}
        accessibilityLabel={SHARE_FEEDBACK_BUTTON_PROPS.accessibilityLabel}
        accessibilityHint={SHARE_FEEDBACK_BUTTON_PROPS.accessibilityHint}
        busy={isCapturing}
        showsSpinner
        palette={palette}
        onPress={() => void onPress()}
      />
    </View>
  );
}

/**
 * The plus binds tighter than the ||, so the email counts only when both names give no letter.
 * "Ann" and "Lee" give "AL", "Ann" alone gives "A", and no names with "kim@…" give "K". The
 * question mark is reached when a name consists of spaces: it passes as a name above, but trims to
 * nothing here.
 */
function initialsOf(firstName: string, lastName: string, email: string): string {
  const initials = firstLetter(firstName) + firstLetter(lastName) || firstLetter(email) || '?';
  return initials.toUpperCase();
}

/**
 * Spreading splits the text by code points, so a character outside the basic plane stays whole,
 * where text[0] would give half of it. Empty text has no first element and gives an empty string.
 */
const firstLetter = (text: string) => [...text.trim()][0] ?? '';

/**
 * The avatar's radius is half its width of 26, which makes it a circle. Its size is fixed, which
 * is why the initials don't follow the user's font scaling.
 */
const styles = StyleSheet.create({
  foot: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    marginTop: 8,
    paddingTop: 12,
    borderTopWidth: StyleSheet.hairlineWidth,
  },
  collapsed: { flexDirection: 'column' },
  avatar: { width: 26, height: 26, borderRadius: 13, alignItems: 'center', justifyContent: 'center' },
  initials: { fontSize: 11, lineHeight: 14, fontWeight: '700' },
  texts: { flex: 1, minWidth: 0 },
  name: { fontSize: 13, lineHeight: 17, fontWeight: '600' },
  email: { fontSize: 11, lineHeight: 14 },
});
