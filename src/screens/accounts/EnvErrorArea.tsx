// Why the last account operation did not work, with the sign-in that would mend it.
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../components/buttons/Touchable';
import { usePalette } from '../../components/hooks/usePalette';
import { Icon } from '../../components/icons/Icon';
import { isDeviceFullMessage } from '../../database/custody/deviceFullNotice';
import { borderRadius, spacing, typography } from '../../ground/theme/themeTokens';
import { DeviceFullNotice } from '../shell/notices/DeviceFullNotice';
import { KeptDataSignOutButton } from '../shell/notices/KeptDataSignOutButton';
import { showsKeptDataSignOut } from '../shell/notices/keptDataTexts';
import { RemovedAccessBanner } from '../shell/notices/RemovedAccessBanner';

/**
 * Everything but `error` matters only to the plain banner; the other outcomes ignore it.
 */
export interface EnvErrorAreaProps {
  readonly error: string | null;
  /** The new sign-in that would help; absent when none is known to. */
  readonly signIn: ErrorSignIn | undefined;
  readonly isRowBusy: boolean;
}

/**
 * Every such button reads "Sign in again" on screen, so `spokenLabel` is what can tell a screen
 * reader user more.
 */
export interface ErrorSignIn {
  readonly spokenLabel: string;
  readonly start: () => void;
}

/**
 * Picks one of three outcomes: the removed-access banner when `error` is null, the device-full
 * notice when the text is recognised as that, and the plain banner otherwise. A device-full error
 * therefore offers no sign-in, even if `signIn` is given. The kept-data button is decided
 * separately, from the same text, so it can stand below whichever was picked.
 */
export function EnvErrorArea({ error, ...action }: EnvErrorAreaProps) {
  return (
    <View style={styles.area}>
      {error === null ? (
        <RemovedAccessBanner />
      ) : isDeviceFullMessage(error) ? (
        <DeviceFullNotice />
      ) : (
        <ErrorBanner error={error} {...action} />
      )}
      {showsKeptDataSignOut(error) ? <KeptDataSignOutButton /> : null}
    </View>
  );
}

/**
 * Reached only with a text, since EnvErrorArea takes the null case first. While a row is busy the
 * sign-in stays visible but greyed and disabled, so it can't start alongside that work.
 */
function ErrorBanner({ error, signIn, isRowBusy }: EnvErrorAreaProps) {
  const palette = usePalette();
  // `palette.error` has to be a six-digit hex colour: the appended 18 is its alpha, 24 of 255 or
  // about 9%.
  return (
    <View role="alert" style={[styles.banner, { backgroundColor: `${palette.error}18` }]}>
      <Icon name="warning-outline" size={20} color={palette.error} />
      <View style={styles.texts}>
        <Text style={[typography.subhead, { color: palette.text }]}>{error}</Text>
        {signIn ? (
          <Touchable
            testID="env-picker-error-sign-in-again"
            accessibilityRole="button"
            accessibilityLabel={signIn.spokenLabel}
            accessibilityState={{ disabled: isRowBusy }}
            disabled={isRowBusy}
            hitSlop={8}
            onPress={signIn.start}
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
