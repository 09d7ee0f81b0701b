import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { installBrowserGlobals } from '../../../tests/support/browserGlobals';
import { databaseStandIns } from '../../../tests/support/database/databaseStandIns';
import { openTestDatabase, type TestDatabase } from '../../../tests/support/database/testDatabase';
import { DTT_NO_ID, DTT_YES_ID, OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { GOALTARGET_MEASURE_PROMPT_FADING } from '../../config/measures';
import { TA_NA_ID, TA_YES_ID } from '../../config/taskAnalysis';
import { preferencesStorage } from '../../ground/storage/preferencesStorage';
import { connectDatabase } from '../base/databaseParts';
import type { OwedRepull, OwedRepulls } from '../base/owedRepulls';
import type { SqlValue } from '../base/types';
import { clinicalTableStatements } from '../tables/clinicalSchema';
import { enrolStrandedConfigRepair } from './enrolStrandedConfigRepair';
import { moveCommentReadStateOntoComments } from './moveCommentReadStateOntoComments';
import { repairFloatOptionSetCodes } from './repairFloatOptionSetCodes';
import { repairPreliminaryObservations } from './repairPreliminaryObservations';

const page = installBrowserGlobals();
let db: TestDatabase;

beforeEach(async () => {
  page.reset();
  db = await openTestDatabase('memory');
  await db.executeBatch(clinicalTableStatements());
  await db.queue.ensurePendingChangesTable();
});
afterEach(() => db.close());

const insert: TestDatabase['insert'] = (table, row) => db.insert(table, row);

describe('preliminary observations', () => {
  // One session has its status as a code and one as a name, and both may be repaired. "Scheduled"
  // isn't among the repairable statuses.
  beforeEach(async () => {
    await insert('kvt_encounterassignment', { id: 'incomplete', statuscode: '862590006' });
    await insert('kvt_encounterassignment', { id: 'submitted', statuscode: 'Submitted' });
    await insert('kvt_encounterassignment', { id: 'scheduled', statuscode: 'Scheduled' });
  });

  // Stores a target, one observation and its components, runs the repair and gives back the count,
  // the status, the numerator, the denominator and the tags of the queued changes. It inserts
  // fixed ids, so it can be called only once in a test.
  async function observe(code: string, row: Record<string, SqlValue>, minimum: number, trials: object[]) {
    const id = String(row.id ?? 'o');
    await insert('msemr_goal', { id: 'target', kvt_minimumtrials: minimum });
    // The row is spread last, so a case can override any of these defaults. Without overrides the
    // observation qualifies by status, date and session.
    await insert('msemr_observation', {
      id,
      kvt_target_id: 'target',
      msemr_code_id: code,
      msemr_status: 'Preliminary',
      kvt_encounterservice_id: 'incomplete',
      CreatedAt: '2026-03-22 08:00:00',
      ...row,
    });
    for (const [index, trial] of trials.entries()) {
      // Components get the ids c0, c1 and so on by position; the task analysis test relies on
      // these to attach its steps.
      await insert('msemr_observationcomponent', { id: `c${index}`, msemr_observation_id: id, ...trial });
    }
    const repaired = await repairPreliminaryObservations(db.migrationConnection);
    const stored = await db.getRecordById('msemr_observation', id);
    // The id of a queued change begins with the tag of its repair, so the part before the first
    // hyphen tells which repair queued it.
    const queued = (await db.queue.getPendingChanges()).map((change) => change.id.split('-')[0]);
    return [
      repaired,
      stored?.msemr_status,
      stored?.msemr_valuerationumeratorvalue,
      stored?.msemr_valueratiodenominatorvalue,
      queued,
    ];
  }

  const yes = { msemr_obscomponentcode_id: DTT_YES_ID };
  const no = { msemr_obscomponentcode_id: DTT_NO_ID };
  const trials = [yes, yes, yes, no, no];
  // What observe gives when nothing was repaired: a count of zero, the old status, no score and an
  // empty queue.
  const untouched = [0, 'Preliminary', null, null, []];

  // The five trials hold three yes answers, hence 3 of 5. The submitted session gets the same
  // score, but its queue must stay empty.
  it.each<[title: string, row: Record<string, SqlValue>, minimum: number, expected: unknown[]]>([
    ['enough trials', {}, 5, [1, 'final', 3, 5, ['pcm18']]],
    ['too few trials', {}, 6, untouched],
    ['an older observation', { CreatedAt: '2026-03-21 23:59:59' }, 5, untouched],
    ['a session still to come', { kvt_encounterservice_id: 'scheduled' }, 5, untouched],
    [
      'a submitted session',
      { id: 'of submitted', kvt_encounterservice_id: 'submitted' },
      5,
      [1, 'final', 3, 5, []],
    ],
  ])('discrete trials: %s', async (_title, row, minimum, expected) => {
    expect(await observe(OBSERVATION_CODE_IDS.DTTGoal, row, minimum, trials)).toEqual(expected);
  });

  it('prompting: only for a target that is configured for it', async () => {
    const prompted = [{ msemr_valuequantityvalue: 1 }, { msemr_valuequantityvalue: 0 }, yes];
    // The target has no measure for prompt fading yet, so the observation stays preliminary
    // although three trials exceed the minimum of 2.
    expect(await observe(OBSERVATION_CODE_IDS.Prompt, {}, 2, prompted)).toEqual(untouched);
    await insert('msemr_codeableconcept', { id: 'procedure' });
    await insert('kvtemr_goaltarget', {
      id: 'measure',
      kvtemr_goalid_id: 'target',
      kvtemr_measure_id: GOALTARGET_MEASURE_PROMPT_FADING,
      kvtemr_detailcode_id: 'procedure',
    });
    // The observation is still stored from the first attempt, so the repair is run again directly.
    // The value 1 and the yes answer count as correct, the value 0 doesn't: 2 of 3.
    expect(await repairPreliminaryObservations(db.migrationConnection)).toBe(1);
    expect(await db.getRecordById('msemr_observation', 'o')).toMatchObject({
      msemr_valuerationumeratorvalue: 2,
      msemr_valueratiodenominatorvalue: 3,
    });
  });

  // Two of the three components are completed, so a minimum of 2 is reached and one of 3 isn't,
  // although three steps are scored.
  it.each([
    [2, [1, 'final', 2, 3, ['pcm18']]],
    [3, untouched],
  ])(
    'task analysis: counts completed trials against a minimum of %i, scores their steps',
    async (minimum, expected) => {
      // In c0 the unanswered step lowers the score, in c1 the step that doesn't apply is left out,
      // and c2 isn't completed and drops out altogether. That leaves 2 correct of 3.
      const steps = { c0: [TA_YES_ID, null], c1: [TA_YES_ID, TA_NA_ID], c2: [TA_YES_ID] };
      for (const [component, answers] of Object.entries(steps)) {
        for (const [index, answer] of answers.entries()) {
          await insert('kvt_goaltargetobservation', {
            id: `${component}-${index}`,
            kvt_observationcomponent_id: component,
            kvt_valuecodeableconcept_id: answer,
          });
        }
      }
      // The second component has its status as a code, which must count as completed just like the
      // name.
      const components = [
        { statuscode: 'Completed' },
        { statuscode: '862590002' },
        { statuscode: 'InProgress' },
      ];
      expect(await observe(OBSERVATION_CODE_IDS.TaskAnalysis, {}, minimum, components)).toEqual(expected);
    },
  );
});

it('moves read marks onto comments, and keeps receipts where a comment cannot change', async () => {
  await insert('kvt_encounterassignment', { id: 'final', statuscode: 'Submitted' });
  await db.executeSql('CREATE TABLE __bt_comment_acknowledgments (userId TEXT, observationId TEXT)');
  // "empty" has two readers and a pair without a user, which must be ignored. "gone" has no
  // observation, so its mark can't be moved.
  await db.executeSql(
    `INSERT INTO __bt_comment_acknowledgments VALUES ('u1', 'empty'), ('u2', 'empty'), ('u1', 'marked'),
       ('u1', 'submitted'), ('u1', 'gone'), ('', 'empty')`,
  );
  await insert('msemr_observation', { id: 'empty' });
  await insert('msemr_observation', { id: 'marked', kvtemr_valuetext: 'Well done\n[seen-by:u1]' });
  await insert('msemr_observation', {
    id: 'submitted',
    kvt_encounterservice_id: 'final',
    kvtemr_valuetext: ' Fine ',
  });

  // Counts "empty" and "submitted". "marked" already carries the mark of u1 and doesn't change.
  expect(await moveCommentReadStateOntoComments(db.migrationConnection)).toEqual({ observations: 2 });
  expect(await db.getRecordById('msemr_observation', 'empty')).toMatchObject({
    kvtemr_valuetext: '[seen-by:u1]\n[seen-by:u2]',
  });
  // Only the comment that changed is queued, with the text from before the marks as its base
  // value.
  expect(await db.queue.getPendingChanges()).toMatchObject([
    { recordId: 'empty', dirtyFields: '["kvtemr_valuetext"]', baseValues: '{"kvtemr_valuetext":null}' },
  ]);
  // The receipt holds the text without its outer spaces.
  expect(await db.executeSql('SELECT * FROM __bt_comment_device_receipts')).toEqual([
    { observationId: 'submitted', userId: 'u1', encounterServiceId: null, noteText: 'Fine' },
  ]);
  // The first run has dropped the table, so the second has nothing to do.
  expect(await moveCommentReadStateOntoComments(db.migrationConnection)).toEqual({ observations: 0 });
});

it('rewrites only codes that were stored as real numbers', async () => {
  // Only the first value is all digits with one point and a single zero after it. The others fail
  // in turn by their last digit, a second point, two decimals, a letter and a sign.
  const stored = ['862590000.0', '862590000.5', '1.0.0', '12.50', 'x1.0', '-1.0'];
  for (const [id, value] of stored.entries())
    await insert('msemr_goal', { id: `${id}`, kvtemr_descriptiontype: value });
  expect(await repairFloatOptionSetCodes(db.migrationConnection)).toEqual(['msemr_goal']);
  const rows = await db.executeSql<{ v: string }>(
    'SELECT kvtemr_descriptiontype AS v FROM msemr_goal ORDER BY id',
  );
  // The ids are the positions in the list, so sorting by id restores its order, and all values
  // after the first must be as they were.
  expect(rows.map((row) => row.v)).toEqual(['862590000', ...stored.slice(1)]);
});

describe('the repair of stranded configuration', () => {
  // Null stands for an owed set that can't be read, which is different from an empty one.
  let owed: OwedRepull[] | null;
  let stores: boolean;
  beforeEach(() => {
    // The repair returns early once it is marked as enrolled, so each test has to start without
    // that mark.
    preferencesStorage.remove('stranded_config_repair_enrolled_v1_production');
    // An entry that doesn't mention repairsConfig counts as repairing, because the check is for
    // anything other than false. Only the other table is then missing.
    owed = [{ table: 'msemr_goal', awaitedColumn: 'x' }];
    stores = true;
    const owedRepulls: OwedRepulls = {
      oweFullRepull: async (entries) => {
        // With stores set to false the entries are lost without an error, which the repair can
        // notice only by reading the set again.
        if (stores) owed?.push(...entries);
      },
      oweFullRepullIfNotOwed: async () => undefined,
      readOwedFullRepulls: async () => owed,
    };
    connectDatabase(databaseStandIns({ owedRepulls }));
  });

  it('owes what is not owed yet, once for each account', async () => {
    await enrolStrandedConfigRepair();
    expect(owed).toEqual([
      { table: 'msemr_goal', awaitedColumn: 'x' },
      { table: 'kvtemr_goaltarget', awaitedColumn: null, repairsConfig: true },
    ]);
    // Emptying the set shows that the second run is stopped by the stored mark and not by entries
    // that are still owed.
    owed = [];
    await enrolStrandedConfigRepair();
    expect(owed).toEqual([]);
  });

  it('joins a re-pull that is owed for another reason', async () => {
    owed = [{ table: 'msemr_goal', awaitedColumn: 'x', repairsConfig: false }];
    await enrolStrandedConfigRepair();
    expect(owed).toContainEqual({ table: 'msemr_goal', awaitedColumn: 'x', repairsConfig: true });
  });

  it('tries again at the next open when the owed set was not stored or can not be read', async () => {
    // The first run loses its entries and the second can't read the set. Neither may leave the
    // enrolled mark, or the third would return early and the set would still hold one entry
    // instead of two.
    stores = false;
    await enrolStrandedConfigRepair();
    const readable = owed;
    owed = null;
    await enrolStrandedConfigRepair();
    owed = readable;
    stores = true;
    await enrolStrandedConfigRepair();
    expect(owed).toHaveLength(2);
  });
});
