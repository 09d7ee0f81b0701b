/*
 * Gives powerEventOf sample lines of the monitor's output and checks which event it reads from
 * them, or that it reads none.
 */
import { expect, test } from 'vitest';
import { powerEventOf } from './powerMonitor';

const OWN = '/org/freedesktop/login1/session/_32: org.freedesktop';
const OTHER = '/org/freedesktop/login1/session/c1: org.freedesktop';
const MACHINE = '/org/freedesktop/login1: org.freedesktop.login1.Manager';

test.each([
  [`${OWN}.login1.Session.Lock ()`, 'lock-screen'],
  [`${OWN}.DBus.Properties.PropertiesChanged ('…Session', {'LockedHint': <false>}, @as [])`, 'unlock-screen'],
  [`${OTHER}.login1.Session.Lock ()`, undefined],
  [`${MACHINE}.PrepareForSleep (true,)`, 'suspend'],
])('%s means %s in session 2', (line, event) => {
  expect(powerEventOf(line, '2')).toBe(event);
});

test('without a known session, every lock counts', () => {
  // An empty id and not undefined, which would bring in the default XDG_SESSION_ID; being falsy,
  // it turns the session filter off.
  expect(powerEventOf(`${OTHER}.login1.Session.Lock ()`, '')).toBe('lock-screen');
});
