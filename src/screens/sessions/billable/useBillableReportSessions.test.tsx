// @vitest-environment jsdom
import { act, renderHook, waitFor } from '@testing-library/react';
import { addDays } from 'date-fns';
import { expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useSessionsStore } from '../../../stores/sessions/useSessionsStore';
import { periodOfDays } from './reportPeriods';
import { useBillableReportSessions } from './useBillableReportSessions';

/**
 * vi.mock is lifted above the imports, so the set that its factory uses must be created up there
 * as well.
 */
const landed = vi.hoisted(() => new Set<() => void>());
// Collects the listeners instead of waiting for a sync, so that the test decides when one has
// landed. The returned function unsubscribes, as the caller expects.
vi.mock('../../../services/sync/onSyncLanded', () => ({
  onSyncLanded(listener: () => void) {
    landed.add(listener);
    return () => landed.delete(listener);
  },
}));

const clinical = setUpClinicalDb();

it('tells of a session that was submitted since, also when the calendar shows other days by now', async () => {
  useAuthStore.setState({ userId: clinical.id('clinician'), isAuthenticated: true });
  const period = periodOfDays(addDays(new Date(), -60), new Date());
  const { filters } = useSessionsStore.getState();
  const { result } = renderHook(() => useBillableReportSessions(period, filters));
  const ready = clinical.id('session-ready');
  // Looks at the newest result each time, and gives undefined until the first read is in.
  const statusOf = (id: string) => result.current.sessions?.find((session) => session.id === id)?.status;
  // The first read must be in before the row changes; otherwise it might already find the new
  // status, and the second read would prove nothing.
  await waitFor(() => expect(statusOf(ready)).toBe('ready-to-submit'));
  await clinical.rows("UPDATE kvt_encounterassignment SET statuscode = 'Submitted' WHERE id = ?", ready);
  // Goes through the listeners as a landed sync would. The new status arrives only after another
  // asynchronous read, hence the second wait.
  act(() => {
    for (const listener of landed) listener();
  });
  await waitFor(() => expect(statusOf(ready)).toBe('submitted'));
});
