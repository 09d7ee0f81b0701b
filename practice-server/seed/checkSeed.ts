// Checks the synthetic data before anybody works with them: a broken reference or a missing link
// would not fail in the application, it would silently hide sessions, learners or targets.

import type { PracticeUser } from '../identity/users';
import { learnerOf, serviceOf } from '../sessions/sessionFacts';
import type { Organisation, Row } from '../store/Organisation';
import type { Value } from '../store/storedValue';
import { tableNamed } from '../store/tables';
import { FIXED_CONCEPTS, FIXED_ROWS } from './fixedIds';

const MAX_LISTED = 20;

/**
 * Spreading the generators runs all six checks before anything is thrown, so one start reports the
 * problems of all of them together. The error lists the first MAX_LISTED findings and counts the
 * rest: 23 findings give 20 lines and "... and 3 more". With no finding it returns without a
 * sound.
 */
export function checkSeed(organisation: Organisation, users: readonly PracticeUser[]): void {
  const findings = [
    ...brokenReferences(organisation),
    ...missingFixedRows(organisation),
    ...peopleWithoutContact(organisation, users),
    ...hiddenSessions(organisation),
    ...hiddenLearners(organisation),
    ...hiddenTargets(organisation),
  ];
  if (!findings.length) return;
  const more = findings.length > MAX_LISTED ? `\n... and ${findings.length - MAX_LISTED} more` : '';
  throw new Error(`The synthetic data are broken:\n${findings.slice(0, MAX_LISTED).join('\n')}${more}`);
}

function* brokenReferences(organisation: Organisation): Generator<string> {
  for (const table of organisation.tables.keys()) {
    for (const row of organisation.rows(table).values()) {
      // A row gives at most one finding here, even if several of its columns point nowhere; the
      // next one shows up once the first is mended.
      const missing = organisation.missingLookup(table, row.values);
      if (missing) yield `${table}/${row.id} refers to ${missing.t}/${missing.id}, which does not exist`;
    }
  }
}

function* missingFixedRows(organisation: Organisation): Generator<string> {
  for (const [name, id] of Object.entries(FIXED_CONCEPTS)) {
    if (!organisation.find('msemr_codeableconcept', id)) yield `The concept ${name} is missing`;
  }
  const contacts = ['system', 'non-billable-learner'];
  for (const [name, id] of Object.entries(FIXED_ROWS)) {
    // The two contacts are sought in one table. The other fixed rows must exist under the same id
    // in both the prompt levels and the observation responses, so a wholly absent `prompt-no`
    // gives two findings.
    const tables = contacts.includes(name) ? ['contact'] : ['kvt_promptlevel', 'kvt_observationresponse'];
    for (const table of tables) if (!organisation.find(table, id)) yield `${table} lacks the row ${name}`;
  }
}

function* peopleWithoutContact(
  organisation: Organisation,
  users: readonly PracticeUser[],
): Generator<string> {
  for (const user of users) {
    // Users who don't belong to this organisation are skipped, so the same list of users can be
    // checked against each organisation.
    const isMember = user.organisations.includes(organisation.profile.key);
    if (isMember && !organisation.contactByEmail(user.email)) yield `${user.email} has no contact`;
  }
}

function* hiddenSessions(organisation: Organisation): Generator<string> {
  for (const session of organisation.live('kvt_encounterassignment')) {
    const { values } = session;
    const lacks = (what: string) => `The session ${session.id} lacks ${what}`;
    if (!organisation.find('msemr_encounter', values.kvt_encounter_id)) yield lacks('its encounter');
    // The learner is not on the session itself: `learnerOf` goes through the authorization
    // service, the authorization and the episode of care to the contact. A break at any of these
    // steps ends in this one finding.
    if (!learnerOf(organisation, session)) yield lacks('a way to its learner');
    // A service that can't be reached and a service without a type give the same finding.
    if (!serviceOf(organisation, session)?.values.kvt_servicetype) yield lacks('a kind of service');
    if (!values.kvt_periodstart || !values.kvt_periodend) yield lacks('a period');
    if (!values.kvt_encounterpractitioner_id) yield lacks('a provider');
  }
}

/** Every learner with an episode of care must be on somebody's list. */
function* hiddenLearners(organisation: Organisation): Generator<string> {
  // Works backwards from the people: first the teams that have at least one participant, then the
  // episodes of those teams. An episode whose only team is empty is therefore reported just like
  // one without a team.
  const teams = new Set(
    organisation.live('msemr_careteamparticipant').map(({ values }) => values.msemr_careteam_id),
  );
  const episodes = new Set(
    organisation
      .live('msemr_careteam')
      .filter((team) => teams.has(team.id))
      .map(({ values }) => values.msemr_episodeofcare_id),
  );
  for (const episode of organisation.live('msemr_episodeofcare')) {
    if (!episodes.has(episode.id)) yield `Nobody is on the care team of ${episode.values.msemr_patient_name}`;
  }
}

function* hiddenTargets(organisation: Organisation): Generator<string> {
  // Groups the rows of a table by one column in a single pass, so that the loop over the targets
  // looks its links up in a map instead of going through five tables for each target. An id
  // without rows gives an empty list.
  const byColumn = (table: string, column: string) => {
    const rows = new Map<Value | undefined, Row[]>();
    for (const row of organisation.live(table)) {
      const key = row.values[column];
      rows.set(key, [...(rows.get(key) ?? []), row]);
    }
    return (id: Value | undefined) => rows.get(id) ?? [];
  };
  const linksOf = byColumn('msemr_careplangoal', 'kvtemr_goal_id');
  const categoriesOf = byColumn('msemr_careplancategory', 'msemr_careplan_id');
  const changesOf = byColumn('kvt_goallifecycleactivity', 'kvt_goal_id');
  const detailsOf = byColumn('kvtemr_goaltarget', 'kvtemr_goalid_id');
  const membersOf = byColumn('msemr_careteamparticipant', 'msemr_careteam_id');
  const plan = tableNamed('msemr_careplan').columns.get('msemr_planintent')?.options?.codeOf('Plan');
  for (const target of organisation.live('msemr_goal')) {
    const lacks = (what: string) => `The target ${target.values.msemr_name} (${target.id}) lacks ${what}`;
    // Only the first link of a target counts. A care plan that isn't found and one whose intent is
    // not "Plan" are reported alike.
    const carePlan = organisation.find('msemr_careplan', linksOf(target.id)[0]?.values.msemr_careplan_id);
    if (carePlan?.values.msemr_planintent !== plan) yield lacks('a care plan');
    // Categories hang on the care plan, not on the target, so this check depends on the plan found
    // above.
    if (!categoriesOf(carePlan?.id).length) yield lacks('a category');
    if (!changesOf(target.id).length) yield lacks('a phase');
    if (!detailsOf(target.id).length) yield lacks('a form of measure');
    if (!membersOf(target.values.kvt_careteam_id).length) yield lacks('people who may record data');
  }
}
