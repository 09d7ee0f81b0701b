/*
 * Runs the care plan reads against a prepared clinical test database and compares what comes back
 * for the learner `mia`. The tree's rows are flattened to lines of text, so one expected list
 * covers order, headings, counts and statuses together. Tests that need another situation first
 * write rows through `clinical` or `databaseService`, and the reset before each test keeps these
 * changes apart. The last test checks that unread comments are placed in the same time frames as
 * the targets they belong to.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { databaseService } from '../../database/databaseService';
import { loadUnreadCommentTargets } from '../targets/unreadCommentTargets';
import type { CarePlanTimeFrame } from './carePlanTimeFrame';
import { type CarePlanTreeRow, loadCarePlanTree } from './carePlanTree';

const clinical = setUpClinicalDb();
beforeEach(() => clinical.reset());

/** "# group", "- goal (children)", "name: status". */
const outline = (rows: readonly CarePlanTreeRow[]) =>
  rows.map((row) => {
    if (row.type === 'groupHeader') return `# ${row.label}`;
    if (row.type === 'goalHeader') return `- ${row.label} / ${row.subtitle} (${row.childCount})`;
    return `${row.label}: ${row.status}`;
  });

/**
 * The scope is looked up by `loadCarePlanTree` itself, since no episode of care is passed.
 */
const tree = async (timeFrame: CarePlanTimeFrame, activeOnly = false) =>
  outline(await loadCarePlanTree(clinical.id('mia'), timeFrame, activeOnly));

describe('the care plan of a learner', () => {
  it('lists what is taught now, behaviours first, a target being taught before one that is maintained', async () => {
    expect(await tree('inProgress')).toMatchInlineSnapshot(`
      [
        "# Problem Behaviors",
        "- Throwing things / Disruption (4)",
        "ABC Observation: in-progress",
        "Reduce Duration: in-progress",
        "Reduce Frequency: in-progress",
        "Reduce Rate: in-progress",
        "# Communication",
        "- Names and asks for things / Labeling (10)",
        "Names shapes: baseline",
        "Answers questions: in-progress",
        "Asks questions: in-progress",
        "Greets others: in-progress",
        "Names animals: in-progress",
        "Names colors: in-progress",
        "Names foods: maintenance",
        "# Daily Living",
        "- Takes care of daily needs / Self-Care (4)",
        "Plays with others: in-progress",
        "Puts on a shirt: in-progress",
        "Stays at the table: in-progress",
        "Washes hands: in-progress",
      ]
    `);
  });

  it('lists a name with an accent among those of its letter', async () => {
    // Writes through the database service, so the next read of the tree gets the new name.
    const rename = (target: string, name: string) =>
      databaseService.updateRecord('msemr_goal', clinical.id(target), { msemr_name: name });
    await rename('mia-throwing-rate', 'Évite gritar');
    await rename('mia-count', 'Ábreme');
    // Only target lines contain a colon, so this strips their status and leaves headings and goals
    // whole.
    const names = (await tree('inProgress')).map((row) => row.split(':')[0]);
    // Places 0 and 1 are the group and the behaviour. É must sort as E, between "ABC" and
    // "Reduce"; by plain character code it would come after R.
    expect(names.slice(2, 6)).toEqual([
      'ABC Observation',
      'Évite gritar',
      'Reduce Duration',
      'Reduce Frequency',
    ]);
    // "Names shapes" stays ahead of "Ábreme" because the status is compared before the name.
    expect(names.slice(8, 11)).toEqual(['Names shapes', 'Ábreme', 'Answers questions']);
  });

  it('leaves out all but active targets when asked', async () => {
    const rows = await tree('inProgress', true);
    expect(rows).toContain('Names colors: in-progress');
    // Without the flag, "Names shapes" is listed as baseline and "Names foods" as maintenance;
    // neither may remain.
    expect(rows.filter((row) => /baseline|maintenance/.test(row))).toEqual([]);
  });

  it('lists what is to come, and what is over', async () => {
    // The goal says (10) in each time frame, because the count covers them all: 7 targets in
    // progress, 2 in the future and 1 in the past.
    expect([await tree('future'), await tree('past')]).toMatchInlineSnapshot(`
      [
        [
          "# Communication",
          "- Names and asks for things / Labeling (10)",
          "Names letters: on-hold",
          "Names numbers: future",
        ],
        [
          "# Communication",
          "- Names and asks for things / Labeling (10)",
          "Waves goodbye: mastered",
        ],
      ]
    `);
  });

  it('lists goals and behaviours without targets under the future only', async () => {
    for (const [id, category] of [
      ['new goal', 'Labeling'],
      ['new behavior', 'Disruption'],
    ] as const) {
      await clinical.put('msemr_careplan', {
        id,
        msemr_title: ` ${id} `,
        msemr_planintent: 'Plan',
        msemr_patientidentifier_id: clinical.id('mia'),
      });
      // The category makes the plan a goal or a behaviour. Without this link the plan would get no
      // row at all, as the query joins categories strictly.
      await clinical.put('msemr_careplancategory', {
        id: `${id} category`,
        msemr_careplan_id: id,
        msemr_plancategoryidentifier_id: clinical.id(category),
      });
    }
    const future = await tree('future');
    expect(future.filter((row) => row.includes('new '))).toHaveLength(2);
    // The future has no behaviour group in the prepared data, so this heading is there only
    // because of the new behaviour.
    expect(future[0]).toBe('# Problem Behaviors');
    expect((await tree('inProgress')).join()).not.toContain('new ');
    expect((await tree('past')).join()).not.toContain('new ');
  });

  it('lists a behaviour of two categories once, with each of its objectives once', async () => {
    // A second category doubles the rows of the whole behaviour, and the second link below doubles
    // one objective again: "Reduce Rate" comes back from the query 2 × 2 = 4 times. The list must
    // still show it once and count 4 objectives.
    await clinical.put('msemr_careplancategory', {
      id: 'second category',
      msemr_careplan_id: clinical.id('mia-throwing'),
      msemr_plancategoryidentifier_id: clinical.id('Disruption'),
    });
    await clinical.put('msemr_careplangoal', {
      id: 'second link',
      msemr_careplan_id: clinical.id('mia-throwing'),
      kvtemr_goal_id: clinical.id('mia-throwing-rate'),
    });
    const rows = (await tree('inProgress')).filter((row) => /Throwing|Reduce/.test(row));
    expect(rows).toEqual([
      '- Throwing things / Disruption (4)',
      'Reduce Duration: in-progress',
      'Reduce Frequency: in-progress',
      'Reduce Rate: in-progress',
    ]);
  });

  it('tells a phase by the newest change, and an objective without its settings apart', async () => {
    // The change is dated far ahead so that it is newer than the prepared activities of the target
    // and decides its phase.
    const setPhase = (target: string, status: string, achievement: string | null) =>
      clinical.put('kvt_goallifecycleactivity', {
        id: `latest of ${target}`,
        kvt_goal_id: clinical.id(target),
        kvt_lifecyclestatus: status,
        kvt_achievementstatus_id: achievement,
        kvt_changedon: '2099-01-01 00:00:00',
      });
    // Completed without an achievement status belongs to the future, while Cancelled belongs to
    // the past.
    await setPhase('mia-trials', 'Completed', null);
    await setPhase('mia-count', 'Cancelled', null);
    // Takes away the settings of "Reduce Rate" but leaves its phase alone. It therefore stays in
    // progress, and only its status changes.
    await clinical.rows(
      'DELETE FROM kvtemr_goaltarget WHERE kvtemr_goalid_id = ?',
      clinical.id('mia-throwing-rate'),
    );
    expect(await tree('future')).toContain('Names colors: future-unconfigured');
    expect(await tree('past')).toContain('Greets others: deactivated');
    expect(await tree('inProgress')).toContain('Reduce Rate: future-unconfigured');
  });

  it('reads the plans of one learner through their indexes', async () => {
    const statements: [string, unknown[]][] = [];
    const run = databaseService.executeSql;
    // Replaces the method on the shared service to record statements with their parameters, and
    // still runs them.
    Object.assign(databaseService, {
      executeSql: (sql: string, params: never[] = []) => {
        // The alias `planName` marks the two reads of plans; lookups of the episode and the
        // sub-domains are passed over.
        if (sql.includes('planName')) statements.push([sql, params]);
        return run(sql, params);
      },
    });
    // Restores the method even when the read fails, or later tests would run through the recorder.
    await tree('inProgress').finally(() => Object.assign(databaseService, { executeSql: run }));
    // One statement for behaviours and one for goals. Without this check, an empty list would let
    // the loop pass without testing anything.
    expect(statements).toHaveLength(2);
    for (const [sql, params] of statements) {
      const steps = await clinical.plan(sql, ...(params as string[]));
      // A step that begins with SCAN and a table name reads the whole table. A scan of something
      // in parentheses is let through.
      expect(steps.filter((step) => /^SCAN (?!\()/.test(step))).toEqual([]);
    }
  });
});

it('says in which time frame unread comments are', async () => {
  // Leaves the four comments written below as the only observations.
  await clinical.rows('DELETE FROM msemr_observation');
  for (const target of ['mia-mastered', 'mia-future', 'mia-trials', 'mia-throwing-rate']) {
    await clinical.put('msemr_observation', {
      id: `comment on ${target}`,
      kvt_target_id: clinical.id(target),
      kvtemr_valuetext: 'Please look at this',
      statecode: 'Active',
      msemr_code_id: OBSERVATION_CODE_IDS.SessionNarrative,
      kvt_performer_id: clinical.id('supervisor'),
    });
  }
  // The comments are by the supervisor and are read as the clinician. The one on the behaviour's
  // objective isn't among the expected entries.
  const { unread } = await loadUnreadCommentTargets(clinical.id('mia'), clinical.id('clinician'));
  expect(new Map(unread.map(({ targetId, timeFrame }) => [targetId, timeFrame]))).toEqual(
    new Map([
      [clinical.id('mia-mastered'), 'past'],
      [clinical.id('mia-future'), 'future'],
      [clinical.id('mia-trials'), 'inProgress'],
    ]),
  );
});
