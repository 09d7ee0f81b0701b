// @vitest-environment jsdom
import '../../../tests/support/installedBrowserGlobals';
import { act, cleanup, renderHook } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import * as access from '../../services/accounts/records/supportAccess';
import * as people from '../../services/accounts/support/supportIdentityCandidates';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { useSupportSessionStore } from '../../stores/auth/useSupportSessionStore';
import { useSupportEligibility } from './useSupportEligibility';

/**
 * The source is 'stash' and not 'remembered', so the hook has to ask about each candidate. The
 * token carries the name, which lets a mock answer by person.
 */
const candidate = (identity: string): people.SupportIdentityCandidate => ({
  identity,
  accountKey: null,
  jwt: `token of ${identity}`,
  source: 'stash',
});
const ask = vi.spyOn(access, 'checkSupportEligibility');
const list = vi.spyOn(people, 'listSupportIdentityCandidates');
const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

// The support session store outlives a test, so its answer is invalidated before each one. Two
// candidates are listed unless a test says otherwise.
beforeEach(() => {
  vi.useFakeTimers();
  ask.mockReset();
  list.mockReset().mockResolvedValue([candidate('sam'), candidate('kit')]);
  useAuthStore.setState({ userEmail: 'sam@clinic.example', isAuthenticated: false });
  useSupportSessionStore.getState().invalidateEligibility();
});
afterEach(() => {
  cleanup();
  vi.useRealTimers();
});

test('stops at the first person who may start a session', async () => {
  // The first candidate gets a yes, so the second must never be asked; hence the single call
  // below.
  ask.mockImplementation(async (token) => (token === 'token of sam' ? 'yes' : 'no'));
  const { result } = renderHook(useSupportEligibility);
  await wait(0);
  expect([result.current, useSupportSessionStore.getState().eligibleIdentity]).toEqual([true, 'sam']);
  expect(ask).toHaveBeenCalledOnce();
});

test('repeats a question that nobody answered after 5, 20 and 60 seconds, and then no more', async () => {
  ask.mockResolvedValue('unknown');
  renderHook(useSupportEligibility);
  await wait(0);
  // Nobody answers, so each search asks both candidates: two calls make one probe.
  const probes = () => ask.mock.calls.length / 2;
  const counts = [probes()];
  for (const seconds of [5, 20, 60, 3600]) {
    // Stops one millisecond short of the delay and then completes it, so a retry that comes too
    // early or too late shows up in the counts.
    await wait(seconds * 1000 - 1);
    counts.push(probes());
    await wait(1);
    counts.push(probes());
  }
  // The first probe runs at once. After 5, 20 and 60 seconds the count goes from 1 to 2, 3 and 4,
  // and it is still 4 an hour later.
  expect(counts).toEqual([1, 1, 2, 2, 3, 3, 4, 4, 4]);
});

test('nobody remembered means nothing is known', async () => {
  useAuthStore.setState({ userEmail: null });
  // An earlier yes is in the store. Without an email or a sign-in it has to be reset to null, and
  // the candidates are not even listed.
  useSupportSessionStore.getState().setEligible(true, { identity: 'sam' });
  const { result } = renderHook(useSupportEligibility);
  await wait(0);
  expect([result.current, list.mock.calls.length]).toEqual([null, 0]);
});
