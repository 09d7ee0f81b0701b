/*
 * Shows the app's version and, below it, when it was built, or "dev build" if the build number
 * says so.
 */
import { format } from 'date-fns';
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { APP_VERSION, BUILD_NUMBER, BUILD_TIME, versionLabel } from '../../../config/buildInfo';
import { spacing, typography } from '../../../ground/theme/themeTokens';

/** Which version of the app this is. */
export function BuildFooter() {
  const palette = usePalette();
  const style = [typography.caption1, { color: palette.textTertiaryStronger }];
  // The quotes keep "at" from being read as format letters. This also runs for dev builds, and
  // `format` throws on an invalid date, so `BUILD_TIME` must always be parseable.
  const built = format(new Date(BUILD_TIME), "MMM d, yyyy 'at' h:mm a");
  return (
    <View style={styles.footer}>
      <Text style={style}>{versionLabel(APP_VERSION, BUILD_NUMBER)}</Text>
      <Text style={style}>{BUILD_NUMBER === 'dev' ? 'dev build' : `Built ${built}`}</Text>
    </View>
  );
}

const styles = StyleSheet.create({ footer: { alignItems: 'center', paddingTop: spacing.lg } });
