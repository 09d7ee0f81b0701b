// The error of an account with the way out of it: the notice made for it, or its text, and a sign-out that keeps data.
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { isDeviceFullMessage } from '../../../database/custody/deviceFullNotice';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { DeviceFullNotice } from './DeviceFullNotice';
import { KeptDataNotice } from './KeptDataNotice';
import { KeptDataSignOutButton } from './KeptDataSignOutButton';
import { isKeptDatabaseMessage, showsKeptDataSignOut } from './keptDataTexts';

/**
 * Draws nothing for null or an empty string. The sign-out is decided apart from the notice, so it
 * can stand below a notice as well as below plain text.
 */
export function AccountErrorArea({ error }: { readonly error: string | null }) {
  if (!error) return null;
  return (
    <View style={styles.area}>
      {noticeFor(error) ?? <ErrorText>{error}</ErrorText>}
      {showsKeptDataSignOut(error) ? <KeptDataSignOutButton /> : null}
    </View>
  );
}

/**
 * Goes by the text, since the error comes as a string without a code. A full device is checked
 * first and wins. null means that no notice fits, and the caller then falls back to ErrorText.
 */
function noticeFor(error: string): ReactNode {
  if (isDeviceFullMessage(error)) return <DeviceFullNotice />;
  return isKeptDatabaseMessage(error) ? <KeptDataNotice /> : null;
}

/**
 * The alert role has screen readers announce the text; the two notices get the same from
 * NoticeCard.
 */
function ErrorText({ children }: { readonly children: string }) {
  const palette = usePalette();
  return (
    <Text testID="error-message" role="alert" style={[styles.text, { color: palette.errorTextStrong }]}>
      {children}
    </Text>
  );
}

const styles = StyleSheet.create({
  area: { alignSelf: 'stretch', gap: spacing.smd },
  text: { ...typography.subhead, textAlign: 'center' },
});
