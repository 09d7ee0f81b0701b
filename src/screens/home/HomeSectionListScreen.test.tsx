// @vitest-environment jsdom
import '../../../tests/support/installedBrowserGlobals';
import { NavigationContainer } from '@react-navigation/native';
import { fireEvent, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { createPlainStack } from '../../../tests/support/screens/plainStack';
import { renderScreen } from '../../../tests/support/screens/renderScreen';
import type { SignatureQueueRow } from '../../stores/home/HomeDashboardState';
import { useHomeDashboardStore } from '../../stores/home/useHomeDashboardStore';
import { HomeSectionListScreen } from './HomeSectionListScreen';

/**
 * The ids differ because rows need their own identity in a list, while the patient name is the
 * same on all of them, so that counting that text counts the drawn rows.
 */
const waiting = (number: number): SignatureQueueRow => ({
  encounterServiceId: `session-${number}`,
  providerId: '',
  sessionStart: null,
  submittedOn: null,
  noteVersion: '1',
  patientName: 'Mia Stone',
  providerName: null,
  serviceName: null,
  refusalCode: null,
});

it('draws a list of thousands bit by bit as it is scrolled', async () => {
  // `load` is replaced because the screen calls it on focus, and a real read could overwrite these
  // rows. `sessions` is an empty list, not null, so it counts as read.
  useHomeDashboardStore.setState({
    load: vi.fn(),
    sessions: [],
    caregiverSignatures: Array.from({ length: 3000 }, (_, index) => waiting(index)),
  });
  const Stack = createPlainStack();
  await renderScreen(
    <NavigationContainer
      initialState={{ routes: [{ name: 'HomeSectionList', params: { sectionKey: 'signatures' } }] }}
    >
      <Stack.Navigator>
        <Stack.Screen name="HomeSectionList" component={HomeSectionListScreen} />
      </Stack.Navigator>
    </NavigationContainer>,
  );
  const drawn = () => screen.getAllByText('Mia Stone').length;
  // 100 of the 3000 rows are drawn at first, yet the heading must tell the full count.
  expect(drawn()).toBe(100);
  screen.getByText('3000');
  const list = screen.getByTestId('home-section-list-scroll');
  // jsdom does no layout, so the sizes are set by hand. Scrolled to 5500 with 800 visible, the
  // list's lower edge is at 6300, 200 short of the end, which is near enough to draw the next 100.
  Object.defineProperties(list, { scrollHeight: { value: 6500 }, offsetHeight: { value: 800 } });
  list.scrollTop = 5500;
  fireEvent.scroll(list);
  expect(drawn()).toBe(200);
});
