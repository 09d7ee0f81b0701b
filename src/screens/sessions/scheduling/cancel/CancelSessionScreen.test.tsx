// @vitest-environment jsdom
import '../../../../../tests/support/installedBrowserGlobals';
import { createNavigationContainerRef, NavigationContainer } from '@react-navigation/native';
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { Alert } from 'react-native';
import { afterEach, expect, it, vi } from 'vitest';
import { createPlainStack } from '../../../../../tests/support/screens/plainStack';
import { TestWindow } from '../../../../../tests/support/screens/TestWindow';
import { useSessionsStore } from '../../../../stores/sessions/useSessionsStore';
import { CancelSessionScreen } from './CancelSessionScreen';

// Unmounts what a test rendered, so that its screens cannot turn up in the queries of the next
// one.
afterEach(cleanup);

const Stack = createPlainStack();

it('cancels with the code of the chosen reason, once the user is sure', async () => {
  const navigation = createNavigationContainerRef<Record<string, undefined>>();
  // No dialog appears; the test reads the title and the buttons from the arguments of the last
  // call.
  const alert = vi.spyOn(Alert, 'alert').mockImplementation(() => {});
  // The screen leaves only when the store reports success, hence the true. It looks the function
  // up through getState at the press, so it meets this spy.
  const cancelSession = vi.spyOn(useSessionsStore.getState(), 'cancelSession').mockReturnValue(true);
  // Without an index the last route is the focused one. Two routes lie beneath it so that the way
  // out can be told apart: a plain step back would end at SessionScheduling, popping to the top at
  // SessionsList.
  const routes = [
    { name: 'SessionsList' },
    { name: 'SessionScheduling' },
    { name: 'CancelSession', params: { encounterAssignmentId: 'today' } },
  ];
  render(
    <NavigationContainer ref={navigation} initialState={{ routes }}>
      <Stack.Navigator>
        <Stack.Screen name="SessionsList" component={Nothing} />
        <Stack.Screen name="SessionScheduling" component={Nothing} />
        <Stack.Screen name="CancelSession" component={CancelSessionScreen} />
      </Stack.Navigator>
    </NavigationContainer>,
    { wrapper: TestWindow },
  );
  const confirm = () => fireEvent.click(screen.getByLabelText('Confirm cancellation reason'));
  confirm();
  expect(alert.mock.lastCall?.[0]).toBe('Reason Required');
  fireEvent.click(screen.getByRole('radio', { name: 'Cancellation reason: School closure' }));
  confirm();
  // The dialog is open now, but opening it must not cancel anything yet.
  expect(cancelSession).not.toHaveBeenCalled();
  // Presses the destructive button by hand. If it were missing, the optional calls would do
  // nothing and the next expectation would fail.
  alert.mock.lastCall?.[2]?.find(({ style }) => style === 'destructive')?.onPress?.();
  expect(cancelSession).toHaveBeenCalledWith('today', 'SchoolClosure');
  // The screen navigates in an effect after a further render, so the route has to be waited for.
  await waitFor(() => expect(navigation.getCurrentRoute()?.name).toBe('SessionsList'));
});

function Nothing() {
  return null;
}
