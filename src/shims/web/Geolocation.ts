// The device's location service in its web form, over the browser's own.

export interface WebPosition {
  readonly coords: {
    readonly latitude: number;
    readonly longitude: number;
    readonly accuracy: number;
    /**
     * Null where the device gives no such reading, which is not the same as zero; `toWebPosition`
     * turns a missing value into null too.
     */
    readonly altitude: number | null;
    readonly heading: number | null;
    readonly speed: number | null;
    readonly altitudeAccuracy: number | null;
  };
  /**
   * Milliseconds since 1970, the same scale as `Date.now()`, which fills in when the browser gives
   * none.
   */
  readonly timestamp: number;
  readonly mocked: boolean;
  readonly provider: string;
}

export interface WebPositionError {
  /** 1 permission denied, 2 position unavailable, 3 time-out. */
  readonly code: number;
  readonly message: string;
}

type OnPosition = (position: WebPosition) => void;
type OnError = (error: WebPositionError) => void;

const POSITION_UNAVAILABLE = 2;
/**
 * Browsers hand out watch ids above zero, so this can be stored and given to `clearWatch` like a
 * real one, which then ignores it.
 */
const NO_WATCH = -1;

export const webGeolocation = {
  /** The browser asks by itself when a position is wanted. */
  requestAuthorization: async (_level?: string): Promise<'granted'> => 'granted',

  getCurrentPosition(onPosition?: OnPosition, onError?: OnError, options: PositionOptions = {}): void {
    // Without a service `onError` has already run by the time this returns, so a caller must be
    // ready for it before the call ends.
    const service = geolocationOr(onError);
    service?.getCurrentPosition(
      (position) => onPosition?.(toWebPosition(position)),
      (error) => onError?.(toWebError(error)),
      options,
    );
  },

  watchPosition(onPosition?: OnPosition, onError?: OnError, options: PositionOptions = {}): number {
    const service = geolocationOr(onError);
    if (!service) return NO_WATCH;
    return service.watchPosition(
      (position) => onPosition?.(toWebPosition(position)),
      (error) => onError?.(toWebError(error)),
      options,
    );
  },

  clearWatch(watchId: unknown): void {
    // The check lets callers pass whatever they hold: undefined, null or `NO_WATCH` does nothing.
    if (typeof watchId === 'number' && watchId >= 0) globalThis.navigator?.geolocation?.clearWatch(watchId);
  },

  stopObserving(): void {},
};

/**
 * Looked up anew at each call, and with optional access, because `navigator` may be absent outside
 * a window.
 */
function geolocationOr(onError: OnError | undefined): Geolocation | undefined {
  const service = globalThis.navigator?.geolocation;
  if (!service) {
    onError?.({ code: POSITION_UNAVAILABLE, message: 'Geolocation is not available in this context' });
  }
  return service;
}

function toWebPosition({ coords, timestamp }: GeolocationPosition): WebPosition {
  return {
    coords: {
      latitude: coords.latitude,
      longitude: coords.longitude,
      accuracy: coords.accuracy,
      altitude: coords.altitude ?? null,
      heading: coords.heading ?? null,
      speed: coords.speed ?? null,
      altitudeAccuracy: coords.altitudeAccuracy ?? null,
    },
    timestamp: timestamp ?? Date.now(),
    mocked: false,
    provider: 'web',
  };
}

/**
 * An empty message also gets the default text, hence `||`, while a code is replaced only when it
 * is missing.
 */
function toWebError(error: Partial<GeolocationPositionError> | undefined): WebPositionError {
  return { code: error?.code ?? POSITION_UNAVAILABLE, message: error?.message || 'Location unavailable' };
}
