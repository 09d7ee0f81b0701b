// @vitest-environment jsdom
import { CommonActions, StackActions } from '@react-navigation/native';
import { Alert, Linking } from 'react-native';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { refuseBySystem } from '../../../tests/support/window/refuseBySystem';
import { addLogSink } from '../../ground/logger/logger';
import type { LogRecord } from '../../ground/logger/logRecord';
import { openAppSettings, openExternalUrl } from '../../ground/platform/openExternalUrl';
import { clearNavCallbacks, invokeNavCallback, registerNavCallback } from '../../stores/navCallbacks';
import { confirmLeavePage } from './confirmLeavePage';
import { applyReportOptionsToSource, isBackAction } from './navigationActions';

/**
 * One sink gathers the records of the whole file and is never emptied, so a check on `logged` also
 * sees what earlier tests wrote.
 */
const logged: LogRecord[] = [];
addLogSink({ write: (record) => logged.push(record) });

// Set anew before each test because `restoreAllMocks` takes the spy away again. It records the
// calls to `Alert.alert` and shows nothing.
beforeEach(() => {
  vi.spyOn(Alert, 'alert').mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
});

// Invoking uses a key up: the second call, with 'again', finds nothing to run, so only 'chosen'
// arrives.
test('a callback runs once, and its key is not used again', () => {
  const callback = vi.fn();
  const key = registerNavCallback(callback);
  invokeNavCallback(key, 'chosen');
  invokeNavCallback(key, 'again');
  expect(callback.mock.calls).toEqual([['chosen']]);

  // Clearing forgets the callbacks but does not start the keys over. Otherwise a screen that still
  // holds the forgotten key could run a callback registered later by another one. The count stays
  // at the 1 from the first half.
  const forgotten = registerNavCallback(callback);
  clearNavCallbacks();
  expect(registerNavCallback(callback)).not.toBe(forgotten);
  invokeNavCallback(forgotten);
  expect(callback).toHaveBeenCalledTimes(1);
});

// The registration happens while the first key is still being used up. Were the same key given out
// again, the new callback could be mixed up with the one that is just running.
test('a callback that opens the next screen may register another', () => {
  let next = '';
  const key = registerNavCallback(() => {
    next = registerNavCallback(() => {});
  });
  invokeNavCallback(key);
  expect(next).not.toBe(key);
});

test('leaving asks first, and only the discard button leaves', () => {
  const leave = vi.fn();
  confirmLeavePage(leave);
  // The message, second of the arguments, is skipped; the buttons are the very ones that the alert
  // was given, so pressing them below runs the real handlers.
  const [title, , buttons = []] = vi.mocked(Alert.alert).mock.calls[0] ?? [];
  expect([title, ...buttons.map(({ text }) => text)]).toEqual(['Leave this page?', 'Cancel', 'Leave']);
  // The order counts here: 0 is Cancel and 1 is Leave, as checked just above. Cancel may come
  // without a handler, hence the optional call.
  buttons[0]?.onPress?.();
  expect(leave).not.toHaveBeenCalled();
  buttons[1]?.onPress?.();
  expect(leave).toHaveBeenCalledTimes(1);
});

test('chosen report options go back to the screen that asked', () => {
  const dispatch = vi.fn();
  // Without a route key there is no screen to address, so nothing is dispatched at all.
  applyReportOptionsToSource({ dispatch }, undefined, { months: 3 });
  expect(dispatch).not.toHaveBeenCalled();
  applyReportOptionsToSource({ dispatch }, 'Learner-1', { months: 3 });
  // `source` names the route whose parameters are set. Without it the navigator would take the
  // focused route, which is the options screen and not the one that asked.
  expect(dispatch).toHaveBeenCalledWith({
    type: 'SET_PARAMS',
    payload: { params: { appliedReportOptions: { months: 3 } } },
    source: 'Learner-1',
  });
});

test('a screen is left backwards by every way to an earlier one', () => {
  const { pop, popTo, popToTop, push, replace } = StackActions;
  const back = [CommonActions.goBack(), pop(), popTo('SessionDetails'), popToTop()];
  const onwards = [CommonActions.navigate('Learner'), push('Learner'), replace('Learner')];
  // `every` and `some` together catch both kinds of mistake: a way back that is missing from the
  // set, and a way onwards that has got into it.
  expect([back.every(isBackAction), onwards.some(isBackAction)]).toEqual([true, false]);
});

test('an address that the system refuses is shown to the user and kept out of the log', async () => {
  // The error's own text carries the address as well, so logging that text would be enough to fail
  // the last check.
  vi.spyOn(Linking, 'openURL').mockRejectedValue(new Error('refused mailto:jo@x.example'));
  await openExternalUrl('mailto:jo@x.example', { failureTitle: 'Unable to Open Mail' });
  expect(Alert.alert).toHaveBeenCalledWith(
    'Unable to Open Mail',
    'Please open mailto:jo@x.example in your browser.',
  );
  // Shows first that the failure was logged; without it the absence of the address would prove
  // nothing.
  expect(JSON.stringify(logged)).toContain('no handler — Unable to Open Mail');
  expect(JSON.stringify(logged)).not.toContain('jo@x');
});

test('an address that no program of the system opens is shown, however late the system says so', async () => {
  // The opening seems to succeed here, and the refusal arrives only afterwards through
  // `refuseBySystem`. A refusal of some other address must not raise the alert for this one.
  vi.spyOn(Linking, 'openURL').mockResolvedValue(undefined);
  const texts = { failureTitle: 'Unable to Open Mail', failureMessage: 'Please email jo@x.example.' };
  await openExternalUrl('mailto:jo@x.example', texts);
  refuseBySystem('mailto:another@x.example');
  expect(Alert.alert).not.toHaveBeenCalled();
  refuseBySystem('mailto:jo@x.example');
  // `Object.values` keeps the order in which the texts were written, title and then message, which
  // is the order of the alert's arguments. Comparing all calls also rules out a second alert.
  expect(vi.mocked(Alert.alert).mock.calls).toEqual([Object.values(texts)]);
});

test('a call, which a page can not place, is left to the user', async () => {
  const openURL = vi.spyOn(Linking, 'openURL');
  const failureMessage = 'Please dial 555-0100 from your phone.';
  await openExternalUrl('tel:555-0100', { failureTitle: 'Unable to Start Call', failureMessage });
  expect(openURL).not.toHaveBeenCalled();
  expect(Alert.alert).toHaveBeenCalledWith('Unable to Start Call', failureMessage);
});

test('without a settings page the user is told where to look', async () => {
  await openAppSettings();
  expect(Alert.alert).toHaveBeenCalledWith(
    'Unable to Open Settings',
    'Please open the Settings app and find Vima.',
  );
});
