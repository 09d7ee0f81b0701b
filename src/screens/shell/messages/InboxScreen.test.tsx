// @vitest-environment jsdom
import { NavigationContainer } from '@react-navigation/native';
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { Dimensions } from 'react-native';
import { afterEach, expect, it, vi } from 'vitest';
import { createPlainStack } from '../../../../tests/support/screens/plainStack';
import { TestWindow } from '../../../../tests/support/screens/TestWindow';
import { InboxScreen } from './InboxScreen';

const Stack = createPlainStack();
afterEach(cleanup);

// Both channels of a learner are shown in the same pane, so text could leak from one to the other.
// Going there and back checks both halves: the family field starts empty, and the care team draft
// is still held.
it('keeps what is typed for the care team out of the field of the family', () => {
  // A wide window brings up the list and the thread side by side. The stack has no Thread screen
  // to navigate to, so the test depends on this layout.
  vi.spyOn(Dimensions, 'get').mockReturnValue({ width: 1280, height: 820, scale: 1, fontScale: 1 });
  render(
    <NavigationContainer>
      <Stack.Navigator>
        <Stack.Screen name="Inbox" component={InboxScreen} />
      </Stack.Navigator>
    </NavigationContainer>,
    { wrapper: TestWindow },
  );
  // A function, so that each check looks up the field that is on the screen after the latest
  // click.
  const field = () => screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Message input' });
  fireEvent.click(screen.getByRole('button', { name: /^Avery Quinn, Care team/ }));
  fireEvent.change(field(), { target: { value: 'Not for the parents' } });
  fireEvent.click(screen.getByRole('tab', { name: 'Family channel' }));
  expect(field().value).toBe('');
  fireEvent.click(screen.getByRole('tab', { name: 'Care team channel' }));
  expect(field().value).toBe('Not for the parents');
});
