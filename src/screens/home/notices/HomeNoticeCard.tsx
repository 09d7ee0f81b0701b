// A notice in the place of the to-dos, and its small form above them.
import { StyleSheet, Text, View } from 'react-native';
import { ResendVerificationEmailButton } from '../../../components/buttons/ResendVerificationEmailButton';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import {
  borderRadius,
  spacing,
  type ThemePalette,
  typography,
  withAlpha,
} from '../../../ground/theme/themeTokens';
import type { HomeNotice } from './homeNotices';

/**
 * Shared by the card and the banner. Neither looks at `notice.action`: what the button does is up
 * to whoever passes `onPress`, who must choose it to suit the notice.
 */
export interface HomeNoticeProps {
  readonly notice: HomeNotice;
  readonly isBusy: boolean;
  readonly onPress: () => void;
}

/**
 * Holds names of palette entries instead of colours, so the tone follows the palette in use. As a
 * `Record` over all tones, it stops compiling when a tone is added without a colour.
 */
const TONE_COLORS: Readonly<Record<HomeNotice['tone'], keyof ThemePalette>> = {
  success: 'success',
  accent: 'accentTextStrong',
  error: 'error',
};

export function HomeNoticeCard({ notice, isBusy, onPress }: HomeNoticeProps) {
  const palette = usePalette();
  // The tone colours the icon and, at 12% strength, the circle behind it. The button keeps the
  // primary colour whatever the tone.
  const tone = palette[TONE_COLORS[notice.tone]];
  return (
    <View testID={notice.testID} style={[styles.card, { backgroundColor: palette.surface }]}>
      <View style={[styles.circle, { backgroundColor: withAlpha(tone, 0.12) }]}>
        <Icon name={notice.icon} size={30} color={tone} />
      </View>
      <Text accessibilityRole="header" style={[typography.title3, styles.centred, { color: palette.text }]}>
        {notice.title}
      </Text>
      <Text style={[typography.subhead, styles.centred, { color: palette.textSecondary }]}>
        {notice.body}
      </Text>
      <NoticeButton
        notice={notice}
        isBusy={isBusy}
        onPress={onPress}
        style={[styles.pill, { backgroundColor: withAlpha(palette.primary, 0.12) }]}
        color={palette.primaryTextStrong}
      />
      {notice.resend ? <ResendVerificationEmailButton email={notice.resend.email} /> : null}
    </View>
  );
}

/**
 * Uses the accent colours without looking at the tone, which fits the notices `chooseBanner` can
 * return, as both have the accent tone. The suffix on the `testID` tells the banner from the card
 * of the same notice, as in `home-email-unverified-banner`. With `aria-live` set to polite, a
 * screen reader announces changes without interrupting what it is saying.
 */
export function HomeNoticeBanner({ notice, isBusy, onPress }: HomeNoticeProps) {
  const palette = usePalette();
  return (
    <View
      testID={`${notice.testID}-banner`}
      aria-live="polite"
      style={[styles.banner, { backgroundColor: palette.accentBackgroundSoft }]}
    >
      <Icon name={notice.icon} size={20} color={palette.accentTextStrong} />
      <View style={styles.bannerTexts}>
        <Text accessibilityRole="header" style={[typography.callout, { color: palette.accentTextStrong }]}>
          {notice.title}
        </Text>
        <Text style={[typography.subhead, { color: palette.text }]}>{notice.body}</Text>
        <NoticeButton
          notice={notice}
          isBusy={isBusy}
          onPress={onPress}
          style={styles.bannerButton}
          color={palette.accentTextStrong}
        />
        {notice.resend ? <ResendVerificationEmailButton email={notice.resend.email} align="start" /> : null}
      </View>
    </View>
  );
}

/**
 * Adds what differs between the two places, the shape and the text colour, so that label and busy
 * behaviour stay the same in both.
 */
interface NoticeButtonProps extends HomeNoticeProps {
  readonly style: object;
  readonly color: string;
}

/**
 * While busy, the button is disabled so that a second press doesn't start the action again, and
 * the state is also given to screen readers. The busy style comes last in the list so that its
 * opacity wins over the style passed in.
 */
function NoticeButton({ notice, isBusy, onPress, style, color }: NoticeButtonProps) {
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityState={{ disabled: isBusy, busy: isBusy }}
      disabled={isBusy}
      onPress={onPress}
      style={[style, isBusy && styles.busy]}
    >
      <Text style={[typography.callout, { color }]}>{notice.label}</Text>
    </Touchable>
  );
}

const styles = StyleSheet.create({
  card: {
    alignItems: 'center',
    gap: spacing.smd,
    marginHorizontal: spacing.md,
    marginVertical: spacing.sm,
    padding: spacing.lg,
    borderRadius: borderRadius.md,
  },
  circle: { width: 64, height: 64, borderRadius: 32, alignItems: 'center', justifyContent: 'center' },
  centred: { maxWidth: 520, textAlign: 'center' },
  pill: { justifyContent: 'center', minHeight: 44, paddingHorizontal: spacing.lg, borderRadius: 22 },
  busy: { opacity: 0.5 },
  banner: {
    flexDirection: 'row',
    gap: spacing.smd,
    marginHorizontal: spacing.md,
    marginVertical: spacing.sm,
    padding: spacing.md,
    borderRadius: borderRadius.md,
  },
  bannerTexts: { flex: 1, minWidth: 0, gap: spacing.xs },
  bannerButton: { alignSelf: 'flex-start', justifyContent: 'center', minHeight: 44 },
});
