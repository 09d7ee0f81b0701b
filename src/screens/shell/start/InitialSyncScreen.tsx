// Shows while a new account's database is built, or while the app switches to another account. It starts the build
// itself; a switch runs elsewhere, so here it is only watched for a stall.
import { useEffect, useState } from 'react';
import { SmallButton } from '../../../components/buttons/SmallButton';
import { useAccessibilityAnnouncement } from '../../../components/page/useAccessibilityAnnouncement';
import { DB_OPEN_SLOW_NOTICE_MS } from '../../../database/base/openFailures';
import { logger } from '../../../ground/logger/logger';
import { probeReachable } from '../../../services/http/probeReachable';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { SIGN_OUT_QUEUED_TEXT, SLOW_SWITCH_TEXT, SLOW_TITLE } from '../dataGate/dataGateTexts';
import { LoadingProgress } from './LoadingProgress';

const WAITING_HINT = "We'll keep trying and continue automatically\nonce you're back online.";
const FIRST_LOGIN_HINT = 'This may take a minute on first login.\nPlease keep the app open.';

const log = logger.child('EnvSwitch');

export interface InitialSyncScreenProps {
  /**
   * True by default, for a new account whose build this screen starts. False means that a switch
   * runs elsewhere: nothing is started here, and the stall watch and the sign-out come into play.
   */
  readonly autoStart?: boolean;
}

export function InitialSyncScreen({ autoStart = true }: InitialSyncScreenProps) {
  const message = useAuthStore((state) => state.syncProgressMessage);
  const fraction = useAuthStore((state) => state.syncProgressFraction);
  const isWaiting = useAuthStore((state) => state.initialSyncWaitingForConnection);
  const managerMode = useAuthStore((state) => state.envManagerMode);
  const [isSignOutAsked, setIsSignOutAsked] = useState(false);

  useAutoStart(autoStart);
  useReconnecting(isWaiting);
  // The key joins message and fraction, so a change in either counts as progress: going from
  // "Copying|0.4" to "Copying|0.5" starts the wait over. Waiting for a connection has its own hint
  // and isn't called a stall.
  const isStalled = useStall(`${message}|${fraction ?? ''}`, message, !autoStart) && !isWaiting;
  // The request counts as queued only while the manager mode is still 'switch'. If the mode
  // changes, the queued text goes away, even though the button was pressed.
  const isSignOutQueued = !autoStart && isSignOutAsked && managerMode === 'switch';
  const needsAttention = isStalled || isSignOutQueued;
  // The queued sign-out comes before the stall, in the same order as in hintFor, so what is
  // announced matches what is shown.
  useAccessibilityAnnouncement(isSignOutQueued ? SIGN_OUT_QUEUED_TEXT : isStalled ? SLOW_TITLE : null);

  const signOut = () => {
    // Doesn't sign out directly: it sets the mode in the store, and this screen then shows the
    // request as queued.
    useAuthStore.getState().setEnvManagerMode('switch');
    setIsSignOutAsked(true);
  };
  return (
    <LoadingProgress
      testID="sync-loading-screen"
      title={needsAttention ? SLOW_TITLE : 'Setting Up Your Data'}
      message={message || 'Preparing your database…'}
      fraction={fraction}
      paused={isWaiting && !needsAttention}
      hint={hintFor({ isSignOutQueued, isStalled, isWaiting })}
      action={
        needsAttention ? (
          isSignOutQueued ? null : (
            <SmallButton testID="sync-switch-sign-out" label="Sign out" onPress={signOut} />
          )
        ) : isWaiting ? (
          <SmallButton testID="sync-retry-button" label="Retry" onPress={startInitialSync} />
        ) : null
      }
    />
  );
}

function startInitialSync(): void {
  void useAuthStore.getState().performInitialSync();
}

function hintFor(is: { isSignOutQueued: boolean; isStalled: boolean; isWaiting: boolean }): string {
  // The order matters, since a queued sign-out can coincide with a stall, and then the answer to
  // the user's request has to win.
  if (is.isSignOutQueued) return SIGN_OUT_QUEUED_TEXT;
  if (is.isStalled) return SLOW_SWITCH_TEXT;
  return is.isWaiting ? WAITING_HINT : FIRST_LOGIN_HINT;
}

function useAutoStart(autoStart: boolean): void {
  const [isStarted, setIsStarted] = useState(false);
  useEffect(() => {
    // Setting isStarted runs the effect again, and this guard stops that second run, so the build
    // starts once per mount.
    if (!autoStart || isStarted) return;
    setIsStarted(true);
    startInitialSync();
  }, [autoStart, isStarted]);
}

/** Any progress ends a stall. */
function useStall(progressKey: string, message: string, isWatched: boolean): boolean {
  // Remembers for which progress the time ran out, not merely that it did.
  const [stalledKey, setStalledKey] = useState<string | null>(null);
  useEffect(() => {
    if (!isWatched) return undefined;
    const timer = setTimeout(() => {
      setStalledKey(progressKey);
      log.note(`no switch progress for ${DB_OPEN_SLOW_NOTICE_MS}ms at "${message || 'start'}"`);
    }, DB_OPEN_SLOW_NOTICE_MS);
    // Each change of the key or message clears the old timer, so the time counts from the latest
    // progress.
    return () => clearTimeout(timer);
  }, [progressKey, message, isWatched]);
  // Comparing the keys ends a stall in the very render that brings new progress, without having to
  // reset the state.
  return isWatched && stalledKey === progressKey;
}

/** Asks the server at the store's pace, and goes on as soon as it answers. */
function useReconnecting(isWaiting: boolean): void {
  const delayMs = useAuthStore((state) => state.initialSyncRetryDelayMs);
  useEffect(() => {
    if (!isWaiting) return undefined;
    let timer: ReturnType<typeof setTimeout> | undefined;
    // Clearing the timer can't stop a probe that is already under way. This flag keeps its late
    // answer from starting a build after the wait has ended or the screen is gone.
    let isOver = false;
    const probeLater = () => {
      // A chain of single timers rather than an interval: the next delay begins only after the
      // last probe has answered, so slow probes don't pile up.
      timer = setTimeout(async () => {
        const isReachable = await probeReachable();
        if (isOver) return;
        // An answer ends the chain. A new one begins when isWaiting or the delay changes and the
        // effect runs again.
        if (isReachable) startInitialSync();
        else probeLater();
      }, delayMs);
    };
    probeLater();
    return () => {
      isOver = true;
      clearTimeout(timer);
    };
  }, [isWaiting, delayMs]);
}
