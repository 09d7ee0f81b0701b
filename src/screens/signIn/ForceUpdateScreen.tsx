// Blocks a version of the app that the server no longer accepts. The version gate puts it up and takes it away.
import { StyleSheet, Text, View } from 'react-native';
import { SafeAreaView } from 'react-native-safe-area-context';
import { PrimaryActionButton } from '../../components/buttons/PrimaryActionButton';
import { usePalette } from '../../components/hooks/usePalette';
import { Icon } from '../../components/icons/Icon';
import { openAppDownloadPage } from '../../ground/platform/AppUpdate';
import { borderRadius, spacing, typography } from '../../ground/theme/themeTokens';

/**
 * Offers no way to close it: the one control opens the download page, and pressing it doesn't
 * change this screen's state. Colours that follow the theme are set inline from the palette, while
 * the icon stays white on the primary colour.
 */
export function ForceUpdateScreen() {
  const palette = usePalette();
  return (
    <SafeAreaView style={[styles.screen, { backgroundColor: palette.background }]}>
      <View style={styles.content}>
        <View style={[styles.logo, { backgroundColor: palette.primary }]}>
          <Icon name="musical-notes" size={48} color="#FFFFFF" />
        </View>
        <Text accessibilityRole="header" style={[typography.title1, { color: palette.text }]}>
          Update Required
        </Text>
        <Text style={[styles.message, { color: palette.text }]}>
          A new version of Vima is available. You must update the app to continue using it.
        </Text>
        <Text style={[styles.subMessage, { color: palette.textSecondary }]}>
          This update includes important security and feature improvements.
        </Text>
      </View>
      <PrimaryActionButton
        label="Update Now"
        icon="download-outline"
        accessibilityLabel="Update now"
        accessibilityHint="Opens the app store to update the app"
        onPress={openDownloadPage}
      />
    </SafeAreaView>
  );
}

/**
 * A press handler has nobody to hand a promise to, so the call is not awaited. The empty catch
 * keeps a failed opening from surfacing as an unhandled rejection; the user can press the button
 * again.
 */
function openDownloadPage(): void {
  // It tells the user itself when the system refuses the address.
  void openAppDownloadPage().catch(() => undefined);
}

/**
 * The content takes the height that is left, which centres the text and pushes the button to the
 * bottom, inside the screen's padding. The 96 logo leaves 24 on each side of its 48 icon. The 420
 * limit keeps lines readable on wide windows.
 */
const styles = StyleSheet.create({
  screen: { flex: 1, padding: spacing.lg },
  content: { flex: 1, alignItems: 'center', justifyContent: 'center', gap: spacing.md },
  logo: {
    width: 96,
    height: 96,
    borderRadius: borderRadius.lg,
    alignItems: 'center',
    justifyContent: 'center',
  },
  message: { ...typography.body, maxWidth: 420, textAlign: 'center' },
  subMessage: { ...typography.subhead, maxWidth: 420, textAlign: 'center' },
});
