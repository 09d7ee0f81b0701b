/*
 * Runs series of pulls through the reporter and checks which warnings become events of their own
 * and which stay breadcrumbs. The helper `pull` plays one whole pull: it announces the server's
 * failures first and then reports the pull, as the reporter needs that order to know whose failure
 * it was. What the reporter remembers carries over from pull to pull within a test.
 */
import { beforeEach, expect, it, vi } from 'vitest';
import '../../../../tests/support/installedBrowserGlobals';
import type { Logger } from '../../../ground/logger/logger';
import { BREADCRUMB_ONLY_KEY } from '../../../ground/logger/logRecord';

const REFUSED = "Invalid object name 'msemr_goal'.";
const FAULT = 'Connection Timeout Expired. The timeout period elapsed.';
const OWN = 'could not store the rows';

type Pull = [failures: Record<string, string>, isReported: boolean];

let reports: typeof import('./reportPullFailures');
// The reporter keeps its memory in module variables, so each test loads the module afresh.
beforeEach(async () => {
  vi.resetModules();
  reports = await import('./reportPullFailures');
});

/** Whether the pull's warning is an event of its own; null when there is none. */
function pull(failures: Record<string, string>, cutBySuspension = false): boolean | null {
  const warn = vi.fn();
  const log = { warn, note: vi.fn() } as unknown as Logger;
  for (const [table, text] of Object.entries(failures)) {
    // A failure of the device itself is never announced as the server's, which is why it is
    // reported each time.
    if (text !== OWN)
      reports.reportServerTableFailure(log, table, `${text}\nRequestId:${crypto.randomUUID()}`);
  }
  warn.mockClear();
  // The request number differs from the one announced above, so the two texts match only if that
  // line is ignored.
  const byTable = new Map(Object.entries(failures).map(([table, text]) => [table, `${text}\nRequestId:1`]));
  reports.reportPullFailures(log, byTable, 5, cutBySuspension);
  const [call] = warn.mock.calls;
  return call ? !call[1]?.[BREADCRUMB_ONLY_KEY] : null;
}

it.each<[name: string, pulls: Pull[]]>([
  [
    'a refusal once, however its request is numbered',
    [
      [{ msemr_goal: REFUSED }, true],
      [{ msemr_goal: REFUSED }, false],
      [{ msemr_goal: REFUSED, contact: REFUSED }, true],
    ],
  ],
  [
    'lost connections of the server from the third pull in a row',
    [
      [{ msemr_goal: FAULT }, false],
      [{ msemr_goal: FAULT }, false],
      [{ msemr_goal: FAULT }, true],
    ],
  ],
  [
    'a failure of this device each time',
    [
      [{ msemr_goal: OWN }, true],
      [{ msemr_goal: OWN }, true],
    ],
  ],
])('reports %s', (_, pulls) => {
  // The pulls run in order, and each result depends on those before it.
  expect(pulls.map(([failures]) => pull(failures))).toEqual(pulls.map(([, isReported]) => isReported));
});

it('begins to count anew after a pull without the fault, and leaves out one that a suspended device cut', () => {
  // The refusal in the third pull ends the streak of two faults. The next fault therefore counts
  // as the first; without the reset it would be the third and be reported.
  expect([pull({ contact: FAULT }), pull({ contact: FAULT }), pull({ contact: REFUSED })]).toEqual([
    false,
    false,
    true,
  ]);
  expect(pull({ contact: FAULT })).toBe(false);
  expect(pull({})).toBeNull();
  // A cut pull doesn't mark the refusal as reported, so the same refusal is still news in the next
  // one.
  expect(pull({ msemr_goal: REFUSED }, true)).toBe(false);
  expect(pull({ msemr_goal: REFUSED })).toBe(true);
});
