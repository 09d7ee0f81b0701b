// The day, a greeting, and the user's initials, which lead to the settings.
import { format } from 'date-fns';
import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Touchable } from '../../components/buttons/Touchable';
import { usePalette } from '../../components/hooks/usePalette';
import { useWindowControlsInset } from '../../components/page/windowControlsInset';
import { spacing, typography, withAlpha } from '../../ground/theme/themeTokens';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { useAppColorScheme } from '../../stores/useAppearanceStore';
import { greetingFor } from './greetingFor';

const LIGHT_AVATAR = '#E3F2FA';

/** Keeps the phone layout's first line clear of what the device draws above it. */
export function HomeTopInset() {
  // The larger of the two heights is taken, not their sum, so a device that reports both a safe
  // area and window controls doesn't get a double gap. The hook sits inside the style expression
  // but still runs on every render, as hooks must.
  const { top } = useSafeAreaInsets();
  return (
    <View testID="home-top-inset" style={{ height: Math.max(top + spacing.smd, useWindowControlsInset()) }} />
  );
}

/**
 * The first name may be null; it goes to `greetingFor` as it is, which then leaves it out.
 */
export function HomeGreeting({ onOpenSettings }: { readonly onOpenSettings: () => void }) {
  const palette = usePalette();
  const firstName = useAuthStore((state) => state.userFirstName);
  // One instant serves both the date line and the greeting, so a render close to midnight can't
  // show the new day beside a greeting taken from the old one.
  const now = new Date();
  return (
    <View testID="home-greeting" style={styles.row}>
      <View style={styles.texts}>
        <Text style={[typography.subhead, { color: palette.textSecondary }]}>
          {format(now, 'EEEE, MMMM d')}
        </Text>
        <Text accessibilityRole="header" style={[typography.title2, { color: palette.text }]}>
          {greetingFor(now, firstName)}
        </Text>
      </View>
      <UserAvatar onPress={onOpenSettings} />
    </View>
  );
}

function UserAvatar({ onPress }: { readonly onPress: () => void }) {
  const palette = usePalette();
  const isDark = useAppColorScheme() === 'dark';
  const firstName = useAuthStore((state) => state.userFirstName);
  const lastName = useAuthStore((state) => state.userLastName);
  const email = useAuthStore((state) => state.userEmail);
  // Null and empty names are dropped before joining, so a missing part leaves no stray space in
  // the label and no gap in the initials.
  const names = [firstName, lastName].filter((name) => name !== null && name !== '');
  // Joining an empty list gives '', which `||` passes over and `??` would keep. The email then
  // stands in, and if that is missing too the label below is just "Open Settings".
  const who = names.join(' ') || email;
  // First name "ann" and last name "lee" give "al", drawn as "AL"; with a null last name it is
  // "A". Without names it is the first character of the email, and "?" when there is no email
  // either.
  const initials = names.map((name) => name?.[0]).join('') || email?.[0] || '?';
  return (
    <Touchable
      testID="home-avatar"
      accessibilityRole="button"
      accessibilityLabel={who ? `${who} — open Settings` : 'Open Settings'}
      onPress={onPress}
      style={[styles.avatar, { backgroundColor: isDark ? withAlpha(palette.primary, 0.2) : LIGHT_AVATAR }]}
    >
      <Text style={[typography.headline, { color: palette.primaryTextStrong }]}>
        {initials.toUpperCase()}
      </Text>
    </Touchable>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.md, padding: spacing.md },
  texts: { flex: 1, minWidth: 0 },
  avatar: { width: 44, height: 44, borderRadius: 22, alignItems: 'center', justifyContent: 'center' },
});
