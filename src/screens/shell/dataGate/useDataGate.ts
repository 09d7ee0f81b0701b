// The state of the data gate: how long it has covered the app, why the database did not open, and its ways out. A gate
// that is itself covered by the lock says nothing and leaves focus and keyboard alone.
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { Keyboard } from 'react-native';
import { releaseCoveredFocus, rememberCoveredFocus } from '../../../components/page/focusHandoff';
import { DB_OPEN_SLOW_NOTICE_MS } from '../../../database/base/openFailures';
import { DB_UNOPENABLE_KEPT_MESSAGE } from '../../../database/custody/custodyMessages';
import { isDeviceFullMessage } from '../../../database/custody/deviceFullNotice';
import { DB_UNOPENABLE_OFFLINE_MESSAGE } from '../../../services/accounts/opening/accountMessages';
import { sendKeptDataToSupport } from '../../../services/accounts/supportCopies/keptDataSupport';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import {
  isKeptDatabaseMessage,
  KEPT_DATA_SENDING_TEXT,
  keptDataSendOutcomeText,
  showsKeptDataSignOut,
} from '../notices/keptDataTexts';
import { openingTitle, SIGN_OUT_QUEUED_TEXT, SLOW_TITLE } from './dataGateTexts';
import { dataGateLog, openKeptDatabase } from './openKeptDatabase';

export type DataGatePhase = 'covering' | 'waiting' | 'slow';

/**
 * An opening that ends within this time shows no text or spinner, which would only flash.
 */
const COVERING_MS = 400;

export interface DataGateView {
  readonly phase: DataGatePhase;
  /**
   * Ticks since the gate was mounted; a retry doesn't set it back.
   */
  readonly seconds: number;
  readonly isFastSwitch: boolean;
  /** Why the database did not open. */
  readonly stopMessage: string | null;
  /**
   * Null unless the stop message is a kept-database one and no fast switch runs.
   */
  readonly sendStatus: string | null;
  readonly offersSend: boolean;
  readonly isTryingAgain: boolean;
  readonly isSending: boolean;
  /** The accounts list opens as soon as the switch ends. */
  readonly isSignOutQueued: boolean;
  readonly showsActions: boolean;
  readonly announcement: string | null;
  readonly tryAgain: () => void;
  readonly send: () => void;
  readonly signOut: () => void;
}

/** Errors of the store that belong to the opening of the database. */
function isGateOwned(error: string | null): error is string {
  return (
    isDeviceFullMessage(error) ||
    showsKeptDataSignOut(error) ||
    error === DB_UNOPENABLE_KEPT_MESSAGE ||
    error === DB_UNOPENABLE_OFFLINE_MESSAGE
  );
}

/**
 * Leaves errors about other things in the store, since the gate neither shows nor handles them.
 */
function clearGateOwnedError(): void {
  if (isGateOwned(useAuthStore.getState().error)) useAuthStore.setState({ error: null });
}

export function useDataGate(): DataGateView {
  const isFastSwitch = useAuthStore((state) => state.isFastEnvSwitch);
  const isLocked = useAuthStore((state) => state.isLocked);
  const storeError = useAuthStore((state) => state.error);
  const managerMode = useAuthStore((state) => state.envManagerMode);
  const [isSignOutAsked, setIsSignOutAsked] = useState(false);
  const { phase, seconds } = useWait();
  const isMounted = useCover();
  const { ownMessage, isTryingAgain, tryAgain } = useTryAgain(isMounted);

  // A failure of the user's own retry outranks the store's error. A store error that isn't about
  // the opening counts as no stop at all.
  const stopMessage = ownMessage ?? (isGateOwned(storeError) ? storeError : null);
  const { isSending, outcome, send } = useSend(stopMessage, isMounted);
  const isKept = isKeptDatabaseMessage(stopMessage) && !isFastSwitch;
  const outcomeText = outcome === null ? null : keptDataSendOutcomeText(outcome);
  const sendStatus = isKept ? (isSending ? KEPT_DATA_SENDING_TEXT : outcomeText) : null;
  // `isSignOutAsked` is never set back; the text goes away because the switch ends or the manager
  // leaves the 'switch' mode.
  const isSignOutQueued = isSignOutAsked && isFastSwitch && managerMode === 'switch';

  const phaseTitle = { covering: null, waiting: openingTitle(isFastSwitch), slow: SLOW_TITLE }[phase];
  // The most specific news wins. If the opening fails in the slow phase, the stop message is
  // announced and not the slow title; once a copy is being sent, its status takes over.
  const news = sendStatus ?? stopMessage ?? (isSignOutQueued ? SIGN_OUT_QUEUED_TEXT : phaseTitle);
  return {
    phase,
    seconds,
    isFastSwitch,
    stopMessage,
    sendStatus,
    offersSend: isKept && outcome !== 'sent',
    isTryingAgain,
    isSending,
    isSignOutQueued,
    showsActions: stopMessage !== null || phase === 'slow' || isSignOutQueued,
    announcement: isTryingAgain || isLocked ? null : news,
    tryAgain,
    send,
    // The mode is set at once, but during a fast switch `wantsMainRoute` ignores it and still
    // returns true. The flag lets the gate explain that wait.
    signOut: () => {
      useAuthStore.getState().setEnvManagerMode('switch');
      setIsSignOutAsked(true);
    },
  };
}

/**
 * The timers start once, on mount, and nothing restarts them. Phases only move forward, from
 * covering to waiting to slow, even when a retry begins in between.
 */
function useWait(): { phase: DataGatePhase; seconds: number } {
  const [phase, setPhase] = useState<DataGatePhase>('covering');
  const [seconds, setSeconds] = useState(0);
  useEffect(() => {
    const cover = setTimeout(() => {
      setPhase('waiting');
      // Reads the lock when the timer fires, since it may have come or gone after the mount.
      if (!useAuthStore.getState().isLocked) Keyboard.dismiss();
    }, COVERING_MS);
    const slow = setTimeout(() => {
      setPhase('slow');
      const fastSwitch = useAuthStore.getState().isFastEnvSwitch;
      dataGateLog.warn(`still waiting for the local database after ${DB_OPEN_SLOW_NOTICE_MS}ms`, {
        fastSwitch,
      });
    }, DB_OPEN_SLOW_NOTICE_MS);
    const clock = setInterval(() => setSeconds((count) => count + 1), 1000);
    return () => {
      clearTimeout(cover);
      clearTimeout(slow);
      clearInterval(clock);
    };
  }, []);
  return { phase, seconds };
}

/** Keeps the covered field's text from being saved by the loss of its focus, and gives the focus back. */
function useCover(): () => boolean {
  // A ref rather than state: asynchronous work must see the present value, not that of the render
  // in which it began.
  const isMounted = useRef(false);
  useLayoutEffect(() => {
    isMounted.current = true;
    if (!useAuthStore.getState().isLocked) {
      rememberCoveredFocus();
      // An error left in the store by an earlier attempt would otherwise be shown as the reason
      // for this one.
      clearGateOwnedError();
    }
    return () => {
      isMounted.current = false;
      // The lock is asked again on unmount, because it may differ from what it was on mount.
      if (!useAuthStore.getState().isLocked) releaseCoveredFocus();
    };
  }, []);
  return () => isMounted.current;
}

function useTryAgain(isMounted: () => boolean) {
  const [ownMessage, setOwnMessage] = useState<string | null>(null);
  const [isTryingAgain, setIsTryingAgain] = useState(false);
  // Blocks a second press before React has rendered `isTryingAgain`; two presses handled in the
  // same render would both read false from the state.
  const isRunning = useRef(false);
  const tryAgain = async () => {
    if (isRunning.current) return;
    isRunning.current = true;
    setIsTryingAgain(true);
    // With both messages gone, the gate returns to its spinner while the attempt runs.
    setOwnMessage(null);
    clearGateOwnedError();
    const failure = await openKeptDatabase(isMounted);
    isRunning.current = false;
    // The gate may have gone during the wait, and then there is no state left to update.
    if (!isMounted()) return;
    // Null sets no message, so the waiting view stays until the gate is taken away.
    if (failure) setOwnMessage(failure);
    setIsTryingAgain(false);
  };
  return { ownMessage, isTryingAgain, tryAgain: () => void tryAgain() };
}

/** The outcome of a send belongs to the message it was made for. */
function useSend(stopMessage: string | null, isMounted: () => boolean) {
  const [isSending, setIsSending] = useState(false);
  const [sent, setSent] = useState<{ readonly stop: number; readonly outcome: string } | null>(null);
  const [shown, setShown] = useState({ stop: 0, message: stopMessage });
  const isRunning = useRef(false);
  // Setting state during render makes React render again at once with the new value. The number
  // tells equal texts apart: a message with number 0, cleared by a retry (1) and back after a
  // second failure (2), no longer matches an outcome stored for 0, so a copy can be offered again.
  if (shown.message !== stopMessage) setShown({ stop: shown.stop + 1, message: stopMessage });

  const send = async () => {
    if (isRunning.current) return;
    isRunning.current = true;
    setIsSending(true);
    // Taken before the wait, so the outcome belongs to the message that was shown at the press,
    // even if another has replaced it since.
    const { stop } = shown;
    // Turning a rejection into an outcome lets the lines below run, which end the busy state and
    // give the user a text.
    const outcome = await sendKeptDataToSupport().catch((error: unknown) => {
      dataGateLog.warn('Send to support did not run', error);
      return 'failed' as const;
    });
    isRunning.current = false;
    if (!isMounted()) return;
    setSent({ stop, outcome });
    setIsSending(false);
  };
  return { isSending, outcome: sent?.stop === shown.stop ? sent.outcome : null, send: () => void send() };
}
