// Signs out while everything that can't be proved free of unsynced work stays on the device.
import { useEffect, useRef, useState } from 'react';
import { errorMessage } from '../../../ground/logger/errorMessage';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { SIGN_OUT_LABEL, setLastKeptDataSignOutError } from './keptDataTexts';
import { NoticeButton } from './NoticeCard';

export function KeptDataSignOutButton() {
  const [isBusy, setIsBusy] = useState(false);
  // Tells signOut whether the button is still on screen, since a logout can take it away.
  const isMounted = useRef(true);
  useEffect(() => {
    // Set here as well as at creation, because React's strict mode runs the cleanup and then the
    // effect again in development. Without it the ref would stay false and the button busy.
    isMounted.current = true;
    return () => {
      isMounted.current = false;
    };
  }, []);

  const signOut = async () => {
    setIsBusy(true);
    try {
      await useAuthStore.getState().logout({ keepUnprovenData: true });
      setLastKeptDataSignOutError(null);
    } catch (failure) {
      // The failure is recorded before the store changes, so that whatever renders on the new
      // error finds the record in place.
      const error = errorMessage(failure, String(failure));
      setLastKeptDataSignOutError(error);
      useAuthStore.setState({ error });
    } finally {
      // Runs after success and failure alike, but leaves the state of an unmounted button alone.
      if (isMounted.current) setIsBusy(false);
    }
  };
  return (
    <NoticeButton
      testID="kept-data-sign-out"
      label={SIGN_OUT_LABEL}
      hint="Signs out of this device. Data that could not be checked stays on the device."
      busy={isBusy}
      onPress={signOut}
    />
  );
}
