// @vitest-environment jsdom
import { useNavigation } from '@react-navigation/native';
import { act, cleanup, fireEvent, renderHook, screen, waitFor, within } from '@testing-library/react';
import { format, subDays, subMonths } from 'date-fns';
import { afterEach, expect, it } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { renderRoute } from '../../../tests/support/screens/renderRoute';
import { STORAGE_KEYS } from '../../config/storageKeys';
import { bumpAppDataWriteEpoch } from '../../database/base/appDataWriteEpoch';
import { envKey } from '../../ground/environment/accountStorageNames';
import { preferencesStorage } from '../../ground/storage/preferencesStorage';
import { fetchActivityReportGoals } from '../../queries/observations/activityReport';
import { toLocalDateOnly } from '../../shared/time/dates';
import { ActivityReportScreen } from './activity/ActivityReportScreen';
import { useChartHistories } from './activity/useChartHistories';
import { CareTeamManagementScreen } from './careTeam/CareTeamManagementScreen';

/**
 * The tests render whole screens, or the chart hook alone, against one clinical database that they
 * share. Whoever changes rows for a check in between resets the database at the end, so that the
 * next test finds the original records. Ids are looked up by name through clinical.id.
 */
const clinical = setUpClinicalDb();
// Unmounts what a test rendered. Otherwise the queries of the next test, which search the whole
// document, would find elements of two screens.
afterEach(cleanup);

/**
 * Local calendar days counted back from now: day(0) is today and day(14) two weeks ago. The ranges
 * move with the clock, so they keep matching records dated relative to today.
 */
const day = (daysAgo: number) => format(subDays(new Date(), daysAgo), 'yyyy-MM-dd');
/**
 * A report on the last two weeks without graphs. The given fields come last and replace the
 * defaults.
 */
const params = (fields = {}) => ({
  patientId: clinical.id('mia'),
  episodeOfCareId: clinical.id('mia-episode'),
  displayGraphs: false,
  startDate: day(14),
  endDate: day(0),
  originRouteKey: 'details',
  ...fields,
});
/**
 * Set anew at each render of the wrapper below, so a test can go back without a button on the
 * screen. The parentheses there are needed, as a line starting with a brace would be read as a
 * block.
 */
let goBack = () => {};
function ReportWithWayBack() {
  ({ goBack } = useNavigation());
  return <ActivityReportScreen />;
}
const button = (name: string | RegExp) => screen.findByRole('button', { name });

it('reports what was done, folds sections away, and opens targets and goals', async () => {
  renderRoute('ActivityReport', params({ displayGraphs: true }), ActivityReportScreen, []);
  // Not none: nobody knows yet.
  await screen.findByLabelText('Total Sessions: —');
  // Waiting for the graph button means that the data have arrived, so the checks after it can look
  // at once without waiting.
  await button('Names colors graph');
  expect(screen.getByLabelText(/^Total Sessions: [1-9]/)).toBeTruthy();
  expect(screen.getByLabelText(/^Targets Addressed: [1-9]/)).toBeTruthy();
  expect(screen.getByText(/^Mastered on: /)).toBeTruthy();
  expect(screen.getByRole('img', { name: /^Mastered on: / })).toBeTruthy();
  expect(screen.queryByText(/may be missing/)).toBeNull();

  fireEvent.click(await button('Targets in progress section, expanded'));
  // A string name must match in full, so the "Names colors graph" button would not count here.
  // Only the row of the target itself has to be gone.
  expect(screen.queryByRole('button', { name: 'Names colors' })).toBeNull();
  fireEvent.click(await button('Targets in progress section, collapsed'));
  fireEvent.click(await button('Names colors'));
  await screen.findByText(/^TargetConfiguration /);
});

it('tells the new phase of a target after a visit to it, and keeps its chart', async () => {
  renderRoute('ActivityReport', params({ displayGraphs: true }), ReportWithWayBack, []);
  await button('Names colors graph');
  // The lookahead leaves out the graph of "Names colors" and takes one of another target. The
  // element itself is kept, to be compared after the return.
  const [chart] = screen.getAllByRole('button', { name: /^(?!Names colors).* graph$/ });
  fireEvent.click(await button('Names colors'));
  await screen.findByText(/^TargetConfiguration /);
  await clinical.put('kvt_goallifecycleactivity', {
    id: 'paused now',
    kvt_goal_id: clinical.id('mia-trials'),
    kvt_lifecyclestatus: 'OnHold',
    kvt_changedon: new Date().toISOString(),
    statecode: 'Active',
  });
  // The row was written straight to the database, so the write epoch is raised by hand before the
  // report is shown again.
  bumpAppDataWriteEpoch();
  await act(async () => goBack());
  await button('On hold/Deactivated targets section, expanded');
  // Checks for the very same element, not an equal one: a chart that was thrown away and drawn
  // again would fail. A chart that was never found fails too, since no document contains null.
  expect(document.contains(chart ?? null)).toBe(true);
  await clinical.reset();
});

it('says when nothing happened, or when the learner is not there', async () => {
  // A month far in the past, in which the learner has no activity.
  const quiet = { startDate: '2001-01-01', endDate: '2001-01-31' };
  renderRoute('ActivityReport', params(quiet), ActivityReportScreen, []);
  await screen.findByText('There is no target activity within the selected date range.');
  // The device doesn't know.
  await screen.findByText(/^Data from before .* may be missing\. To have them here, /);
  cleanup();
  renderRoute('ActivityReport', params({ patientId: 'unknown' }), ActivityReportScreen, []);
  await screen.findByText('Patient not found.');
});

it('tells of missing data of a learner who was taken over after the device was set up', async () => {
  // The stored history starts in the month of the report's first day, so the device setting alone
  // gives no cause for the warning. It must come from the learner's own assignment, until the
  // update below moves that back to the same day.
  const firstDay = subMonths(new Date(), 9);
  preferencesStorage.setString(envKey(STORAGE_KEYS.HISTORY_START), format(firstDay, 'yyyy-MM'));
  const range = { startDate: format(firstDay, 'yyyy-MM-dd') };
  renderRoute('ActivityReport', params(range), ActivityReportScreen, []);
  await screen.findByText(/^Data from before .* may be missing/);
  cleanup();
  await clinical.rows(
    'UPDATE kvt_encounterassignment SET kvt_periodstart = ? WHERE id = ?',
    firstDay.toISOString(),
    clinical.id('session-ready'),
  );
  renderRoute('ActivityReport', params(range), ActivityReportScreen, []);
  // Waits for a real count first. The absence of the warning would prove nothing while the report
  // is still loading.
  await screen.findByLabelText(/^Total Sessions: [1-9]/);
  expect(screen.queryByText(/may be missing/)).toBeNull();
  await clinical.reset();
});

it('charts only the data of the person to whom the report is narrowed, with the changes of everybody', async () => {
  const [clinician, supervisor, target] = ['clinician', 'supervisor', 'mia-trials'].map(clinical.id);
  const scope = { learnerId: clinical.id('mia'), startDate: null, endDate: null, providerId: clinician };
  // Gives the supervisor all observations of the target outside one session. The clinician is left
  // with that session's, which is why exactly one performer is expected below.
  await clinical.rows(
    'UPDATE msemr_observation SET kvt_performer_id = ? WHERE kvt_target_id = ? AND kvt_encounterservice_id <> ?',
    supervisor,
    target,
    clinical.id('session-ready'),
  );
  const found = { scope, goals: await fetchActivityReportGoals(scope) };
  const { result, rerender } = renderHook((report) => useChartHistories(report, true), {
    initialProps: found,
  });
  await waitFor(() => expect(result.current.isLoading).toBe(false));
  const history = result.current.historyOf(target ?? '');
  expect(history.filter(({ type }) => type === 'dtt').map(({ performerId }) => performerId)).toEqual([
    clinician,
  ]);
  // Phase changes are not filtered by provider, so they remain in a narrowed chart.
  expect(history.some(({ type }) => type === 'phaseChange')).toBe(true);
  // Until the data of the next person are read there are none.
  rerender({ ...found, scope: { ...scope, providerId: supervisor } });
  // Checked right after the new scope, without waiting: the clinician's data must not appear for a
  // moment as the supervisor's.
  expect([result.current.isLoading, result.current.historyOf(target ?? '')]).toEqual([true, []]);
  // Lets the second read finish before the database is reset beneath it.
  await waitFor(() => expect(result.current.isLoading).toBe(false));
  await clinical.reset();
});

it('charts the days of the report and no others', async () => {
  const scope = { learnerId: clinical.id('mia'), startDate: day(1), endDate: day(0) };
  const found = { scope, goals: await fetchActivityReportGoals(scope) };
  // The report object is made outside the callback, so every render gets the same one and the hook
  // sees no new report.
  const { result } = renderHook(() => useChartHistories(found, true));
  await waitFor(() => expect(result.current.isLoading).toBe(false));
  // Several records of one day are fine, so the days are compared as a set.
  const days = result.current.historyOf(clinical.id('mia-trials')).map(({ date }) => toLocalDateOnly(date));
  // There was another session a week ago, which such a short report's charts have room for.
  expect([...new Set(days)]).toEqual([day(0)]);
});

it('narrows the report to one member of the care team', async () => {
  renderRoute('CareTeamManagement', params(), CareTeamManagementScreen, []);
  const pills = await screen.findAllByRole('button', { name: /^Provider / });
  // Only the first pill is pressed at the start. With three pills the expected list is true,
  // false, false.
  expect(pills.map((pill) => pill.getAttribute('aria-pressed'))).toEqual(
    pills.map((_, index) => String(index === 0)),
  );
  const [clinician] = await clinical.rows<{ fullname: string }>(
    'SELECT fullname FROM contact WHERE id = ?',
    clinical.id('clinician'),
  );
  fireEvent.click(await button(`Provider ${clinician?.fullname}`));
  // Looks only inside the report, apart from the provider pills around it.
  const report = within(screen.getByTestId('activity-report-scroll'));
  fireEvent.click(await report.findByRole('button', { name: 'Names colors' }));
  // The chosen provider has to travel on to the target's page: the text shown there must list the
  // clinician's id first among the selected ones.
  await screen.findByText(
    new RegExp(`^TargetConfiguration .*"selectedProviderIds":\\["${clinical.id('clinician')}"`),
  );

  cleanup();
  // Without participants there is nobody to choose, and the screen has to say so instead of
  // showing an empty row of pills.
  await clinical.rows('DELETE FROM msemr_careteamparticipant');
  renderRoute('CareTeamManagement', params(), CareTeamManagementScreen, []);
  await screen.findByText('No providers are assigned to this care team.');
});
