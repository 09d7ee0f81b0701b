// Why the last sign-in did not work, with what to do about it.
import type { ReactNode } from 'react';
import { Platform, StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { isDeviceFullMessage } from '../../../database/custody/deviceFullNotice';
import { borderRadius, spacing, typography } from '../../../ground/theme/themeTokens';
import { isVerifyEmailMessage } from '../../../services/accounts/signIn/verifyEmail';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { DeviceFullNotice } from '../../shell/notices/DeviceFullNotice';
import { KeptDataNotice } from '../../shell/notices/KeptDataNotice';
import { KeptDataSignOutButton } from '../../shell/notices/KeptDataSignOutButton';
import { isKeptDatabaseMessage, showsKeptDataSignOut } from '../../shell/notices/keptDataTexts';
import { RemovedAccessBanner } from '../../shell/notices/RemovedAccessBanner';
import { shownAccountError } from '../shownAccountError';
import { verifyEmailTitleFor } from './useProviderSignIn';

export interface LoginErrorAreaProps {
  /** After an attempt from this screen an alert has said the same. */
  readonly isAnnounced: boolean;
}

/**
 * Shows either the verify-email card or what `noticeFor` picks, never both. The sign-out button is
 * decided separately from the same error, so it can stand below a notice.
 */
export function LoginErrorArea({ isAnnounced }: LoginErrorAreaProps) {
  // The store's error passes through `shownAccountError` inside the selector, so everything below
  // works with the text to be shown and not with the raw one.
  const error = useAuthStore((state) => shownAccountError(state.error));
  const verifyEmailFor = useAuthStore((state) => state.verifyEmailFor);
  // The target alone is not enough: the shown error must also be the message for that very target.
  // If a target is still in the store when another error arrives, the error goes to `noticeFor`
  // instead of the card.
  const isUnverified = verifyEmailFor && isVerifyEmailMessage(error, verifyEmailFor);
  return (
    <View style={styles.area}>
      {error && isUnverified ? (
        <VerifyEmailCard title={verifyEmailTitleFor(verifyEmailFor)} text={error} isAnnounced={isAnnounced} />
      ) : (
        noticeFor(error)
      )}
      {showsKeptDataSignOut(error) ? <KeptDataSignOutButton /> : null}
    </View>
  );
}

/**
 * Errors are told apart by their text, so a message reworded on the way here would end in the
 * plain banner. The order runs from no error (null or empty), which leaves room for the
 * removed-access banner, through the two special notices to the general case.
 */
function noticeFor(error: string | null): ReactNode {
  if (!error) return <RemovedAccessBanner />;
  if (isDeviceFullMessage(error)) return <DeviceFullNotice />;
  return isKeptDatabaseMessage(error) ? <KeptDataNotice /> : <ErrorBanner text={error} />;
}

/**
 * The `18` added to the colour is a hexadecimal alpha, 24 of 255 or about 9%, so `palette.error`
 * has to be a six-digit hex colour for the tint to work.
 */
function ErrorBanner({ text }: { readonly text: string }) {
  const palette = usePalette();
  return (
    <View testID="login-error" role="alert" style={[styles.card, { backgroundColor: `${palette.error}18` }]}>
      <Text style={[typography.subhead, { color: palette.errorTextOnTint }]}>{text}</Text>
    </View>
  );
}

interface VerifyEmailCardProps extends LoginErrorAreaProps {
  readonly title: string;
  readonly text: string;
}

/**
 * With `isAnnounced` the card gets the alert role and a live region, so screen readers speak it
 * unasked; without it the card is quiet, because the dialog has already spoken. Off the web,
 * `accessible` and the joined label make title and text one element to read; on the web the label
 * is left out and the content speaks for itself.
 */
function VerifyEmailCard({ title, text, isAnnounced }: VerifyEmailCardProps) {
  const palette = usePalette();
  return (
    <View
      accessible
      testID="login-verify-email-card"
      role={isAnnounced ? 'alert' : undefined}
      aria-live={isAnnounced ? 'polite' : undefined}
      accessibilityLabel={Platform.OS === 'web' ? undefined : `${title}. ${text}`}
      style={[styles.card, styles.verifyCard, { backgroundColor: palette.accentBackgroundSoft }]}
    >
      <Icon name="mail-unread-outline" size={24} color={palette.accentTextStrong} />
      <View style={styles.verifyTexts}>
        <Text style={[styles.verifyTitle, { color: palette.accentTextStrong }]}>{title}</Text>
        <Text style={[typography.subhead, { color: palette.text }]}>{text}</Text>
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  area: { gap: spacing.smd, marginBottom: spacing.md },
  card: { padding: spacing.md, borderRadius: borderRadius.smd },
  verifyCard: { flexDirection: 'row', gap: spacing.smd },
  verifyTexts: { flex: 1, gap: spacing.xs },
  verifyTitle: { ...typography.headline, fontWeight: '700' },
});
