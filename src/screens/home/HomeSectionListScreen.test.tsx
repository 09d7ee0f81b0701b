// @vitest-environment jsdom
import '../../../tests/support/installedBrowserGlobals';
import { NavigationContainer } from '@react-navigation/native';
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { createPlainStack } from '../../../tests/support/screens/plainStack';
import { renderScreen } from '../../../tests/support/screens/renderScreen';
import * as sessionNames from '../../queries/sessions/sessionNames';
import type { SignatureQueueRow } from '../../stores/home/HomeDashboardState';
import { useHomeDashboardStore } from '../../stores/home/useHomeDashboardStore';
import { HomeSectionListScreen } from './HomeSectionListScreen';

const waiting = (number: number): SignatureQueueRow => ({
  encounterServiceId: `SESSION-${number}`,
  providerId: '',
  sessionStart: null,
  submittedOn: null,
  noteVersion: '1',
  refusalCode: null,
});
const names = { patientName: 'Mia Stone', providerName: null, serviceName: null };

it('draws a list of thousands bit by bit as it is scrolled, and reads only the names that it draws', async () => {
  const readNames = vi
    .spyOn(sessionNames, 'readSessionNames')
    .mockImplementation(async (ids) => new Map(ids.map((id) => [id.toLowerCase(), names])));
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
  const drawnAndRead = () => [screen.queryAllByText('Mia Stone').length, readNames.mock.lastCall?.[0].length];
  await vi.waitFor(() => expect(drawnAndRead()).toEqual([100, 100]));
  screen.getByText('3000');
  const list = screen.getByTestId('home-section-list-scroll');
  Object.defineProperties(list, { scrollHeight: { value: 6500 }, offsetHeight: { value: 800 } });
  list.scrollTop = 5500;
  fireEvent.scroll(list);
  await vi.waitFor(() => expect(drawnAndRead()).toEqual([200, 200]));

  // One is signed: the others stay as they are while the names are read again.
  act(() => useHomeDashboardStore.getState().removeCaregiverSignature('session-0'));
  screen.getByText('2999');
  expect(drawnAndRead()[0]).toBeGreaterThanOrEqual(199);
  expect(screen.queryByText('Client not on this device')).toBeNull();
});
