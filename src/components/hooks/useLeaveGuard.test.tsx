// @vitest-environment jsdom
import { createNavigationContainerRef, NavigationContainer } from '@react-navigation/native';
import { act, cleanup, render } from '@testing-library/react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createPlainStack } from '../../../tests/support/screens/plainStack';
import { isAppBusy } from '../../database/base/busyHolds';
import { hasUnsavedForms } from '../../ground/platform/unsavedForms';
import { useLeaveGuard } from './useLeaveGuard';

const Stack = createPlainStack();
const navigation = createNavigationContainerRef<{ List: undefined; Editor: undefined; Parts: undefined }>();
/**
 * Shared between the components and the tests: `ask` and `Editor` fill it, the tests read it. Only
 * `attempts` starts afresh for each test.
 */
const held: { proceed?: () => void; leave?: () => void; attempts: number } = { attempts: 0 };

function List() {
  return null;
}

/**
 * Never proceeds by itself, so the navigation stays held until a test calls `held.proceed`.
 */
function ask(proceed: () => void) {
  held.attempts += 1;
  held.proceed = proceed;
}

function Editor() {
  held.leave = useLeaveGuard(true, ask);
  return null;
}

function Part() {
  useLeaveGuard(true, ask);
  return null;
}

/**
 * Two guards on one screen: a single `goBack` reaches both with the same action, and the hook's
 * set of held actions lets only the first one ask.
 */
const Parts = () => [<Part key="comment" />, <Part key="reason" />];

beforeEach(async () => {
  held.attempts = 0;
  render(
    <NavigationContainer ref={navigation}>
      <Stack.Navigator>
        <Stack.Screen name="List" component={List} />
        <Stack.Screen name="Editor" component={Editor} />
        <Stack.Screen name="Parts" component={Parts} />
      </Stack.Navigator>
    </NavigationContainer>,
  );
  // Puts Editor on top of List, so that going back has somewhere to lead.
  await act(async () => navigation.navigate('Editor'));
});

afterEach(cleanup);

const screen = () => navigation.getCurrentRoute()?.name;

test('going back from unsaved work is held until the user says so', async () => {
  expect([isAppBusy(), hasUnsavedForms()]).toEqual([true, true]);
  await act(async () => navigation.goBack());
  expect([screen(), held.attempts]).toEqual(['Editor', 1]);
  // Dispatches the very action that was held, which React Navigation then lets through. Editor
  // unmounts, and that releases the busy hold and the unsaved form.
  await act(async () => held.proceed?.());
  expect([screen(), isAppBusy(), hasUnsavedForms()]).toEqual(['List', false, false]);
});

test('leaving after a save asks nothing, although the work still counts as changed', async () => {
  // `leave` raises the hook's count; the next render lifts the guard, and only then does an effect
  // go back. `isDirty` stays true throughout.
  await act(async () => held.leave?.());
  expect([screen(), held.attempts]).toEqual(['List', 0]);
});

test('a screen with unsaved work in two places asks once each time', async () => {
  await act(async () => navigation.navigate('Parts'));
  await act(async () => navigation.goBack());
  // A second `goBack` is a new action, so it asks again: two attempts in total, not four for two
  // guards.
  await act(async () => navigation.goBack());
  expect([screen(), held.attempts]).toEqual(['Parts', 2]);
  await act(async () => held.proceed?.());
  // Editor is guarded as well, but it is uncovered rather than removed, so the attempts stay at 2.
  expect([screen(), held.attempts]).toEqual(['Editor', 2]);
});
