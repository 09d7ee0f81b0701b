// @vitest-environment jsdom
import { NavigationContainer } from '@react-navigation/native';
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { Text } from 'react-native';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { catchAlerts } from '../../../../tests/support/alerts';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { createPlainStack } from '../../../../tests/support/screens/plainStack';
import { TestWindow } from '../../../../tests/support/screens/TestWindow';
import { toIsoUtc } from '../../../shared/time/dates';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { PaperDataScreen } from './PaperDataScreen';

const clinical = setUpClinicalDb();
const Stack = createPlainStack();
const Sessions = () => <Text>sessions</Text>;
/**
 * Set anew before each test, so that last() can't return an alert from an earlier one.
 */
let alerts: ReturnType<typeof catchAlerts>;

beforeEach(async () => {
  alerts = catchAlerts();
  await clinical.reset();
  useAuthStore.setState({ userId: clinical.id('clinician') });
  const params = { encounterAssignmentId: clinical.id('session-today-1300') };
  render(
    <NavigationContainer initialState={{ routes: [{ name: 'SessionsList' }, { name: 'PaperData', params }] }}>
      <Stack.Navigator>
        <Stack.Screen name="SessionsList" component={Sessions} />
        <Stack.Screen name="PaperData" component={PaperDataScreen} />
      </Stack.Navigator>
    </NavigationContainer>,
    { wrapper: TestWindow },
  );
  // The cards appear only after the rows have been read. Waiting here lets the tests use lookups
  // that don't wait.
  await screen.findByLabelText('Value for Names colors');
});
afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

const type = (target: string, value: string) =>
  fireEvent.change(screen.getByLabelText(`Value for ${target}`), { target: { value } });
/**
 * Lets queued updates from typing finish before the click, so that the save works with the latest
 * texts.
 */
const save = async () => {
  await act(async () => {});
  fireEvent.click(screen.getByRole('button', { name: 'Save paper data' }));
};
/**
 * Reads only observations that have a pending change, which leaves out seeded rows that have none.
 * They are sorted by their text, so the order of saving doesn't matter.
 */
const stored = () =>
  clinical.rows(
    `SELECT kvtemr_valuetext AS text, msemr_effectivetypedatetime AS time FROM msemr_observation
     WHERE id IN (SELECT recordId FROM __pending_changes) ORDER BY kvtemr_valuetext`,
  );

it('stores the values that were filled in, under the time of the session, and closes', async () => {
  // The value is trimmed to "4", and the target with only spaces is skipped, so two of the three
  // typed fields are stored and the message says 2.
  type('Names colors', ' 4 ');
  type('Asks questions', '   ');
  type('Names foods', '7.5');
  await save();
  await waitFor(() => expect(alerts.last()?.message).toBe('2 paper data entry(ies) saved.'));
  const values = await stored();
  expect(values.map(({ text }) => text)).toEqual(['4', '7.5']);
  const [session] = await clinical.rows<{ start: string }>(
    'SELECT kvt_periodstart AS start FROM kvt_encounterassignment WHERE id = ?',
    clinical.id('session-today-1300'),
  );
  // Each value carries the start of the session as its time, not the moment at which it was typed
  // in.
  for (const { time } of values) expect(time).toBe(toIsoUtc(session?.start));
  await act(() => alerts.press('OK'));
  expect(screen.queryByText('Paper Data')).toBeNull();
});

it('asks for a value when there is none, and stores one for each target when one was corrected after a failed save', async () => {
  type('Names colors', ' ');
  await save();
  expect(alerts.last()?.title).toBe('No Data');
  type('Names colors', '4');
  type('Names foods', '7');
  // The trigger refuses only the value 7, so the save fails although the other value is
  // acceptable.
  await clinical.rows(`CREATE TRIGGER refuse BEFORE INSERT ON msemr_observation WHEN NEW.kvtemr_valuetext = '7'
    BEGIN SELECT RAISE(ABORT, 'refused'); END`);
  await save();
  await waitFor(() => expect(alerts.last()?.message).toBe('Failed to save paper data.'));
  await clinical.rows('DROP TRIGGER refuse');
  // The 4 from the failed save is corrected before the retry. The result has to be exactly 5 and
  // 7: a leftover 4 would mean that one target had two values.
  type('Names colors', '5');
  await save();
  await waitFor(() => expect(alerts.last()?.title).toBe('Saved'));
  expect((await stored()).map(({ text }) => text)).toEqual(['5', '7']);
});
