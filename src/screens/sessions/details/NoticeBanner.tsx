// A notice at the top of a tab.
import { StyleSheet, Text, View } from 'react-native';
import { LocalFlagMarker } from '../../../components/display/LocalFlagMarker';
import { usePalette } from '../../../components/hooks/usePalette';
import { WarningInfoIcon } from '../../../components/icons/WarningInfoIcon';
import type { FeatureFlag } from '../../../ground/flags/featureFlags';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';

export interface NoticeBannerProps {
  /** Null for no banner. */
  readonly text: string | null | undefined;
  /** The feature that the notice belongs to, marked while it is on only on this device. */
  readonly flag?: FeatureFlag;
}

export function NoticeBanner({ text, flag }: NoticeBannerProps) {
  const palette = usePalette();
  if (!text) return null;
  return (
    <View
      style={[
        styles.banner,
        { backgroundColor: palette.notificationBackground, borderColor: palette.separator },
      ]}
    >
      {flag ? <LocalFlagMarker flag={flag} /> : null}
      <WarningInfoIcon />
      <Text style={[styles.text, { color: palette.text }]}>{text}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  banner: {
    flexDirection: 'row',
    alignItems: 'flex-start',
    gap: spacing.sm,
    marginHorizontal: spacing.md,
    marginBottom: spacing.smd,
    padding: spacing.smd,
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: borderRadius.smd,
  },
  text: { ...typography.subhead, flex: 1 },
});
