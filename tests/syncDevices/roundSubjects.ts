// What the random rounds change: tables, the columns that people fill and empty, and what may fail meanwhile.
import type { Rule } from '../../practice-server/traffic/Rules';
import type { RandomNumbers } from './randomNumbers';

interface Subject {
  table: string;
  texts: readonly string[];
  numbers?: readonly string[];
  /** Rows that may be edited. */
  where?: string;
  isCreatable?: boolean;
  isDeletable?: boolean;
  /** No change of such a row empties a column. */
  isNeverEmptied?: boolean;
}

export const ORGANISATION = 'north';

/**
 * A condition to be set into a larger WHERE. A row whose statuscode is NULL does not count as
 * open, because NOT IN gives NULL for it.
 */
const OPEN_STATUS = "statuscode NOT IN ('Submitted', 'Canceled', 'Inactive')";
/**
 * The column has no table name before it, so this fits only a query on a table that has
 * kvt_encounterservice_id. Components reach it one level deeper, through the observation they
 * belong to.
 */
const OPEN_SESSION = `kvt_encounterservice_id IN (SELECT id FROM kvt_encounterassignment WHERE ${OPEN_STATUS})`;

/**
 * The faults below pick their tables from this list too, so a new entry also widens what may fail,
 * and changes what a given seed brings.
 */
export const SUBJECTS: readonly Subject[] = [
  {
    table: 'msemr_goal',
    texts: ['msemr_name', 'kvt_instructions', 'kvt_requiredmaterial', 'kvt_discriminativestimulus'],
    numbers: ['kvt_minimumtrials', 'kvt_expectedtrials'],
    isCreatable: true,
  },
  {
    table: 'msemr_careplan',
    texts: ['kvt_topography', 'kvt_antecedentintervention', 'kvt_consequentialintervention'],
  },
  {
    table: 'kvtemr_goaltarget',
    texts: ['kvtemr_detailtext'],
    numbers: ['kvtemr_detailinteger', 'kvtemr_detailquantity'],
    // The steps of a task have writers of their own.
    where: `kvtemr_measure_id NOT IN (
      SELECT id FROM msemr_codeableconcept WHERE msemr_code IN ('STEP', 'TaskAnalysis', 'TA-Chaining'))`,
    isCreatable: true,
    isDeletable: true,
  },
  {
    table: 'kvt_encounterassignment',
    texts: [],
    numbers: ['kvt_startlatitude', 'kvt_endlatitude'],
    where: OPEN_STATUS,
  },
  {
    table: 'msemr_observation',
    texts: ['msemr_comment', 'msemr_valuestring'],
    numbers: ['kvtemr_valueinteger'],
    where: OPEN_SESSION,
    isCreatable: true,
    isDeletable: true,
  },
  {
    table: 'msemr_observationcomponent',
    texts: ['msemr_valuestring'],
    where: `msemr_observation_id IN (SELECT id FROM msemr_observation WHERE ${OPEN_SESSION})`,
    isCreatable: true,
    isDeletable: true,
    isNeverEmptied: true,
  },
];

/**
 * Texts come first, then numbers; a subject without numbers gives its texts alone.
 */
export const columnsOf = ({ texts, numbers = [] }: Subject): readonly string[] => [...texts, ...numbers];

/**
 * Four in ten faults are refusals. The other six are shared evenly by the ten rules below, so each
 * comes up in about 6 of 100 calls. The whole list is built before one rule is picked, so the
 * random values inside it are drawn even for rules that are not used. Adding, removing or
 * reordering a draw therefore changes everything that follows for the same seed.
 */
export function randomFault(random: RandomNumbers): Rule {
  if (random.chance(0.4)) return randomRefusal(random);
  const times = 1 + random.below(3);
  // Matches pushes by table, while the next one names no table and takes either of the two ways to
  // the server.
  const line = { path: '/api/v1/push', table: random.pick(SUBJECTS).table };
  const push = { path: random.pick(['/api/v1/push', `/record/${ORGANISATION}/tables/*`]) };
  return random.pick<Rule>([
    { match: push, times, do: { drop: 'before' } },
    { match: push, times, do: { drop: 'after' } },
    { match: push, times, do: { status: 503, body: '' } },
    { match: { path: '/api/v1/pull' }, times, do: { delayMs: 200 } },
    { match: line, times, do: { result: { retry: true } } },
    { match: line, times, do: { result: { error: 'Something went wrong', code: 'server_error' } } },
    { match: { path: '/api/v1/pull' }, times, do: { cutAfterLines: random.below(120) } },
    { match: { path: '/api/v1/pull' }, times, do: { drop: 'before' } },
    { match: { path: '/api/v1/pull' }, times, do: { pullError: random.pick(SUBJECTS).table } },
    { match: { path: '/api/v1/pu*' }, times: 1 + random.below(6), do: { drop: 'before' } },
  ]);
}

/** The server takes later what it refuses now, so that nobody may lose anything by it. */
function randomRefusal(random: RandomNumbers): Rule {
  // From 1 to 3 times: below(3) gives 0, 1 or 2.
  const times = 1 + random.below(3);
  const { table } = random.pick(SUBJECTS);
  const result = random.pick([{ refused: 'quota_exceeded' }, {}]);
  // Drawn once for the rule, so a rule that applies three times answers with the same status each
  // time.
  const status = random.pick([400, 403, 413, 422, 429, 500]);
  const answer = { status, headers: { 'Retry-After': '0.01' }, body: { error: { message: 'Not now' } } };
  return random.pick<Rule>([
    { match: { path: '/api/v1/push', table }, times, do: { result } },
    { match: { path: '/api/v1/push' }, times, do: answer },
    { match: { path: `/record/${ORGANISATION}/tables/*`, table }, times, do: answer },
  ]);
}
