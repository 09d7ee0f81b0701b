// When the last sync completed, and what has kept it from completing since.
import { format } from 'date-fns';
import { StyleSheet, Text } from 'react-native';
import { ResendVerificationEmailButton } from '../../../components/buttons/ResendVerificationEmailButton';
import { Touchable } from '../../../components/buttons/Touchable';
import { LocalFlagMarker } from '../../../components/display/LocalFlagMarker';
import { usePalette } from '../../../components/hooks/usePalette';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { typography } from '../../../ground/theme/themeTokens';
import { useSupportSessionStore } from '../../../stores/auth/useSupportSessionStore';
import {
  DROPPED_CLINICAL_DATA_MESSAGE,
  pullRefusalMessage,
  resendVerificationShown,
  useSyncStore,
} from '../../../stores/useSyncStore';
import { CardRow } from '../CardRow';
import { agoText } from './agoText';

export function LastSyncRow({ now }: { readonly now: Date }) {
  const { lastSyncTimestamp, incompleteTables, isDataStale, pullRefusal } = useSyncStore();
  const palette = usePalette();
  const lastSync = lastSyncTimestamp ? new Date(lastSyncTimestamp) : null;
  return (
    <CardRow icon="sync-outline">
      <Text style={[typography.body, { color: palette.text }]}>Last sync</Text>
      <Text style={[typography.subhead, { color: palette.textSecondary }]}>
        {lastSync ? format(lastSync, "EEEE, MMMM, do 'at' h:mm a'.'") : 'Never'}
      </Text>
      {lastSync ? (
        <Text testID="last-synced-relative" style={[typography.caption1, { color: palette.textSecondary }]}>
          {`Last synced ${agoText(lastSync, now)}`}
        </Text>
      ) : null}
      {incompleteTables > 0 && !pullRefusal ? (
        <Text
          testID="sync-incomplete-note"
          style={[typography.caption1, { color: palette.warningTextOnTint }]}
        >
          {`Some data is still catching up.${isDataStale ? '' : ' Later syncs keep retrying it — no action needed.'}`}
        </Text>
      ) : null}
      <PullRefusal />
      <DroppedDataNotice />
    </CardRow>
  );
}

function PullRefusal() {
  const { pullRefusal, pullRefusalEmail, pullRefusalLinkSent } = useSyncStore();
  const isSupportSession = useSupportSessionStore((state) => state.sessionId !== null);
  const palette = usePalette();
  if (!pullRefusal) return null;
  const offersResend = resendVerificationShown(pullRefusal, pullRefusalLinkSent, isSupportSession);
  return (
    <>
      <Text testID="sync-pull-refusal" style={[typography.caption1, { color: palette.errorTextStrong }]}>
        {pullRefusalMessage(pullRefusal, pullRefusalEmail, pullRefusalLinkSent, offersResend)}
      </Text>
      {offersResend ? <ResendVerificationEmailButton email={pullRefusalEmail} align="start" /> : null}
    </>
  );
}

function DroppedDataNotice() {
  const hasDroppedClinicalData = useSyncStore((state) => state.hasDroppedClinicalData);
  const dismissDroppedClinicalData = useSyncStore((state) => state.dismissDroppedClinicalData);
  const palette = usePalette();
  if (!hasDroppedClinicalData || !featureFlagService.isEnabled('enableDroppedClinicalDataNotice'))
    return null;
  return (
    <>
      <LocalFlagMarker flag="enableDroppedClinicalDataNotice" style={styles.marker} />
      <Touchable
        testID="sync-dropped-data-notice"
        accessibilityRole="button"
        accessibilityLabel={`${DROPPED_CLINICAL_DATA_MESSAGE} Tap to dismiss.`}
        onPress={() => void dismissDroppedClinicalData()}
      >
        <Text style={[typography.caption1, { color: palette.errorTextStrong }]}>
          {DROPPED_CLINICAL_DATA_MESSAGE}
        </Text>
      </Touchable>
    </>
  );
}

const styles = StyleSheet.create({ marker: { alignSelf: 'flex-start' } });
