/*
 * Runs the SQL fragments of `clinicalSql.ts` inside small statements against a test database and
 * compares the rows they give. The phase of a target is worked out by subqueries and by two joins,
 * and the first block holds them to the same answers. The remaining tests cover collectable
 * phases, the configuration of behaviour objectives, task analyses and behaviour code systems. All
 * of them share the one `clinical` database, so rows that one test writes can matter to a later
 * one.
 */
import { describe, expect, it } from 'vitest';
import { setUpClinicalDb } from '../../tests/support/database/clinicalDb';
import { isBehaviorObjectiveConfigured } from '../shared/targets/configurationCompleteness';
import { isTrueLike } from '../shared/text/lenientBoolean';
import {
  BEHAVIOR_CONFIG_SQL,
  behaviorCodeSystemSql,
  isCollectablePhaseSql,
  isTaskAnalysisTargetSql,
  LATEST_ACHIEVEMENT_STATUS_COLUMN,
  LATEST_LIFECYCLE_JOIN_SQL,
  LATEST_LIFECYCLE_STATUS_SQL,
  patientLatestLifecycleJoinSql,
  selectLatestLifecycleJoinSql,
  TARGET_ACHIEVEMENT_STATUS_SQL,
  TARGET_LIFECYCLE_STATUS_SQL,
} from './clinicalSql';

const clinical = setUpClinicalDb();

describe('the phase of a target', () => {
  // The position in the list becomes the id, so of two activities in the same second the later
  // entry has the higher id and counts as the newer.
  const putActivities = async (
    activities: [changedOn: string, status: string | null, achievement?: string][],
  ) => {
    // A row left over for this target would compete for the place of the newest and could decide
    // the case instead of the rows given.
    await clinical.rows(
      'DELETE FROM kvt_goallifecycleactivity WHERE kvt_goal_id = ?',
      clinical.id('mia-count'),
    );
    for (const [index, [changedOn, status, achievement = null]] of activities.entries()) {
      await clinical.put('kvt_goallifecycleactivity', {
        id: `activity-${index}`,
        kvt_goal_id: clinical.id('mia-count'),
        kvt_changedon: changedOn,
        kvt_lifecyclestatus: status,
        kvt_achievementstatus_id: achievement,
      });
    }
  };

  // Only the newest row counts, even without a status: the second case gives "Planned" and does
  // not fall back to the older "Active". In the third, plain text order would put the "T" of 09:00
  // after the space of 10:00 and choose "OnHold"; comparing normalised times gives "Active".
  it.each<[string, Parameters<typeof putActivities>[0], string, string | null]>([
    ['no activity', [], 'Proposed', null],
    [
      'the newest without a status',
      [
        ['2026-01-01 08:00:00', 'Active'],
        ['2026-01-02 08:00:00', null],
      ],
      'Planned',
      null,
    ],
    [
      'two forms of date-time',
      [
        ['2026-01-02T09:00:00.000Z', 'OnHold'],
        ['2026-01-02 10:00:00', 'Active'],
      ],
      'Active',
      null,
    ],
    [
      'one second, told apart by id',
      [
        ['2026-01-02 08:00:00', 'Active'],
        ['2026-01-02 08:00:00', 'Completed', 'a'],
      ],
      'Completed',
      'a',
    ],
    ['a status that is still a code', [['2026-01-02 08:00:00', '119650002']], 'Accepted', null],
  ])('is the same by expression and by either join: %s', async (_case, activities, status, achievement) => {
    await putActivities(activities);
    const ofTarget = 'WHERE g.id = ?';
    // The text stops after FROM because each join has to stand between it and the WHERE clause.
    // Both joins name their row `gla_latest`, so the same two columns read from either.
    const joined = `SELECT ${LATEST_LIFECYCLE_STATUS_SQL} AS status, ${LATEST_ACHIEVEMENT_STATUS_COLUMN} AS achievement
      FROM msemr_goal g`;
    const targetId = clinical.id('mia-count');
    const expected = [{ status, achievement }];
    expect(
      await clinical.rows(
        `SELECT ${TARGET_LIFECYCLE_STATUS_SQL} AS status, ${TARGET_ACHIEVEMENT_STATUS_SQL} AS achievement
         FROM msemr_goal g ${ofTarget}`,
        targetId,
      ),
    ).toEqual(expected);
    expect(await clinical.rows(`${joined} ${LATEST_LIFECYCLE_JOIN_SQL} ${ofTarget}`, targetId)).toEqual(
      expected,
    );
    // Parameters bind in the order of the text: the learner's id belongs to the join and comes
    // before the target's id in WHERE.
    expect(
      await clinical.rows(
        `${joined} ${patientLatestLifecycleJoinSql()} ${ofTarget}`,
        clinical.id('mia'),
        targetId,
      ),
    ).toEqual(expected);
  });

  it('can be told as of a moment or of the end of a day', async () => {
    await putActivities([
      ['2026-01-01 08:00:00', 'Proposed'],
      ['2026-01-02 08:00:00', 'Active'],
      ['2026-01-03 08:00:00', 'OnHold'],
    ]);
    // The join uses the date twice, once to test for null and once to compare, so it is bound
    // twice before the target's id.
    const statusAt = async (date: string | null) => {
      const [row] = await clinical.rows<{ status: string }>(
        `SELECT ${LATEST_LIFECYCLE_STATUS_SQL} AS status FROM msemr_goal g
         ${selectLatestLifecycleJoinSql({ dateScoped: true })} WHERE g.id = ?`,
        date,
        date,
        clinical.id('mia-count'),
      );
      return row?.status;
    };
    // A bare day reaches to 23:59:59 and so includes the change at 08:00 that day, while the
    // moment 07:59:59 still precedes it and gives the status of the day before. Null sets no
    // limit.
    expect(await Promise.all(['2026-01-02T07:59:59.000Z', '2026-01-02', null].map(statusAt))).toEqual([
      'Proposed',
      'Active',
      'OnHold',
    ]);
  });

  it('lets baseline, active, maintained and generalised targets take data', async () => {
    // Earlier tests in this block replaced activities in the shared database, but the names
    // expected here depend on the phases that the fixture gives its targets.
    await clinical.reset();
    const rows = await clinical.rows<{ name: string }>(
      `SELECT g.msemr_name AS name FROM msemr_careplangoal cpg JOIN msemr_goal g ON g.id = cpg.kvtemr_goal_id
       WHERE cpg.msemr_careplan_id = ? AND ${isCollectablePhaseSql(TARGET_LIFECYCLE_STATUS_SQL, TARGET_ACHIEVEMENT_STATUS_SQL)}`,
      clinical.id('mia-communication'),
    );
    const names = rows.map(({ name }) => name);
    // `arrayContaining` tolerates further names, so targets that must stay out are checked one by
    // one below.
    expect(names).toEqual(expect.arrayContaining(['Names colors', 'Names shapes', 'Names foods']));
    for (const other of ['Waves goodbye', 'Names letters', 'Names numbers'])
      expect(names).not.toContain(other);
  });
});

it('reads the complete configuration of every kind of behaviour objective', async () => {
  type Config = Record<string, number | null> & { name: string; bcfg_fomCode: string };
  // The configuration fields are subqueries that refer to `g.id`, so the statement has to call the
  // target `g`. They need no joins of their own.
  const rows = await clinical.rows<Config>(
    `SELECT g.msemr_name AS name, ${BEHAVIOR_CONFIG_SQL.fields}
     FROM msemr_careplangoal cpg JOIN msemr_goal g ON g.id = cpg.kvtemr_goal_id
     WHERE cpg.msemr_careplan_id = ? ORDER BY name`,
    clinical.id('mia-throwing'),
  );
  // The arguments go by position and many share a type, so a swapped pair would compile and only
  // show in the result.
  const isConfigured = (row: Config) =>
    isBehaviorObjectiveConfigured(
      row.bcfg_fomCode,
      row.bcfg_consecutiveWeeks,
      row.bcfg_maximumCount,
      row.bcfg_maximumDuration,
      row.bcfg_durationType,
      row.bcfg_maximumRate,
      row.bcfg_ratePeriod,
      row.bcfg_observationPeriod,
      isTrueLike(row.bcfg_isSessionDuration),
      row.bcfg_providerCount ?? 0,
    );
  expect(rows.map((row) => [row.name, row.bcfg_fomCode, isConfigured(row)])).toEqual([
    ['ABC Observation', 'Abc', true],
    ['Reduce Duration', 'Duration', true],
    ['Reduce Frequency', 'Count', true],
    ['Reduce Rate', 'Rate', true],
  ]);
});

it('finds task analyses, and the behaviours of the organisation and of its clinicians', async () => {
  // The second target is the counterexample: it has to drop out although the IN list names it.
  const steps = await clinical.rows(
    `SELECT g.id FROM msemr_goal g WHERE g.id IN (?, ?) AND ${isTaskAnalysisTargetSql('g.id')}`,
    clinical.id('mia-steps'),
    clinical.id('mia-trials'),
  );
  expect(steps).toEqual([{ id: clinical.id('mia-steps') }]);

  const [{ url = '' } = {}] = await clinical.rows<{ url: string }>(
    'SELECT kvtemr_url AS url FROM kvtemr_codesystem WHERE id = ?',
    clinical.id('system-Behaviors'),
  );
  // Both addresses begin with the organisation's URL, but only "own" continues with a slash. A
  // test for the bare prefix would let "other" in as well.
  for (const [id, address] of Object.entries({ own: `${url}/someone`, other: `${url}Else` })) {
    await clinical.put('kvtemr_codesystem', { id, kvtemr_url: address });
  }
  const systems = await clinical.rows<{ id: string }>(
    `SELECT cs.id FROM kvtemr_codesystem cs WHERE ${behaviorCodeSystemSql('cs')}`,
  );
  // The query sets no order, so both sides are sorted before they are compared.
  expect(systems.map(({ id }) => id).sort()).toEqual([clinical.id('system-Behaviors'), 'own'].sort());
});
