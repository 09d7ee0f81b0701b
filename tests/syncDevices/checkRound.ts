// What must hold at the end of a round: the devices and the server have the same rows, and nobody's last word is lost.
import type { PracticeServer } from '../../practice-server/startPracticeServer';
import { OBSERVATION_CODE_IDS } from '../../src/config/clinicalIds';
import { OBSERVATION_STATUS_CODES } from '../../src/config/optionSets';
import type { SqlRow } from '../../src/database/base/types';
import { OBSERVATION_RESULT_COLUMNS } from '../../src/database/tables/pushColumns';
import {
  EXCLUDED_OBSERVATION_STATUS,
  parseObservationNote,
} from '../../src/shared/observations/observationNotes';
import { parseJsonFields } from '../../src/shared/text/parseJson';
import { compareDevices } from './compareDevices';
import type { EditHistory } from './EditHistory';
import { ORGANISATION } from './roundSubjects';
import type { SyncDevice } from './SyncDevice';

/** A device can't know what the other one has just deleted, nor what an answer said that it stopped waiting for. */
const EXPECTED_PROBLEMS = ['reference', 'version'];
/** The column that stands for the comment within an observation's text. */
export const NOTE = 'note';

interface FinishedRound {
  server: PracticeServer;
  devices: readonly SyncDevice[];
  sendsByPlatform: boolean;
  history: EditHistory;
  /** By row, the times at which its data were taken out of analysis or brought back. */
  exclusions: ReadonlyMap<string, readonly string[]>;
}

export async function checkRound(round: FinishedRound): Promise<void> {
  const { history, server, devices } = round;
  const faults = (await Promise.all([...history.rows].map((row) => checkRow(round, row)))).flat();
  const [first, second] = devices;
  const differences = first && second ? await compareDevices(first, second, round.sendsByPlatform) : [];
  for (const difference of differences) {
    const [table = '', id = ''] = (difference.split(' ')[0] ?? '').split('/');
    const isOrphan = await Promise.all(devices.map((device) => isSettledOrphan(device, table, id)));
    if (!isOrphan.includes(true)) faults.push(difference, ...pushesOf(server, id));
  }
  const problems = server.control.problems().filter(({ kind }) => !EXPECTED_PROBLEMS.includes(kind));
  if (problems.length > 0) faults.push(`problems: ${JSON.stringify(problems.slice(0, 5))}`);
  if (faults.length > 0) throw new Error(`${faults.length} fault(s)\n${faults.slice(0, 30).join('\n')}`);
}

async function checkRow(round: FinishedRound, row: string): Promise<string[]> {
  const { server, devices, history } = round;
  const [table = '', id = ''] = row.split('/');
  const stored = server.control.row(ORGANISATION, table, id);
  const onServer = stored?.deleted ? null : stored;
  const faults: string[] = [];
  const copies: (SqlRow | null)[] = [];
  let isOrphan = false;
  for (const device of devices) {
    const [copy = null] = await device.call('query', {
      sql: `SELECT * FROM ${table} WHERE id = ?`,
      params: [id],
    });
    copies.push(copy);
    if ((copy === null) === (onServer === null)) continue;
    if (copy && (await isSettledOrphan(device, table, id))) {
      isOrphan = true;
      if (!(await device.call('hasLossNotice'))) faults.push(`nobody was told that ${row} was not accepted`);
    } else {
      faults.push(`${row} is ${copy ? 'only' : 'not'} on the ${device.name} device`);
    }
  }
  if (!onServer) {
    if (!isOrphan && !history.deleted.has(row) && !hadDeletedEntries(round, id)) {
      faults.push(`${row} is gone, and nobody deleted it`);
    }
    return faults;
  }
  const [first = null] = copies;
  for (const column of history.columnsOf(row)) {
    const value = shownValue(onServer, column);
    const other = shownValue(first, column);
    if (first && other !== value) faults.push(`${row} ${column} is ${other}, and ${value} on the server`);
    const isCleared =
      value === null && OBSERVATION_RESULT_COLUMNS.has(column) && hadDeletedEntries(round, id);
    const isExplained = isCleared || history.deleted.has(row) || isSentAnew(round, row, column, value);
    if (!history.isAllowed(row, column, value) && !isExplained) {
      faults.push(`${row} ${column} is ${value}: ${history.describe(row, column)}`);
      faults.push(...pushesOf(server, id, column));
    }
  }
  if (history.deleted.has(row)) return faults;
  return [
    ...faults,
    ...checkExclusions(round, row, onServer),
    ...(await checkReplacedNotes(round, row, onServer)),
  ];
}

/**
 * A device that never heard whether its value had arrived sends it again. When somebody has put back meanwhile what stood
 * there before, the server's row looks as if it had not arrived: the device can't tell, and keeps what its user entered.
 */
function isSentAnew({ server, history }: FinishedRound, row: string, column: string, value: unknown) {
  if (!history.isTakenBack(row, column, value)) return false;
  const sent = pushesOf(server, row.split('/')[1] ?? '', column);
  const arrived = sent.filter((line) =>
    [200, undefined].some((status) => line.includes(` ${value} → ${status}`)),
  );
  return arrived.length > 1;
}

/** Who deletes the last entry of a target's summary, deletes the summary with it, or its result when it has a comment. */
function hadDeletedEntries({ server, history }: FinishedRound, observationId: string): boolean {
  const table = 'msemr_observationcomponent';
  return [...history.deleted].some(
    (row) =>
      row.startsWith(`${table}/`) &&
      server.control.row(ORGANISATION, table, row.slice(table.length + 1))?.msemr_observation_id ===
        observationId,
  );
}

/** Two devices may write the note of one session: the words of that which gives way stay on its device. */
async function checkReplacedNotes(
  { devices, history }: FinishedRound,
  row: string,
  onServer: object,
): Promise<string[]> {
  const { msemr_code_id: code, kvt_encounterservice_id: sessionId } = onServer as SqlRow;
  if (code !== OBSERVATION_CODE_IDS.SessionNarrative) return [];
  const faults: string[] = [];
  for (const { writer, value } of history.unseenLastWords(row, NOTE, shownValue({ ...onServer }, NOTE))) {
    const device = devices.find(({ name }) => name === writer);
    const kept = await device?.call('query', {
      sql: `SELECT 1 FROM AppLocalVariable
        WHERE variable_name LIKE ? AND variable_value ->> 'text' = ?`,
      params: [`ReplacedSessionNote:${sessionId}:%`, value],
    });
    if (value && kept?.length === 0) faults.push(`${row}: "${value}" of the ${writer} device is lost`);
  }
  return faults;
}

/** Each of them stands in the text, and the last one decides. */
function checkExclusions({ exclusions, server }: FinishedRound, row: string, onServer: object): string[] {
  const { kvtemr_valuetext: text, msemr_status: status } = onServer as SqlRow;
  const isExcluded = OBSERVATION_STATUS_CODES[Number(status)] === EXCLUDED_OBSERVATION_STATUS;
  const { events } = parseObservationNote(text);
  const times = events.map(({ occurredAt }) => occurredAt);
  const missing = (exclusions.get(row) ?? []).filter((time) => !times.includes(time));
  const newest = events.at(-1);
  const isOdd = newest !== undefined && (newest.kind === 'excluded') !== isExcluded;
  if (missing.length === 0 && !(isOdd && exclusions.has(row))) return [];
  return [
    `${row} lacks the exclusions of ${missing.join(', ') || 'nobody'}, with status ${status} and "${text}"`,
    ...pushesOf(server, row.split('/')[1] ?? '', 'kvtemr_valuetext'),
  ];
}

const shownValue = (row: Readonly<Record<string, unknown>> | null, column: string): unknown =>
  column === NOTE ? parseObservationNote(row?.kvtemr_valuetext).text : row?.[column];

/** What the server was sent for a row, and what it answered. */
export function pushesOf(server: PracticeServer, id: string, column?: string): string[] {
  const name = column === NOTE ? 'kvtemr_valuetext' : column;
  return server.control
    .requests()
    .filter(({ method, path, body }) => method !== 'GET' && `${path} ${body}`.includes(id))
    .map(({ time, method, path, status, body, answer }) => {
      const [sent, answered] = [body, answer].map((text) =>
        String(text)
          .split('\n')
          .find((line) => line.includes(id)),
      );
      const { base = null, ...line } = parseJsonFields(sent) ?? {};
      const row = (line.row ?? line) as Record<string, unknown>;
      const content = name ? `${name} ${row[name]}` : sent?.slice(0, 300);
      return `  ${time} ${method} ${path.split('/')[1]} base ${base}, ${content} → ${status} ${answered?.slice(0, 200)}`;
    });
}

/** It was created below a row that the other device deleted meanwhile: it stays here, and its user is told. */
async function isSettledOrphan(device: SyncDevice, table: string, id: string): Promise<boolean> {
  const marks = await device.call('query', {
    sql: 'SELECT 1 FROM AppLocalVariable WHERE variable_name = ?',
    params: [`SettledOrphanInsert:${table}:${id}`],
  });
  return marks.length > 0;
}
