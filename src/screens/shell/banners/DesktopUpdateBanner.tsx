/*
 * Draws a strip with two answers to a waiting update: put it off, or restart into it. It keeps no
 * state of its own. One hook decides whether the strip is due, another supplies the restart with
 * its label and progress, and "Later" goes straight to the store's snooze function.
 */
import { Text } from 'react-native';
import { Icon } from '../../../components/icons/Icon';
import { desktopChrome, lightTheme } from '../../../ground/theme/themeTokens';
import { snoozeUpdateBanner } from '../../../services/desktopUpdate/DesktopUpdateStore';
import { useRestartToUpdate, useUpdateBannerDue } from '../../../services/desktopUpdate/useDesktopUpdate';
import { BannerButton, BannerRow, bannerText } from './BannerRow';

/** Reminds of a downloaded update that has waited for a day. */
export function DesktopUpdateBanner() {
  const isDue = useUpdateBannerDue();
  // Called before the early return, because hooks must run on every render. `restarting` makes the
  // button busy, which blocks a second press.
  const { restarting, label, restart } = useRestartToUpdate();
  if (!isDue) return null;
  return (
    <BannerRow testID="desktop-update-banner" color={desktopChrome.accent}>
      <Icon testID="desktop-update-banner-icon" name="refresh-outline" size={16} color={lightTheme.surface} />
      <Text role="alert" style={[bannerText, { flex: 1 }]}>
        <Text style={{ fontWeight: '600' }}>An update is downloaded and ready. </Text>
        Restart to finish installing it.
      </Text>
      <BannerButton testID="desktop-update-banner-later" label="Later" plain onPress={snoozeUpdateBanner} />
      <BannerButton
        testID="desktop-update-banner-restart"
        label={label}
        busy={restarting}
        onPress={restart}
      />
    </BannerRow>
  );
}
