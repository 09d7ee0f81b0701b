// The version at the foot of the sign-in screen, and the way into a downloaded update.
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { Icon } from '../../../components/icons/Icon';
import { APP_VERSION, BUILD_NUMBER, versionLabel } from '../../../config/buildInfo';
import { colors, spacing, typography } from '../../../ground/theme/themeTokens';
import {
  useDownloadedUpdateVersion,
  useRestartToUpdate,
} from '../../../services/desktopUpdate/useDesktopUpdate';
import { useAppColorScheme } from '../../../stores/useAppearanceStore';

/**
 * The version always shows; the update button joins it only once a download is ready.
 */
export function LoginBuildInfo() {
  const palette = colors[useAppColorScheme()];
  // Only the presence of a version counts here. The button's wording comes from
  // `useRestartToUpdate`, so the version itself is not passed on.
  const hasUpdate = useDownloadedUpdateVersion() !== null;
  return (
    <View style={styles.block}>
      <Text
        testID="login-build-version"
        style={[typography.caption1, { color: palette.textTertiaryStronger }]}
      >
        {versionLabel(APP_VERSION, BUILD_NUMBER)}
      </Text>
      {hasUpdate ? <UpdateButton /> : null}
    </View>
  );
}

/**
 * Mounted only while an update is waiting, so `useRestartToUpdate` runs only then. Once
 * `restarting` is true the button is disabled and reported as busy, and it loses its hint, since a
 * double tap would no longer start anything.
 */
function UpdateButton() {
  const scheme = useAppColorScheme();
  const { restarting, restart, label } = useRestartToUpdate();
  // The dark scheme takes its `primary`, any other the light theme's `primaryDark`. Icon and label
  // share the result, so they can't drift apart.
  const color = scheme === 'dark' ? colors.dark.primary : colors.light.primaryDark;
  return (
    <Touchable
      testID="login-update-available"
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityHint={restarting ? undefined : 'Double tap to restart and install the downloaded update'}
      accessibilityState={{ disabled: restarting, busy: restarting }}
      disabled={restarting}
      hitSlop={8}
      onPress={restart}
      style={styles.update}
    >
      <Icon name="arrow-up-circle-outline" size={14} color={color} />
      <Text style={[styles.updateLabel, { color }]}>{label}</Text>
    </Touchable>
  );
}

const styles = StyleSheet.create({
  block: { alignItems: 'center', gap: spacing.xs, marginTop: spacing.lg },
  update: { flexDirection: 'row', alignItems: 'center', gap: spacing.xs, paddingVertical: spacing.xs },
  updateLabel: { ...typography.caption1, fontWeight: '600' },
});
