/*
 * Turns a failed capture of coordinates into one of two alerts. A refused permission offers the
 * way to the settings, since trying again would fail the same way; any other error asks for
 * another try.
 */
import { Alert } from 'react-native';
import { errorMessage } from '../../ground/logger/errorMessage';
import { openAppSettings } from '../../ground/platform/openExternalUrl';
import { LOCATION_PERMISSION_DENIED_MESSAGE } from '../../services/sessions/location/deviceLocationService';

/** Tells the user why the coordinates of a visit were not captured. */
export function showLocationErrorAlert(error: unknown): void {
  // The cases are told apart by text and not by class. `includes` still matches when other words
  // surround the service's message.
  if (!errorMessage(error, String(error)).includes(LOCATION_PERMISSION_DENIED_MESSAGE)) {
    showLocationUnavailable('Could not capture GPS coordinates. Please try again.');
    return;
  }
  Alert.alert(
    'Location Access Required',
    'Enable location access in your device settings so EVV coordinates can be captured.',
    [
      { text: 'Cancel', style: 'cancel' },
      { text: 'Open Settings', onPress: () => void openAppSettings() },
    ],
  );
}

export const showLocationUnavailable = (message: string): void =>
  Alert.alert('Location Unavailable', message);
