// The account's database could not be opened and was kept. A copy can go to support, or the user starts over, which
// sends a copy first and deletes nothing that the copy doesn't hold.
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Spinner } from '../../../components/display/Spinner';
import { usePalette } from '../../../components/hooks/usePalette';
import type { AccountKey } from '../../../config/environmentKeys';
import {
  DB_UNOPENABLE_KEPT_MESSAGE,
  RESET_INCOMPLETE_MESSAGE,
} from '../../../database/custody/custodyMessages';
import { getAccountKey } from '../../../ground/environment/environments';
import { alertOverLock } from '../../../ground/platform/ask';
import { spacing } from '../../../ground/theme/themeTokens';
import { keptDatabaseOutcome } from '../../../services/accounts/signIn/initialSyncFailures';
import { DROP_TO_LOGIN_PRESERVING_DATA } from '../../../services/accounts/signIn/statePatches';
import {
  sendKeptDataToSupport,
  startOverKeptData,
} from '../../../services/accounts/supportCopies/keptDataSupport';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import {
  KEPT_DATA_SEND_LABEL,
  KEPT_DATA_START_OVER_LABEL,
  type KeptDataStatus,
  keptDataStatusText,
} from './keptDataTexts';
import { NoticeButton, NoticeCard, NoticeText } from './NoticeCard';

type Action = 'send' | 'start-over';

/** Outlives the notice, so that leaving the screen and coming back shows the failure again. */
const keptDataStartOverFailures = new Map<AccountKey, string>();

/**
 * A failed start-over puts its message in the title, in place of the general one. While work is
 * under way the spinner replaces the buttons, so no second action can begin from this notice.
 */
export function KeptDataNotice() {
  const { status, failure, canRetry, send, retry, askToStartOver } = useKeptData();
  const palette = usePalette();
  const statusText = keptDataStatusText(status, failure !== null);
  // After a failure "Try again" takes the place of sending. After a successful send with no
  // failure on record, only starting over is left.
  return (
    <NoticeCard testID="kept-data-notice" title={failure ?? DB_UNOPENABLE_KEPT_MESSAGE}>
      {statusText ? <NoticeText testID="kept-data-status">{statusText}</NoticeText> : null}
      {status === 'busy' ? (
        <Spinner color={palette.error} />
      ) : (
        <View style={styles.buttons}>
          {canRetry ? (
            <NoticeButton testID="kept-data-retry" label="Try again" onPress={retry} />
          ) : status === 'sent' ? null : (
            <NoticeButton testID="kept-data-send" label={KEPT_DATA_SEND_LABEL} onPress={send} />
          )}
          <NoticeButton
            testID="kept-data-start-over"
            label={KEPT_DATA_START_OVER_LABEL}
            onPress={askToStartOver}
          />
        </View>
      )}
    </NoticeCard>
  );
}

/**
 * Keeps two things apart: status follows the action that runs now, and failure holds the message
 * of a start-over that threw. lastAction tells retry which of the two actions to repeat.
 */
function useKeptData() {
  // Passed as an initialiser, getAccountKey runs on mount and not on later renders. A failure is
  // thus filed under the account the notice was opened for, even if the current account changes
  // meanwhile.
  const [accountKey] = useState(getAccountKey);
  const [failure, setFailure] = useState(() => keptDataStartOverFailures.get(accountKey) ?? null);
  // A failure found on mount came from starting over, so "Try again" must repeat that and not a
  // mere send.
  const [lastAction, setLastAction] = useState<Action>(failure === null ? 'send' : 'start-over');
  const [status, setStatus] = useState<KeptDataStatus>('idle');

  const send = async () => {
    setLastAction('send');
    setStatus('busy');
    // A rejection becomes the status 'failed', since otherwise the notice would stay busy for
    // good.
    setStatus(await sendKeptDataToSupport().catch(() => 'failed' as const));
  };

  const startOver = async () => {
    setLastAction('start-over');
    setStatus('busy');
    try {
      // showSignIn is handed over instead of being called here, so startOverKeptData settles when
      // the sign-in screen may appear.
      const outcome = await startOverKeptData(showSignIn);
      if (outcome === 'started-over') {
        // The spinner stays until the sign-in screen takes this one's place.
        keptDataStartOverFailures.delete(accountKey);
        return;
      }
      // A copy that wasn't sent counts as failed, which offers "Try again"; other outcomes are
      // statuses already. Neither case is filed in the map, as only a thrown error is.
      setStatus(outcome === 'not-sent' ? 'failed' : outcome);
    } catch (error) {
      // Prefers the message worked out from the error and falls back to the general one. It goes
      // to the map for a later mount and to the state for this one.
      const message = keptDatabaseOutcome(error)?.message ?? RESET_INCOMPLETE_MESSAGE;
      keptDataStartOverFailures.set(accountKey, message);
      setFailure(message);
      // Back to idle, because the failure alone is enough for canRetry and also fills the title.
      setStatus('idle');
    }
  };

  // The notice also stands on the lock.
  const askToStartOver = () =>
    alertOverLock(
      'Start over?',
      'Unsynced work on this device may be lost. A copy of the data on this device goes to Brevan support first.',
      [
        { text: 'Cancel', style: 'cancel' },
        { text: KEPT_DATA_START_OVER_LABEL, style: 'destructive', onPress: () => void startOver() },
      ],
    );

  // The wrappers drop the promises, so the buttons get plain callbacks.
  return {
    status,
    failure,
    canRetry: status === 'failed' || failure !== null,
    send: () => void send(),
    // A repeated start-over runs straight away; the question is put only by askToStartOver.
    retry: () => void (lastAction === 'send' ? send() : startOver()),
    askToStartOver,
  };
}

/**
 * Moves the app's state to signed out. The fields after the spread win over those of the patch,
 * and error carries the sentence that tells the person what happened to the data.
 */
function showSignIn(): void {
  useAuthStore.setState({
    ...DROP_TO_LOGIN_PRESERVING_DATA,
    isLoading: false,
    hasAttemptedBiometricAutoLogin: true,
    error: 'The data on this device was removed. Sign in to download it again.',
  });
}

const styles = StyleSheet.create({ buttons: { gap: spacing.sm } });
