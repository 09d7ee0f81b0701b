// @vitest-environment jsdom
import { act, cleanup, renderHook } from '@testing-library/react';
import { type EffectCallback, useEffect } from 'react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { SessionDetailsParams } from '../../../routes/routes';
import type { SessionListItem } from '../../../services/observations/TargetListItem';
import type { Session } from '../../../services/sessions/list/Session';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import { useSessionsStore } from '../../../stores/sessions/useSessionsStore';
import { useSessionTargetList } from './observations/sessionTargetList';
import { useTargetLoading } from './observations/useTargetLoading';
import { useNoteTabHost } from './useNoteTabHost';
import { useSessionRecord } from './useSessionRecord';
import { useSessionTabs } from './useSessionTabs';

/**
 * Hoisted, because vi.mock is lifted above the other statements and its factory needs this object.
 * Tests change params and isFocused in place, which renders nothing by itself: a rerender has to
 * follow.
 */
const route = vi.hoisted(() => ({
  params: {} as SessionDetailsParams,
  isFocused: true,
  navigation: { setParams: vi.fn() },
}));
vi.mock('@react-navigation/native', () => ({
  useNavigation: () => route.navigation,
  useRoute: () => route,
  useIsFocused: () => route.isFocused,
  // Runs the effect while the screen has focus and its cleanup once focus is lost, as seen at the
  // next render.
  useFocusEffect(effect: EffectCallback) {
    const { isFocused } = route;
    // biome-ignore lint/correctness/useExhaustiveDependencies: the return of the focus runs it again
    useEffect(() => (isFocused ? effect() : undefined), [effect, isFocused]);
  },
}));

/**
 * The two empty answers differ: null says that there is no such session, undefined that it
 * couldn't be read.
 */
const readSession = vi.hoisted(() => vi.fn<() => Promise<Session | null | undefined>>());
vi.mock(import('../../../stores/sessions/readSessions'), async (original) => ({
  ...(await original()),
  readSessionById: readSession,
}));

const session = { id: 'own', class: 'directTreatment', status: 'in-progress' } as Session;
const leave = vi.fn();
/**
 * The async form lets promises settle between timers, so pass(0) is enough to finish a read that
 * is already answered.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

beforeEach(() => {
  vi.clearAllMocks();
  vi.useFakeTimers();
  route.params = { encounterAssignmentId: 'own' };
  route.isFocused = true;
  // Merges the change into the params, so that a hook which clears initialTab leaves
  // encounterAssignmentId in place.
  route.navigation.setParams.mockImplementation((change) => {
    route.params = { ...route.params, ...change };
  });
  readSession.mockResolvedValue(null);
  // The store outlives a test, so the sessions of the one before have to go.
  useSessionsStore.setState({ sessions: [], inProgressSession: null });
});
afterEach(() => {
  // Unmounts while the fake timers are still installed, so that the hooks clear their timers on
  // the same clock that set them.
  cleanup();
  vi.useRealTimers();
});

// The session is gone for 2,900 ms, comes back, and 3,000 ms later nobody has left: its return
// must cancel the wait, not just delay it. Only a full 3,000 ms of absence calls leave, and once.
it('leaves a session that disappears, unless it comes back', async () => {
  useSessionsStore.setState({ sessions: [session] });
  const { result } = renderHook(() => useSessionRecord('own', leave));
  const list = (sessions: Session[]) => act(async () => useSessionsStore.setState({ sessions }));
  await list([]);
  await pass(2_900);
  await list([session]);
  await pass(3_000);
  expect(leave).not.toHaveBeenCalled();
  await list([]);
  await pass(3_000);
  expect(leave).toHaveBeenCalledOnce();
  expect(result.current.session).toBeNull();
});

// Absence counts as a disappearance only after the session was shown, so even 10 seconds without
// it don't call leave. The second setState passes a new empty array: the content is the same, but
// the changed reference makes the store tell the hook, which reads again.
it('stays where a session was never found, and shows one that the list lacks', async () => {
  const { result } = renderHook(() => useSessionRecord('own', leave));
  expect(result.current.isFetching).toBe(true);
  await pass(10_000);
  expect(result.current).toEqual({ session: null, isFetching: false, readAgain: null });
  expect(leave).not.toHaveBeenCalled();
  readSession.mockResolvedValue(session);
  await act(async () => useSessionsStore.setState({ sessions: [] }));
  expect(result.current.session).toBe(session);
});

// The set collects every distinct value that was rendered. A null between the listed session and
// the one read from storage would add a third entry and fail the comparison.
it('keeps showing a session that only leaves the list, as when another period is loaded', async () => {
  useSessionsStore.setState({ sessions: [session] });
  const shown = new Set<Session | null>();
  renderHook(() => shown.add(useSessionRecord('own', leave).session));
  const read = { ...session, status: 'incomplete' as const };
  readSession.mockResolvedValue(read);
  await act(async () => useSessionsStore.setState({ sessions: [] }));
  expect([...shown]).toEqual([session, read]);
});

// The counterpart to the disappearing session: there the read answers null and the screen is left
// after 3 seconds, here it answers undefined and the old session stays.
it('stays on a session that leaves the list and can not be read: nobody knows that it is gone', async () => {
  useSessionsStore.setState({ sessions: [session] });
  const { result } = renderHook(() => useSessionRecord('own', leave));
  readSession.mockResolvedValue(undefined);
  await act(async () => useSessionsStore.setState({ sessions: [] }));
  await pass(10_000);
  expect(result.current.session).toBe(session);
  expect(leave).not.toHaveBeenCalled();
});

// The list is empty throughout, so the hook depends on what readSession gives it. The first answer
// has to arrive before the mock is changed, hence pass(0).
it('reads a session that the list lacks again when its note was saved', async () => {
  readSession.mockResolvedValue(session);
  const { result } = renderHook(() => useSessionRecord('own', leave));
  await pass(0);
  readSession.mockResolvedValue({ ...session, narrativeText: 'Went well.' });
  await act(async () => useSessionsStore.getState().setSessionNarrative('own', 'Went well.'));
  expect(result.current.session?.narrativeText).toBe('Went well.');
});

// The first save comes before the session has the text, so isJustSaved holds the next action back.
// After the rerender the text is there, and even another call of onNarrativeSaved doesn't bring
// the flag back.
it('offers what comes after the note as soon as the session has it', () => {
  const tabs = { tabs: [], activeTab: 'general', showTab: vi.fn() } as const;
  const { result, rerender } = renderHook((shown: Session) => useNoteTabHost(shown, tabs), {
    initialProps: session,
  });
  act(() => result.current.tabProps.onNarrativeSaved?.());
  expect(result.current.isJustSaved).toBe(true);
  rerender({ ...session, narrativeText: 'Went well.' });
  act(() => result.current.tabProps.onNarrativeSaved?.());
  expect(result.current.isJustSaved).toBe(false);
});

// Each case starts with null, as while the session is being read, so the tab has to be chosen when
// the session arrives. A requested tab that the class lacks falls back to 'general'. The param is
// used up in the end, or it would override later choices.
it.each<[string, Partial<SessionDetailsParams>, Partial<Session>, string]>([
  ['a running treatment', {}, {}, 'observations'],
  ['one that was asked for otherwise', { initialTab: 'general' }, {}, 'general'],
  ['a scheduled one', {}, { status: 'scheduled' }, 'general'],
  ['a session without targets', { initialTab: 'observations' }, { class: 'supervision' }, 'general'],
])('%s opens on its tab', async (_case, params, values, tab) => {
  route.params = { ...route.params, ...params };
  const { result, rerender } = renderHook((shown: Session | null) => useSessionTabs(shown), {
    initialProps: null as Session | null,
  });
  rerender({ ...session, ...values });
  expect(result.current.activeTab).toBe(tab);
  expect(route.params.initialTab).toBeUndefined();
});

// The param changes while the screen is out of focus. 'observations' is opened first, so that
// 'general' at the end can only come from the request.
it('shows the tab that another screen asks for on the way back', () => {
  const { result, rerender } = renderHook(() => useSessionTabs({ ...session, status: 'incomplete' }));
  act(() => result.current.showTab('observations'));
  route.isFocused = false;
  rerender();
  route.params = { ...route.params, initialTab: 'general' };
  route.isFocused = true;
  rerender();
  expect(result.current.activeTab).toBe('general');
});

// The counter is cleared after the render that takes the focus away. Recording then draws nothing;
// the return draws once and the next recording once more, which makes two. Each call of record
// sets a new array, so the last one counts as a change although its content is the same.
it('draws nothing while targets are recorded on a screen above it, and catches up on the way back', () => {
  useDataCollectionStore.setState({ encounterAssignmentId: 'own', listItems: [] });
  const draw = vi.fn(() => useSessionTargetList('own'));
  const { result, rerender } = renderHook(draw);
  const record = () =>
    act(() => useDataCollectionStore.setState({ listItems: [{ id: 'target' } as SessionListItem] }));
  route.isFocused = false;
  rerender();
  draw.mockClear();
  record();
  expect(draw).not.toHaveBeenCalled();
  route.isFocused = true;
  rerender();
  expect(result.current.listItems).toHaveLength(1);
  record();
  expect(draw).toHaveBeenCalledTimes(2);
});

// A null encounterAssignmentId means that the store holds no session's targets yet, so only the
// canceled status keeps the first render from loading them.
it('reads the targets of a canceled session as soon as it is scheduled again', () => {
  const loadTargetsForSession = vi.fn();
  useDataCollectionStore.setState({ encounterAssignmentId: null, loadTargetsForSession });
  const { rerender } = renderHook((status: Session['status']) => useTargetLoading({ ...session, status }), {
    initialProps: 'canceled',
  });
  expect(loadTargetsForSession).not.toHaveBeenCalled();
  rerender('scheduled');
  expect(loadTargetsForSession).toHaveBeenCalledExactlyOnceWith('own', 'scheduled');
});
