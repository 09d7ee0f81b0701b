// A caseload for measuring speed: 200 learners, 3,000 sessions, and 300,000 observations and
// components in all.

import { addLearner, type Learner } from './addLearner';
import { addSession } from './addSessions';
import { addTargets, type Target } from './addTargets';
import { combineGuids } from './guids';
import type { SeedBuilder } from './SeedBuilder';

const LEARNERS = 200;
const SESSIONS_PER_LEARNER = 15;
const OBSERVATIONS_PER_SESSION = 5;
/**
 * With five targets for each learner, 3,000 sessions give 15,000 observations, and 19 components
 * for each of those make 285,000, together 300,000.
 */
const COMPONENTS_PER_OBSERVATION = 19;
/** Sessions of a day, so that 3,000 of them fill a year without crowding today. */
const SESSIONS_PER_DAY = 8;

export function addLargeCaseload(seed: SeedBuilder): void {
  // Counts on across learners and is never reset, so row names and times differ between them:
  // learner 1 gets sessions 0 to 14, learner 2 gets 15 to 29.
  let session = 0;
  for (let number = 1; number <= LEARNERS; number += 1) {
    const learner = numberedLearner(number);
    addLearner(seed, learner);
    // addRecordedSession knows just these two kinds and would store anything other than trials as
    // a count.
    const targets = addTargets(seed, learner.key, true).filter(
      ({ recording }) => recording === 'trials' || recording === 'count',
    );
    while (session < number * SESSIONS_PER_LEARNER) addRecordedSession(seed, learner.key, session++, targets);
  }
}

const FIRST_NAMES = ['Ivy', 'Noah', 'Ruth', 'Omar', 'Lena', 'Theo', 'Nina', 'Paul', 'Maya', 'Finn'];
const LAST_NAMES = ['Abbot', 'Baker', 'Cole', 'Dunn', 'Evans', 'Frost', 'Gray', 'Hale', 'Irwin', 'Jones'];

/**
 * Every field follows from the number, so each run gives the same people. Number 37 gives Paul
 * Dunn-37, male, born 2017-02-15. The month stays within 1 to 9, which the fixed zero before it
 * relies on.
 */
function numberedLearner(number: number): Learner {
  const lastname = `${LAST_NAMES[Math.floor(number / 10) % 10]}-${number}`;
  return {
    key: `learner-${number}`,
    firstname: FIRST_NAMES[number % 10] ?? '',
    lastname,
    birthdate: `20${10 + (number % 10)}-0${1 + (number % 9)}-15`,
    gender: number % 2 ? 'Male' : 'Female',
    parent: `Robin ${lastname}`,
  };
}

function addRecordedSession(
  seed: SeedBuilder,
  learner: string,
  number: number,
  targets: readonly Target[],
): void {
  // Sessions 0 to 7 fall on yesterday at 08:00 to 15:00, session 8 starts the day before, and
  // session 2999 lands 375 days back. None falls on today.
  const day = -1 - Math.floor(number / SESSIONS_PER_DAY);
  const hour = 8 + (number % SESSIONS_PER_DAY);
  const pad = (value: number) => String(value).padStart(2, '0');
  const row = `large-session-${number}`;
  const start = seed.at(day, `${pad(hour)}:00`);
  const end = seed.at(day, `${pad(hour)}:50`);
  addSession(
    seed,
    { row, learner, start, end, status: 'Submitted', validation: 'Passed', hasNote: false },
    [],
  );
  for (const target of targets.slice(0, OBSERVATIONS_PER_SESSION)) {
    // Made from the target and the session, so the id differs for each pair; it is used below as
    // it is, without '@', since no name is registered for it.
    const observationId = combineGuids(seed.id(target.row), seed.id(row));
    const isTrials = target.recording === 'trials';
    // Runs through 0 to 18 as sessions go on. Session 40 gives 2, so components 1 and 2 are
    // answered yes and 3 to 19 no, in agreement with the numerator stored on the observation.
    const correct = number % COMPONENTS_PER_OBSERVATION;
    // The undefined values are left out of the row, so trials carry only the ratio and counts only
    // the quantity. A numerator of 0 is still stored, since addWithId skips just undefined and
    // null.
    seed.addWithId('msemr_observation', observationId, {
      kvt_encounterservice_id: `@${row}`,
      msemr_subjecttypepatient_id: `@${learner}`,
      kvt_performer_id: '@clinician',
      msemr_status: 'final',
      msemr_effectivetypedatetime: start,
      kvt_target_id: `@${target.row}`,
      kvt_category_id: '@Phase-Active',
      msemr_code_id: isTrials ? '@Obs-DTTGoal' : '@Obs-Count',
      msemr_valuetypequantityvalue: isTrials ? undefined : COMPONENTS_PER_OBSERVATION,
      msemr_valuerationumeratorvalue: isTrials ? correct : undefined,
      msemr_valueratiodenominatorvalue: isTrials ? COMPONENTS_PER_OBSERVATION : undefined,
    });
    // Starts at 1 because numberedGuid returns the observation's own id for 0.
    for (let index = 1; index <= COMPONENTS_PER_OBSERVATION; index += 1) {
      const answer = index <= correct ? '@DTT-Yes' : '@DTT-No';
      seed.addWithId('msemr_observationcomponent', numberedGuid(observationId, index), {
        msemr_observation_id: observationId,
        msemr_obscomponentcode_id: isTrials ? answer : undefined,
        kvt_sequence: index,
        msemr_valuedatetime: start,
        statuscode: 'Completed',
        kvt_addedaftersession: false,
      });
    }
  }
}

/** A GUID of its own for each entry of an observation, without the cost of a hash. */
function numberedGuid(guid: string, number: number): string {
  // Changes only the last six digits, from the fourth-last upwards: 00a1b2 with number 3 becomes
  // 0091b2. Different numbers give different results as long as they stay below 4096; from there
  // on the shift would run past six digits. The padding puts back leading zeros, which toString
  // drops.
  const last = Number.parseInt(guid.slice(-6), 16) ^ (number << 12);
  return `${guid.slice(0, -6)}${last.toString(16).padStart(6, '0')}`;
}
