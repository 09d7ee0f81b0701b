// How the stack navigators present modal routes.
import { Platform } from 'react-native';
import { isIosAppOnMac } from './platformChecks';

export const MODAL_PRESENTATION =
  Platform.OS === 'macos' || isIosAppOnMac() ? ('fullScreenModal' as const) : ('modal' as const);

/** For modal routes that must not be swiped away. */
export const NO_SWIPE_DISMISS = { gestureEnabled: false } as const;
