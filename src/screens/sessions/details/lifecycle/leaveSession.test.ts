/*
 * Runs leaveSession and leaveNow against a hand-made request whose leave, endSession and navigate
 * are spies, so a case shows which way out was taken by counting calls. The store is set back to
 * one count behaviour of session 'own' before each test. The running session is answered through
 * caught alerts, the finished ones through a table of facts.
 */
import { addDays } from 'date-fns';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { catchAlerts } from '../../../../../tests/support/alerts';
import type { TargetListItem } from '../../../../services/observations/TargetListItem';
import type { Session } from '../../../../services/sessions/list/Session';
import { useDataCollectionStore } from '../../../../stores/observations/useDataCollectionStore';
import type { SessionFacts } from '../useSessionFacts';
import type { FlowScreen } from './FlowScreen';
import { type LeaveRequest, leaveNow, leaveSession } from './leaveSession';

const leave = vi.fn();
const endSession = vi.fn();
const navigate = vi.fn();
const behavior = { id: 'hits', type: 'behavior', formOfMeasure: 'count' } as TargetListItem;
/**
 * Taken from the real clock, so it lies before today on whichever day the tests run.
 */
const yesterday = addDays(new Date(), -1).toISOString();

let alerts: ReturnType<typeof catchAlerts>;

/**
 * The defaults are the one combination that leads to the confirmation screen: owner, treatment,
 * observations tab, ended yesterday. A case changes one fact to show that this fact alone lets the
 * session go. With isInProgress left out, the question about a running session is skipped.
 */
const request = (facts: Partial<SessionFacts> = {}, activeTab: LeaveRequest['activeTab'] = 'observations') =>
  ({
    activeTab,
    leave,
    endSession,
    screen: {
      sessionId: 'own',
      navigation: { navigate, replace: vi.fn() },
      isHere: () => true,
    } as Partial<FlowScreen>,
    facts: {
      session: { status: 'incomplete', endDate: yesterday } as Session,
      isOwner: true,
      isTreatment: true,
      ...facts,
    },
  }) as LeaveRequest;

beforeEach(() => {
  vi.clearAllMocks();
  alerts = catchAlerts();
  useDataCollectionStore.setState({ listItems: [behavior], encounterAssignmentId: 'own', isLoading: false });
});
afterEach(() => vi.restoreAllMocks());

it('asks before it leaves a running session', async () => {
  const left = leaveSession(request({ isInProgress: true }));
  await alerts.press('Leave Without Ending');
  await left;
  expect(leave).toHaveBeenCalledOnce();
  const ended = leaveSession(request({ isInProgress: true }));
  await alerts.press('End Session');
  await ended;
  expect(endSession).toHaveBeenCalledOnce();
  // The spies are not cleared between the two halves, so a count that is still one shows that
  // ending did not leave as well.
  expect(leave).toHaveBeenCalledOnce();
});

// These requests are built while the file loads, before beforeEach. They still work because
// clearAllMocks empties the shared spies and does not replace them.
it.each<[string, LeaveRequest, boolean]>([
  ['a past session with an unconfirmed behaviour', request(), true],
  ['the same from another tab', request({}, 'general'), false],
  ['one of somebody else', request({ isOwner: false }), false],
  ['a submitted one', request({ session: { status: 'submitted', endDate: yesterday } as Session }), false],
  ['a withdrawn one', request({ session: { status: 'inactive', endDate: yesterday } as Session }), false],
  [
    'one of tomorrow',
    request({
      session: { status: 'scheduled', endDate: addDays(new Date(), 1).toISOString() } as Session,
    }),
    false,
  ],
])('%s: confirmed first is %s', async (_case, from, isConfirmed) => {
  await leaveSession(from);
  // Comparing both counts at once also catches a session that is confirmed and left together,
  // which would give [1, 1].
  expect([navigate.mock.calls.length, leave.mock.calls.length]).toEqual(isConfirmed ? [1, 0] : [0, 1]);
});

it('goes back to the session’s place in the calendar', () => {
  const navigation = { goBack: vi.fn(), popTo: vi.fn() };
  leaveNow(navigation, 'own');
  expect(navigation.popTo).toHaveBeenCalledWith('SessionsList', { scrollToId: 'own' }, { merge: true });
  leaveNow(navigation, undefined);
  expect(navigation.goBack).toHaveBeenCalledOnce();
});
