/*
 * Drives the reporter through its public calls and reads the outcome from the isolation scope of
 * Sentry, where user, tags and contexts end up. The reporter keeps its state in one shared
 * instance, so the module is loaded anew before each test. Time is faked because the age of the
 * last error is measured with the clock.
 */
import * as Sentry from '@sentry/browser';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { captureErrorReports } from '../../../tests/support/errorReports';

captureErrorReports();
let errorReporter: typeof import('./errorReporter').errorReporter;

beforeEach(async () => {
  vi.useFakeTimers();
  vi.resetModules();
  ({ errorReporter } = await import('./errorReporter'));
});
afterEach(() => vi.useRealTimers());

const scope = () => Sentry.getIsolationScope().getScopeData();

test('remembers the e-mail of the last 32 users', () => {
  errorReporter.setUser('u0', 'a@b.org');
  errorReporter.clearUser();
  errorReporter.setUser('u0');
  expect(scope().user).toEqual({ id: 'u0', email: 'a@b.org' });

  // With u0 these make 33 ids, one over the limit, so u0 is pushed out together with its e-mail.
  for (let i = 1; i <= 32; i++) errorReporter.setUser(`u${i}`);
  expect(errorReporter.hasPublishedUserId('u0')).toBe(false);
  errorReporter.setUser('u0');
  expect(scope().user).toEqual({ id: 'u0' });
});

test('reports the engineer during a support session and the ordinary user after it', () => {
  errorReporter.setUser('u1', 'own@b.org');
  errorReporter.setSupportSession({ sessionId: null, engineerEmail: 'eng@b.org', targetEmail: 't@b.org' });
  expect(scope().tags).toMatchObject({ support_session: 'true', support_session_id: 'starting' });

  errorReporter.setSupportSession({ sessionId: 's-1', engineerEmail: 'eng@b.org', targetEmail: 't@b.org' });
  // During the session this call names the target only; the stored ordinary user stays u1, which
  // is why the end of the session can bring it back.
  errorReporter.setUser('target-7', 'other@b.org');
  expect(scope().user).toEqual({ email: 'eng@b.org' });
  expect(scope().tags).toMatchObject({ support_session_id: 's-1', support_target_user_id: 'target-7' });
  expect(scope().contexts.support_session).toEqual({
    session_id: 's-1',
    engineer_email: 'eng@b.org',
    target_email: 'other@b.org',
  });

  errorReporter.setSupportSession(null);
  expect(scope().user).toEqual({ id: 'u1', email: 'own@b.org' });
  expect(scope().tags).toMatchObject({ support_session: 'false', support_session_id: 'none' });
  expect(scope().contexts.support_session).toBeFalsy();
});

test('sends a tag only when its value looks like one', () => {
  errorReporter.setScreen('Learner Jane');
  expect(scope().tags.screen).toBe('None');
  // The name has 79 characters and is cut to 64, whereas the name with a space above is replaced
  // as a whole.
  errorReporter.setScreen(`Sessions/${'x'.repeat(70)}`);
  expect(scope().tags.screen).toHaveLength(64);
  errorReporter.setOrganization('north');
  errorReporter.setOrganization('');
  expect(errorReporter.getOrganization()).toBe('north');
});

test('gives the last error event for ten minutes', () => {
  errorReporter.noteErrorEventId('e1');
  // The limit itself still counts as recent; one millisecond more does not.
  vi.advanceTimersByTime(600_000);
  expect(errorReporter.getRecentErrorEventId()).toBe('e1');
  vi.advanceTimersByTime(1);
  expect(errorReporter.getRecentErrorEventId()).toBeNull();
});

test('gives nobody the last error of the person before', () => {
  errorReporter.setUser('u1', 'ada@practice.example');
  errorReporter.noteErrorEventId('e1');
  // The e-mail decides who the person is: a new id with the same address keeps the error, another
  // address drops it.
  errorReporter.setUser('u2', 'ada@practice.example');
  expect(errorReporter.getRecentErrorEventId()).toBe('e1');
  errorReporter.setUser('u3', 'ben@practice.example');
  expect(errorReporter.getRecentErrorEventId()).toBeNull();
});
