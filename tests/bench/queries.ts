// How long a clinician waits for the lists with which screens start, on both caseloads: each read asked for learner
// after learner and session after session, through the page's own path to the database.

import '../support/installedBrowserGlobals';
import { addDays, subDays } from 'date-fns';
import type { SeedSize } from '../../practice-server/seed/loadSeed';
import { databaseService } from '../../src/database/databaseService';
import { featureFlagService } from '../../src/ground/flags/featureFlagService';
import {
  carePlanScopeParams,
  carePlanScopeSql,
  LATEST_LIFECYCLE_STATUS_SQL,
  patientLatestLifecycleJoinSql,
  TARGET_CONFIG_SQL,
} from '../../src/queries/clinicalSql';
import { getStudentsForList } from '../../src/queries/learners/learners';
import { loadSessionObservationAggregates } from '../../src/queries/observations/sessionObservationTotals';
import { OF_PRACTITIONER_SQL, PERIOD_RANGE_SQL } from '../../src/queries/sessions/sessionListSql';
import {
  loadBehaviorTargetsForSession,
  loadSkillTargetsForSession,
} from '../../src/queries/sessions/sessionTargets';
import { fetchTargetCommentMarksForPatient } from '../../src/queries/targets/targetComments';
import { loadTargetHistoryItems } from '../../src/queries/targets/targetHistory';
import { readSessionRows } from '../../src/services/sessions/list/readSessionRows';
import { toSession } from '../../src/services/sessions/list/toSession';
import { applyStatusPipeline } from '../../src/services/sessions/status/applyStatusPipeline';
import { supervisorSignatureService } from '../../src/services/signing/supervisorSignatureService';
import { sqlDayRangeParams } from '../../src/shared/time/dates';
import { useAuthStore } from '../../src/stores/auth/useAuthStore';
import { useHomeDashboardStore } from '../../src/stores/home/useHomeDashboardStore';
import { type ClinicalDb, openClinicalDb } from '../support/database/openClinicalDb';
import { judge } from './goals';

/**
 * For each caseload, `run` opens a database, counts what Home reads, then times the reads of
 * `readsOf` one after the other. A read gets the number of its round and derives its learner,
 * session, target or month from it, so rounds differ but a repeated run takes the same path
 * through the lists. `measure` reduces the rounds to one row of the result. Each database is
 * closed before the next one opens, and on failure too.
 */
export const name = 'Clinical queries';

const SIZES: SeedSize[] = ['normal', 'large'];
const ROUNDS = 100;
const GOAL_MS = 50;
/**
 * Both the key in `readsOf` and the name that `run` looks for, so the judged read can't lose its
 * goal through a changed wording.
 */
const MONTH_WITH_STATUSES = 'sessions of a month, with their statuses';

/**
 * Arrays tell their `length`, sets and maps their `size`; `measure` needs no more than that count.
 */
type Read = (round: number) => Promise<{ length: number } | { size: number }>;

export async function run(isQuick = false) {
  const results: Record<string, string | number>[] = [];
  for (const size of isQuick ? SIZES.slice(0, 1) : SIZES) {
    const clinical = await openClinicalDb({ size });
    try {
      // Comes before the timed reads, because SQLite chooses its query plans by the statistics it
      // has.
      await databaseService.ensurePlannerStatistics('bench');
      const caseload = await countRows(clinical);
      const home = await countHomeRows(clinical);
      // The goal is itself measured: with 19 rows shown, a twentieth row read misses it.
      judge(`rows that Home reads, ${size} caseload (goal: what it shows)`, home.read, { most: home.shown });
      for (const [work, read] of Object.entries(await readsOf(clinical))) {
        const { p95, ...row } = await measure(read, isQuick ? 1 : ROUNDS);
        // Stricter than the goal in the table: a p95 of 30 ms is within `GOAL_MS` there, yet
        // misses the 25 ms here.
        if (work === MONTH_WITH_STATUSES) judge(`${work}, ${size} caseload`, p95, { unit: ' ms', most: 25 });
        results.push({ caseload, work, p95: `${p95.toFixed(1)} ms`, ...row });
      }
    } finally {
      await clinical.close();
    }
  }
  return results;
}

/**
 * The id lists are read here, once, so that their queries stay out of the measured times.
 */
async function readsOf(clinical: ClinicalDb): Promise<Record<string, Read>> {
  const ids = async (sql: string) => (await clinical.rows<{ id: string }>(sql)).map(({ id }) => id);
  const learners = await ids('SELECT DISTINCT msemr_patient_id AS id FROM msemr_episodeofcare');
  const sessions = await ids("SELECT id FROM kvt_encounterassignment WHERE statuscode = 'Submitted'");
  const targets = await ids(
    'SELECT DISTINCT kvt_target_id AS id FROM msemr_observation WHERE kvt_target_id IS NOT NULL',
  );
  const clinician = clinical.id('clinician');
  // Strides through the list instead of taking neighbours: with 100 ids, rounds 0 to 3 take 0, 37,
  // 74 and 11. As 37 is prime, every id comes up before one repeats, unless the length is a
  // multiple of 37. An empty list gives an empty id.
  const nth = (list: string[], round: number) => list[(round * 37) % list.length] ?? '';
  // One moment for all rounds, so the months don't shift while the bench runs.
  const now = new Date();
  const statusDate = now.toISOString();
  // Months go back in steps of 30 days: round 0 starts today and looks ahead, round 1 starts 30
  // days ago, round 11 starts 330 days ago, and round 12 is back at today.
  return {
    'sessions of a month': (round) => readMonth(clinician, subDays(now, (round % 12) * 30)),
    [MONTH_WITH_STATUSES]: async (round) => {
      const sessions = (await readMonth(clinician, subDays(now, (round % 12) * 30))).map(toSession);
      await applyStatusPipeline(sessions, null);
      return sessions;
    },
    'learner list': () => getStudentsForList(clinician),
    "a learner's care plan": (round) => {
      // The values go in by position: the learner first, then those of the scope, which stands
      // last in the statement.
      const learner = nth(learners, round);
      return clinical.rows(CARE_PLAN_SQL, learner, ...carePlanScopeParams(learner));
    },
    "a session's targets": async (round) => {
      const patientId = nth(learners, round);
      // Both loads start together, so the time is that of the pair, not the sum of two separate
      // waits.
      const [skills, behaviors] = await Promise.all([
        loadSkillTargetsForSession({
          patientId,
          authorizationDate: statusDate,
          statusDate,
          subDomainUri: null,
        }),
        loadBehaviorTargetsForSession({ patientId, statusDate }),
      ]);
      return [...skills, ...behaviors];
    },
    "a session's totals": (round) => loadSessionObservationAggregates(nth(sessions, round)),
    "a target's history": (round) => loadTargetHistoryItems(nth(targets, round)),
    "a learner's unread comments": async (round) =>
      (await fetchTargetCommentMarksForPatient(nth(learners, round), clinician)).unread,
  };
}

/** Every submitted note waits for a caregiver, as on the practice server, and is read with its names. */
async function countHomeRows(clinical: ClinicalDb): Promise<{ read: number; shown: number }> {
  // Counts the rows that come through `executeSql` while the store of Home loads. Flags,
  // signatures and `executeSql` are replaced on the shared service objects for that time, so
  // nothing else may use them meanwhile.
  const unsigned = await clinical.rows<{ id: string }>(
    "SELECT id FROM kvt_encounterassignment WHERE statuscode = 'Submitted'",
  );
  const { executeSql } = databaseService;
  const { isEnabled } = featureFlagService;
  // A copy, because the assignment below overwrites the methods on the object itself.
  const service = { ...supervisorSignatureService };
  let read = 0;
  await databaseService.ensurePendingChangesTable();
  useAuthStore.setState({ userId: clinical.id('clinician') });
  Object.assign(featureFlagService, { isEnabled: () => true });
  // Answers from memory: no supervisor signatures, and one caregiver signature for each submitted
  // session.
  Object.assign(supervisorSignatureService, {
    fetchSupervisorSignatures: async () => [],
    fetchCaregiverSignatures: async () =>
      unsigned.map(({ id }) => ({ encounterServiceId: id, providerId: '', noteVersion: '1' })),
  });
  Object.assign(databaseService, {
    executeSql: async (...statement: Parameters<typeof executeSql>) => {
      // The function was taken off its object, so it needs `databaseService` given back as `this`.
      const rows = await executeSql.apply(databaseService, statement);
      read += rows.length;
      return rows;
    },
  });
  try {
    await useHomeDashboardStore.getState().load();
  } finally {
    // Also after a failed load, or the timed reads would run through the counter and the replaced
    // services.
    Object.assign(databaseService, { executeSql });
    Object.assign(featureFlagService, { isEnabled });
    Object.assign(supervisorSignatureService, service);
  }
  const { sessions, abcReview, caregiverSignatures } = useHomeDashboardStore.getState();
  // A load that stopped early would read few rows and seem to meet the goal, so an incomplete Home
  // is an error.
  if (!sessions || caregiverSignatures?.length !== unsigned.length) throw new Error('Home was not read');
  // One row is allowed beyond the lists: 6 sessions, 2 reviews and 10 unsigned notes allow 19.
  return { read, shown: sessions.length + (abcReview?.length ?? 0) + unsigned.length + 1 };
}

const readMonth = (clinician: string, start: Date) =>
  readSessionRows(`${OF_PRACTITIONER_SQL}${PERIOD_RANGE_SQL}`, [
    clinician,
    ...sqlDayRangeParams(start, addDays(start, 30)),
  ]);

/**
 * The left joins themselves keep a care plan that has no goals, with null in the columns of the
 * goal.
 */
const CARE_PLAN_SQL = `SELECT cp.id, cp.msemr_title, g.id AS targetId, g.msemr_name,
    ${LATEST_LIFECYCLE_STATUS_SQL} AS status, ${TARGET_CONFIG_SQL.fields}
  FROM msemr_careplan cp
  LEFT JOIN msemr_careplangoal cpg ON cpg.msemr_careplan_id = cp.id
  LEFT JOIN msemr_goal g ON g.id = cpg.kvtemr_goal_id
  ${patientLatestLifecycleJoinSql()}
  WHERE ${carePlanScopeSql()} ORDER BY cp.msemr_title, g.msemr_name`;

async function measure(read: Read, rounds: number) {
  const times: number[] = [];
  let rows = 0;
  for (let round = 0; round < rounds; round += 1) {
    const start = performance.now();
    // The clock stops once the rows have arrived; counting them is not part of the time.
    const found = await read(round);
    times.push(performance.now() - start);
    rows = Math.max(rows, 'size' in found ? found.size : found.length);
  }
  // Sorted as numbers, since the default order compares text. Of 100 times this takes index 95, so
  // four are slower or equal; a single round gives its own time.
  const p95 = times.sort((first, second) => first - second)[Math.floor(rounds * 0.95)] ?? 0;
  return {
    'most rows': rows,
    p95,
    goal: `${GOAL_MS} ms: ${p95 <= GOAL_MS ? 'met' : 'MISSED'}`,
  };
}

async function countRows(clinical: ClinicalDb): Promise<string> {
  const tables = ['contact', 'kvt_encounterassignment', 'msemr_observation', 'msemr_observationcomponent'];
  // Each count is a subquery in parentheses, so one statement can add all four tables.
  const counts = tables.map((table) => `(SELECT count(*) FROM ${table})`);
  const [row] = await clinical.rows<{ n: number }>(`SELECT ${counts.join(' + ')} AS n`);
  return `${row?.n ?? 0} rows`;
}
