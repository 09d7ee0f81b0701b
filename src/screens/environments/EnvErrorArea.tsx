// Why the last account operation did not work, with the sign-in that would mend it.
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../components/controls/Touchable';
import { usePalette } from '../../components/hooks/usePalette';
import { Icon } from '../../components/icons/Icon';
import { borderRadius, spacing, typography } from '../../components/theme/themeTokens';
import { isDeviceFullMessage } from '../../database/deviceFullNotice';
import type { DiscoveredAccount } from '../../services/accounts/accountLists';
import { DeviceFullNotice } from '../shell/notices/DeviceFullNotice';
import { KeptDataSignOutButton } from '../shell/notices/KeptDataSignOutButton';
import { showsKeptDataSignOut } from '../shell/notices/keptDataTexts';
import { RemovedAccessBanner } from '../shell/notices/RemovedAccessBanner';
import { environmentName } from './accountRows';

/**
 * Chooses what to show from the error text: with null the banner for removed access, for a message
 * that the device is full its own notice, and for other texts an alert that repeats them. The
 * button for signing out with kept data is decided separately, by another test of the same text,
 * and stands below whichever was chosen. The caller owns the state and gets the chosen account
 * back through onSignIn.
 */
export interface EnvErrorAreaProps {
  readonly error: string | null;
  /** Whose new sign-in would help; absent when none is known to. */
  readonly signInTarget: DiscoveredAccount | undefined;
  /**
   * Keeps the button in its place but greys it out and blocks presses, so that no second sign-in
   * starts meanwhile.
   */
  readonly isRowBusy: boolean;
  readonly onSignIn: (entry: DiscoveredAccount) => void;
}

/**
 * Only null means no error; an empty string still counts as one.
 */
export function EnvErrorArea({ error, ...signIn }: EnvErrorAreaProps) {
  return (
    <View style={styles.area}>
      {error === null ? (
        <RemovedAccessBanner />
      ) : isDeviceFullMessage(error) ? (
        <DeviceFullNotice />
      ) : (
        <ErrorBanner error={error} {...signIn} />
      )}
      {showsKeptDataSignOut(error) ? <KeptDataSignOutButton /> : null}
    </View>
  );
}

/**
 * The spoken label takes the first name that isn't empty: authEmail, then the environment's
 * ostrelEmail, then environmentName. Because of ||, an empty string is passed over just like a
 * missing one.
 */
function ErrorBanner({ error, signInTarget, isRowBusy, onSignIn }: EnvErrorAreaProps) {
  const palette = usePalette();
  // The two digits added to the colour are its opacity in hex: 18 is 24 of 255, about 9 percent.
  // This needs palette.error in the form #rrggbb.
  return (
    <View role="alert" style={[styles.banner, { backgroundColor: `${palette.error}18` }]}>
      <Icon name="warning-outline" size={20} color={palette.error} />
      <View style={styles.texts}>
        <Text style={[typography.subhead, { color: palette.text }]}>{error}</Text>
        {signInTarget ? (
          <Touchable
            testID="env-picker-error-sign-in-again"
            accessibilityRole="button"
            accessibilityLabel={`Sign in again as ${signInTarget.authEmail || signInTarget.env.ostrelEmail || environmentName(signInTarget)}`}
            accessibilityState={{ disabled: isRowBusy }}
            disabled={isRowBusy}
            hitSlop={8}
            onPress={() => onSignIn(signInTarget)}
          >
            <Text
              style={[
                typography.callout,
                { color: isRowBusy ? palette.textTertiary : palette.primaryTextStrong },
              ]}
            >
              Sign in again
            </Text>
          </Touchable>
        ) : null}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  area: { gap: spacing.smd, paddingHorizontal: spacing.md },
  banner: { flexDirection: 'row', gap: spacing.smd, padding: spacing.md, borderRadius: borderRadius.smd },
  texts: { flex: 1, gap: spacing.sm },
});
