/*
 * Drives a tracker through losses of the network and the server on a fake clock, with a stubbed
 * fetch and stubbed window events. `network` holds what both report, and `setNetwork` changes it
 * and fires the matching event. The follower's calls are collected in `events`, so the tests check
 * both the tracker's state and what it announced, in order. Changing `network` directly fires no
 * event; the tracker must then find out through its timed probes.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { page } from '../../../../tests/support/installedBrowserGlobals';
import { connectivityMonitor } from '../../http/connectivityMonitor';
import { ConnectivityTracker } from './ConnectivityTracker';

/**
 * Hoisted because `vi.mock` is moved above the imports, and its factory reads this object. Tests
 * change `url` to turn the account to another server.
 */
const server = vi.hoisted(() => ({ url: 'https://record.example/health' }));
vi.mock('../../http/healthUrl', () => ({ healthUrl: () => server.url }));

const SECOND = 1_000;

/** Whether the server answers, and what the window says of the network. */
const network = { isServerUp: true, isLinkUp: true };
const windowEvents = new EventTarget();
const events: string[] = [];
let tracker: ConnectivityTracker;

beforeEach(async () => {
  page.reset();
  vi.useFakeTimers();
  Object.assign(network, { isServerUp: true, isLinkUp: true });
  events.length = 0;
  vi.stubGlobal('fetch', async () => {
    if (!network.isServerUp) throw new TypeError('Failed to fetch');
    // Even a 500 counts as an answer: the server was reached, whatever it said.
    return new Response(null, { status: 500 });
  });
  vi.stubGlobal('addEventListener', windowEvents.addEventListener.bind(windowEvents));
  vi.stubGlobal('removeEventListener', windowEvents.removeEventListener.bind(windowEvents));
  vi.spyOn(globalThis.navigator, 'onLine', 'get').mockImplementation(() => network.isLinkUp);
  tracker = new ConnectivityTracker({
    isPaused: () => false,
    onLinkDown: (wasUp) => events.push(wasUp ? 'down' : 'still down'),
    onReconnect: () => events.push('reconnected'),
  });
  tracker.start();
  // Lets the promises begun by `start` settle, so each test starts from a known state.
  await vi.advanceTimersByTimeAsync(0);
});
afterEach(() => {
  // Stops the tracker while the fake clock is still in place, so its timers are cleared where they
  // were set.
  tracker.stop();
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

async function setNetwork(state: Partial<typeof network>): Promise<void> {
  Object.assign(network, state);
  windowEvents.dispatchEvent(new Event(network.isLinkUp ? 'online' : 'offline'));
  await vi.advanceTimersByTimeAsync(0);
}

it('does not believe a window that says there is no network while the server answers', async () => {
  await setNetwork({ isLinkUp: false });
  expect([tracker.getIsOnline(), tracker.getIsReachable(), events]).toEqual([true, true, []]);
});

it('asks again after 10, 30, 60 and 60 seconds, and announces the way back once', async () => {
  await setNetwork({ isLinkUp: false, isServerUp: false });
  expect([tracker.getIsOnline(), events]).toEqual([false, ['down']]);
  // Each probe that finds the link still down adds one event, so the growth of `events` counts the
  // probes.
  const probesWithin = async (seconds: number) => {
    const before = events.length;
    await vi.advanceTimersByTimeAsync(seconds * SECOND);
    return events.length - before;
  };
  // Nothing after 9 seconds, a probe at 10, and the next one 30 seconds later.
  expect([await probesWithin(9), await probesWithin(1), await probesWithin(30)]).toEqual([0, 1, 1]);
  // The third delay is 60 seconds, and it repeats from then on.
  expect([await probesWithin(59), await probesWithin(1), await probesWithin(60)]).toEqual([0, 1, 1]);
  network.isServerUp = true;
  await vi.advanceTimersByTimeAsync(120 * SECOND);
  // Link and server come back together, yet only the link's return may be announced.
  expect(events.filter((event) => event === 'reconnected')).toHaveLength(1);
  expect(tracker.getIsOnline()).toBe(true);
});

it('announces the way back also when only the server was silent, as behind the sign-in page of a network', async () => {
  network.isServerUp = false;
  await vi.advanceTimersByTimeAsync(60 * SECOND);
  // The link stays up, so `onLinkDown` is never called although the server is silent.
  expect([tracker.getIsOnline(), tracker.getIsReachable(), events]).toEqual([true, false, []]);
  network.isServerUp = true;
  await vi.advanceTimersByTimeAsync(60 * SECOND);
  expect([tracker.getIsReachable(), events]).toEqual([true, ['reconnected']]);
});

it('hears of the way back from the server that the account has turned to meanwhile', async () => {
  const earlierUrl = server.url;
  vi.stubGlobal('fetch', async (url: string) => {
    // The earlier server goes on answering; only the new one follows `isServerUp`. A monitor still
    // aimed at the earlier address would therefore never notice the silence.
    if (url !== earlierUrl && !network.isServerUp) throw new TypeError('Failed to fetch');
    return new Response(null);
  });
  server.url = 'https://platform.example/health';
  network.isServerUp = false;
  // The monitor's good news concerns the earlier server, so the tracker has to probe the new one
  // itself. The failure also aims the monitor there, which is how the return is heard below.
  expect(await tracker.verifyOnline(await connectivityMonitor.read())).toBe(false);
  expect(tracker.getIsReachable()).toBe(false);
  network.isServerUp = true;
  await vi.advanceTimersByTimeAsync(60 * SECOND);
  expect([tracker.getIsReachable(), events]).toEqual([true, ['reconnected']]);
  // `server` is shared by the tests in this file, so the address is put back.
  server.url = earlierUrl;
});

it('drops an answer that is older than the next report', async () => {
  let failSlowly: (error: Error) => void = () => undefined;
  vi.stubGlobal('fetch', () => new Promise((_, reject) => (failSlowly = reject)));
  await setNetwork({ isLinkUp: false });
  // Keeps the first probe's reject, since a later fetch would overwrite `failSlowly`.
  const failOldProbe = failSlowly;
  await setNetwork({ isLinkUp: true });
  // The online event has already overtaken this probe, so its failure must neither take the link
  // down nor announce anything.
  failOldProbe(new TypeError('Failed to fetch'));
  await vi.advanceTimersByTimeAsync(0);
  expect([tracker.getIsOnline(), events]).toEqual([true, []]);
});
