// The device's storage is full. While the action that failed for it is held, the notice offers to repeat it.
import { useEffect, useReducer, useState } from 'react';
import {
  DEVICE_FULL_MESSAGE,
  DEVICE_FULL_RETRY_LABEL,
  DEVICE_FULL_TITLE,
  hasHeldDeviceFullRetry,
  heldDeviceFullRetryRemainingMs,
  runHeldDeviceFullRetry,
} from '../../../database/custody/deviceFullNotice';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { NoticeButton, NoticeCard, NoticeText } from './NoticeCard';

export function DeviceFullNotice() {
  const [isBusy, setIsBusy] = useState(false);
  // What is held lives outside React, so this counter, whose value isn't read, forces a render
  // when that may have changed.
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  const isRetryHeld = hasHeldDeviceFullRetry();

  useEffect(() => {
    if (!isRetryHeld) return undefined;
    // Fires a millisecond after the hold runs out, so the render it causes finds nothing held and
    // drops the button.
    const timer = setTimeout(redraw, heldDeviceFullRetryRemainingMs() + 1);
    return () => clearTimeout(timer);
  }, [isRetryHeld]);

  const retry = async () => {
    // The hold can run out between the last render and the press.
    if (!hasHeldDeviceFullRetry()) {
      redraw();
      return;
    }
    setIsBusy(true);
    // Cleared before the run and not after it, so that an error set by the retry itself stays.
    useAuthStore.setState({ error: null });
    await runHeldDeviceFullRetry();
    setIsBusy(false);
  };
  // isBusy keeps the button and its spinner in place during the run, even if nothing is held any
  // more.
  return (
    <NoticeCard testID="device-full-notice" title={DEVICE_FULL_TITLE}>
      <NoticeText>{DEVICE_FULL_MESSAGE}</NoticeText>
      {isRetryHeld || isBusy ? (
        <NoticeButton
          testID="device-full-retry"
          label={DEVICE_FULL_RETRY_LABEL}
          busy={isBusy}
          onPress={retry}
        />
      ) : null}
    </NoticeCard>
  );
}
