/*
 * Drives the shared analytics service and compares the log lines, breadcrumbs and tags that come
 * out of error reporting. The service and the flow tracker keep their state between calls, so each
 * test starts with a reset and an emptied capture. Lines are compared whole, after the client's
 * own attributes are taken off, so an attribute that slips through fails a test.
 */
import * as Sentry from '@sentry/browser';
import { beforeEach, expect, test } from 'vitest';
import { captureErrorReports } from '../../../tests/support/errorReports';
import { flowTracker } from '../reporting/flowTracker';
import { analyticsService } from './analyticsService';

const reports = captureErrorReports();
beforeEach(() => {
  analyticsService.reset();
  reports.clear();
});

/** Besides these, the client adds the current screen to every line. */
const ADDED_BY_CLIENT = /^(sentry\.|user\.|app_session_id$)/;
function lastLine() {
  const { message, attributes = {} } = reports.logs.at(-1) ?? {};
  const own = Object.entries(attributes).filter(([name]) => !ADDED_BY_CLIENT.test(name));
  return { message, attributes: Object.fromEntries(own) };
}

test('a line carries only listed attributes and never patient data', () => {
  analyticsService.logEvent('sync_completed', {
    tags: { reason: 'x'.repeat(250), mode: 'a', patientName: 'T', firstName: 'T', method: null },
    data: {
      durationMs: 12,
      queueDepth: 3,
      rows: true,
      wait_ms: '5',
      errorType: 'HTTP',
      silent: false,
      attempt: 2,
    },
  });
  // `mode` is missing because it isn't listed, `method` because it is null, `rows` because it is a
  // boolean and `wait_ms` because it is a text. `screen` stands there although no caller passed
  // it.
  expect(lastLine()).toEqual({
    message: 'analytics.sync_completed',
    attributes: {
      screen: 'None',
      event: 'sync_completed',
      reason: `${'x'.repeat(200)}…`,
      duration_ms: 12,
      queue_depth: 3,
      error_type: 'HTTP',
      silent: false,
      attempt: 2,
    },
  });
  const [breadcrumb] = Sentry.getIsolationScope().getScopeData().breadcrumbs;
  // A breadcrumb loses only patient fields and isn't held to the attribute list, so `mode` stays
  // here though the line dropped it.
  expect(breadcrumb).toMatchObject({ category: 'user', message: 'sync_completed', data: { mode: 'a' } });
  expect(breadcrumb?.data).not.toHaveProperty('patientName');
});

test('lines carry the running flows until a reset', () => {
  const first = flowTracker.start('login');
  const second = flowTracker.start('login');
  expect(second).not.toBe(first);
  analyticsService.trackScreen('Sessions', { route_path: 'Main/Sessions' });
  // Starting a flow again under the same name replaces its id, so the line carries the second one
  // alone.
  expect(lastLine().attributes).toEqual({
    event: 'screen_view',
    screen: 'Sessions',
    route_path: 'Main/Sessions',
    'flow.login': second,
  });
  expect(analyticsService.getCurrentScreen()).toEqual({ screen: 'Sessions', routePath: 'Main/Sessions' });

  // Read before the reset, which replaces the session id; read later, there would be nothing to
  // compare with.
  const sessionId = Sentry.getIsolationScope().getScopeData().tags.app_session_id;
  analyticsService.reset();
  analyticsService.track('logout');
  expect(lastLine().attributes).toEqual({ event: 'logout', screen: 'None' });
  expect(Sentry.getIsolationScope().getScopeData().tags.app_session_id).not.toBe(sessionId);
});
