/*
 * Shows a banner row while the support session store holds both a session id and a target email,
 * and renders nothing otherwise. The button calls `onExit`, which belongs to the parent; the
 * component changes no state itself, so the banner goes away only when the store loses one of the
 * two values or the parent stops rendering it.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Icon } from '../../../components/icons/Icon';
import { lightTheme, typography } from '../../../ground/theme/themeTokens';
import { useSupportSessionStore } from '../../../stores/auth/useSupportSessionStore';
import { BannerButton, BannerRow, bannerText } from './BannerRow';

export interface SupportSessionBannerProps {
  readonly onExit: () => Promise<void>;
  readonly exiting?: boolean;
}

/** Names the customer whose environment a support engineer sees, and ends the session. */
export function SupportSessionBanner({ onExit, exiting = false }: SupportSessionBannerProps) {
  const { sessionId, targetEmail } = useSupportSessionStore();
  // An empty string counts as absent too, so a session without an email to name shows no banner.
  if (!sessionId || !targetEmail) return null;
  // The banner stays while the session does, which is all that a failed end needs to show.
  const end = () => void onExit().catch(() => {});
  return (
    <BannerRow testID="support-session-banner" color={lightTheme.errorTextStrong} ownsTopInset>
      <Icon name="eye-outline" size={16} color={lightTheme.surface} />
      <View style={styles.texts}>
        <Text
          role="alert"
          numberOfLines={1}
          accessibilityLabel={`Support session, read only, viewing ${targetEmail}`}
          style={[bannerText, styles.label]}
        >
          Support session — read only
        </Text>
        <Text aria-hidden numberOfLines={1} ellipsizeMode="middle" style={[bannerText, typography.caption1]}>
          {targetEmail}
        </Text>
      </View>
      <BannerButton
        label={exiting ? 'Ending…' : 'End'}
        accessibilityLabel="End support session and remove this account's data from the device"
        busy={exiting}
        onPress={end}
      />
    </BannerRow>
  );
}

const styles = StyleSheet.create({
  texts: { flex: 1 },
  label: { fontWeight: '600' },
});
