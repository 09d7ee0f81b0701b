/*
 * Runs the location service against a fake `navigator.geolocation` that records each request and
 * leaves it open. A test starts a capture, lets the permission step finish, then answers requests
 * by their index in `requests`, in any order it likes. Timers and clock are faked too, so time
 * limits pass without waiting.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { deviceLocationService, isLocationPermissionError } from './deviceLocationService';

interface Request {
  readonly options: PositionOptions;
  readonly succeed: (latitude: number) => void;
  readonly fail: (code: number, message: string) => void;
}

let requests: Request[] = [];

beforeEach(() => {
  vi.useFakeTimers();
  requests = [];
  // Ignores the `timeout` it is given, so a request that no test answers stays open for good.
  const getCurrentPosition: Geolocation['getCurrentPosition'] = (onPosition, onError, options = {}) => {
    requests.push({
      options,
      succeed: (latitude) =>
        onPosition({
          coords: { latitude, longitude: -74, accuracy: 12 },
          timestamp: 5,
        } as GeolocationPosition),
      fail: (code, message) => onError?.({ code, message } as GeolocationPositionError),
    });
  };
  vi.stubGlobal('navigator', { geolocation: { getCurrentPosition } });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * Advancing by 0 ms lets pending promises run, which the service needs to get past its permission
 * check and reach the platform. Before that, `requests` is still empty.
 */
const requested = () => vi.advanceTimersByTimeAsync(0);

test('a position is fresh and precise', async () => {
  const position = deviceLocationService.getCurrentPosition();
  await requested();
  // Without `onProvisionalFix` there is a single request, and `maximumAge: 0` rules out a cached
  // position.
  expect(requests.map(({ options }) => options)).toEqual([
    { enableHighAccuracy: true, timeout: 15_000, maximumAge: 0 },
  ]);
  requests[0]?.succeed(40.7);
  await expect(position).resolves.toEqual({
    latitude: 40.7,
    longitude: -74,
    accuracy: 12,
    source: 'web',
    timestamp: 5,
    mocked: false,
  });
});

test('a coarse position is handed on only until the precise one is there', async () => {
  const seen: number[] = [];
  const position = deviceLocationService.getCurrentPosition({
    onProvisionalFix: ({ latitude }) => seen.push(latitude),
  });
  await requested();
  // The service asks for the coarse position first, so it has the lower index.
  const [coarse, precise] = requests;
  coarse?.succeed(40);
  // Hands on the coarse position before the precise one settles the capture, after which it would
  // be dropped.
  await requested();
  precise?.succeed(40.7);
  expect((await position).latitude).toBe(40.7);

  const next = deviceLocationService.getCurrentPosition({ onProvisionalFix: () => seen.push(-1) });
  await requested();
  requests[3]?.succeed(41);
  await next;
  // The second capture made requests 2 and 3. Its coarse answer comes after the precise one, so -1
  // must not turn up in `seen`.
  requests[2]?.succeed(40);
  await requested();
  expect(seen).toEqual([40]);
});

// A refusal gets a fixed message in place of the platform's text; other failures keep that text
// behind a prefix.
test.each([
  [1, 'User denied Geolocation', 'Location permission not granted', true],
  [2, 'Position unavailable', 'Failed to get location: Position unavailable', false],
])('the failure %d of the platform reads "%s"', async (code, reason, message, isRefusal) => {
  const position = deviceLocationService.getCurrentPosition().catch((error: unknown) => error);
  await requested();
  requests[0]?.fail(code, reason);
  const error = await position;
  expect(error).toMatchObject({ code, message });
  expect(isLocationPermissionError(error)).toBe(isRefusal);
});

test('a question that nobody answers ends the capture', async () => {
  const position = deviceLocationService.getCurrentPosition().catch((error: unknown) => error);
  // Reaches the service's own limit of 45 seconds, the only thing that can end this capture.
  await vi.advanceTimersByTimeAsync(45_000);
  expect(await position).toMatchObject({ code: 3, message: 'Failed to get location: no fix within 45000ms' });
});

test('a place that is found once the machine has slept is another one', async () => {
  const onProvisionalFix = vi.fn();
  const position = deviceLocationService.getCurrentPosition({ onProvisionalFix }).catch((error) => error);
  await requested();
  // Moves the clock on by an hour without firing timers, as sleep does. Both answers are then
  // older than 45 seconds, so the precise one rejects with code 3 and the coarse one is not handed
  // on.
  vi.setSystemTime(Date.now() + 3_600_000);
  for (const request of requests) request.succeed(41);
  expect(await position).toMatchObject({ code: 3 });
  expect(onProvisionalFix).not.toHaveBeenCalled();
});
