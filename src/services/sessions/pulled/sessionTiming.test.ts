import { Alert } from 'react-native';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { databaseService } from '../../../database/databaseService';
import * as environmentVariables from '../../../queries/environmentVariables';
import * as sessions from '../../../queries/sessions/sessions';
import { readServerRecords } from '../../sync/push/rows/readServerRecords';
import { sessionTimingGate } from '../editing/sessionTimingGate';
import { SessionRefreshService } from './SessionRefreshService';

vi.mock('../../sync/push/rows/readServerRecords', async (original) => ({
  ...(await original<typeof import('../../sync/push/rows/readServerRecords')>()),
  readServerRecords: vi.fn(),
}));

const clinical = setUpClinicalDb();
beforeEach(async () => {
  vi.restoreAllMocks();
  await clinical.reset();
});

const session = () => clinical.id('session-ready');
const set = (column: string, value: string) =>
  clinical.rows(`UPDATE kvt_encounterassignment SET ${column} = ? WHERE id = ?`, value, session());

describe('before the signature', () => {
  beforeEach(() => {
    vi.spyOn(environmentVariables, 'getSessionTimingFeatureFlag').mockResolvedValue(true);
  });

  it.each([
    ['Edit', 'switchToSessionEditMode'],
    ['Confirm', 'proceedToSignAndSubmit'],
  ])('moved times are confirmed: %s', async (choice, answer) => {
    const alert = vi.spyOn(Alert, 'alert').mockImplementation((_title, _message, buttons) => {
      buttons?.find(({ text }) => text === choice)?.onPress?.();
    });
    await set('kvt_scheduledperiodstart', '2020-01-01 10:00:00');
    expect(await sessionTimingGate(session())).toBe(answer);
    expect(alert.mock.calls[0]?.[1]).toMatch(/ended your session\. \d+:\d\d [AP]M - \d+:\d\d [AP]M\.$/);
  });

  it('times as scheduled, and times that cannot be read, raise no question', async () => {
    const alert = vi.spyOn(Alert, 'alert');
    const stored = await sessions.getAssignmentById(session());
    await set('kvt_scheduledperiodstart', String(stored?.periodStart).replace(' ', 'T'));
    expect(await sessionTimingGate(session())).toBe('proceedToSignAndSubmit');
    vi.spyOn(sessions, 'getAssignmentById').mockRejectedValue(new Error('closed'));
    expect(await sessionTimingGate(session())).toBe('proceedToSignAndSubmit');
    expect(alert).not.toHaveBeenCalled();
  });
});

describe('the times on the server', () => {
  const serverHolds = (row: Record<string, unknown>) =>
    vi.mocked(readServerRecords).mockResolvedValue([{ [session().toUpperCase()]: row }]);

  it('replace the local ones together, or not at all when one was changed here', async () => {
    const stored = await sessions.getAssignmentById(session());
    const moved = { periodStart: '2026-03-02 10:05:00', periodEnd: '2026-03-02 11:00:00', duration: 55 };
    serverHolds({
      kvt_periodstart: '2026-03-02T10:05:00Z',
      kvt_periodend: '2026-03-02T11:00:00Z',
      kvt_duration: 55,
      version: '7',
    });
    const refresh = () => SessionRefreshService.fetchAndApplyRemoteSession(session());
    // A shorter session than the one that the office has moved meanwhile.
    await databaseService.updateRecord('kvt_encounterassignment', session(), { kvt_duration: 45 });
    expect(await refresh()).toMatchObject({ changed: false });
    expect(await sessions.getAssignmentById(session())).toEqual({ ...stored, duration: 45 });
    await clinical.clearQueue();
    // Its real end is no reason to keep the plan.
    await databaseService.updateRecord('kvt_encounterassignment', session(), {
      kvt_actualperiodend: '2026-03-02 10:50:00',
    });
    expect(await refresh()).toMatchObject({ changed: true });
    expect(await sessions.getAssignmentById(session())).toMatchObject(moved);
    expect(await clinical.queued()).toEqual(['update kvt_encounterassignment']);
  });

  it('come with whatever else others have changed, which the submit would replace', async () => {
    await databaseService.updateRecord('kvt_encounterassignment', session(), { kvt_endlatitude: 42 });
    const place = { kvt_startlatitude: 41.5, kvt_endlatitude: 7 };
    serverHolds({ ...place, kvt_encounterpractitioner: clinical.id('supervisor'), version: '7' });
    const answer = await SessionRefreshService.fetchAndApplyRemoteSession(session());
    expect(answer?.changedFields).toEqual([]);
    const [stored] = await clinical.rows('SELECT * FROM kvt_encounterassignment WHERE id = ?', session());
    expect(stored).toMatchObject({
      kvt_startlatitude: 41.5,
      kvt_endlatitude: 42,
      kvt_encounterpractitioner_id: clinical.id('supervisor'),
    });
  });

  it('stay where the answer leaves one out', async () => {
    const stored = await sessions.getAssignmentById(session());
    serverHolds({ kvt_duration: 55, version: '7' });
    const answer = await SessionRefreshService.fetchAndApplyRemoteSession(session());
    expect(answer?.changedFields).toEqual(['Duration']);
    expect(await sessions.getAssignmentById(session())).toEqual({ ...stored, duration: 55 });
  });

  it('have not changed where a number comes as text', async () => {
    await sessions.updateEncounterAssignmentLocalOnly(session(), { kvt_duration: 55 });
    serverHolds({ kvt_duration: '55', version: '7' });
    const change = await SessionRefreshService.fetchAndApplyRemoteSession(session());
    expect(change?.changedFields).toEqual([]);
  });

  it('are unknown without an answer', async () => {
    vi.mocked(readServerRecords).mockResolvedValue([null]);
    expect(await SessionRefreshService.fetchAndApplyRemoteSession(session())).toBeNull();
    vi.mocked(readServerRecords).mockResolvedValue([{}]);
    expect(await SessionRefreshService.fetchAndApplyRemoteSession(session())).toBeNull();
    expect(await SessionRefreshService.fetchAndApplyRemoteSession('no id')).toBeNull();
  });
});
