// The scenario "default": a learner on the user's caseload and two sessions with them, today's to collect data in and
// yesterday's, submitted and signed.
import { addDays, setHours, startOfToday } from 'date-fns';
import type { RowFields } from '../queries/queuedWrites';
import { buildSignaturePayload, SERVICE_PROVIDER_LIVE_SIGNATURE } from '../services/signing/signatureNames';
import { toSqlUtcDateTime } from '../shared/time/dates';
import { type SeedRow, seedId, seedRow } from './SeedRow';
import { conceptRow, seededCarePlan } from './seededCarePlan';

/**
 * Counted to both sides of today: the authorization spans 360 days, and the sessions at day -1 and
 * day 0 fall well inside it.
 */
const PERIOD_DAYS = 180;
/**
 * Two words with one space between them: learnerRows splits it there and would drop a third word.
 */
const LEARNER = 'Robin Sample';
/**
 * Names the session's rows and, through seedId, the record that the signature refers to; both uses
 * must stay the same string.
 */
const SIGNED_SESSION = 'yesterday';
const HOME = '862590000';
/** Any business unit but the one whose learners follow another programme. */
const BUSINESS_UNIT = 'business-unit';

/** A local hour; the day counts from today. */
const at = (day: number, hour = 0): string => toSqlUtcDateTime(setHours(addDays(startOfToday(), day), hour));

/**
 * Builds the rows and writes nothing: one scenario inserts the list, another uses it to know what
 * to delete. A row can refer to any other by seedId of its name, wherever that one stands in the
 * list. Ids depend on names alone while the times count from today, so seeding again on a later
 * day replaces the same rows and moves both sessions along.
 */
export function defaultScenario(userId: string): SeedRow[] {
  // The signed session spreads this first and then sets its own statuscode, so of the two fields
  // only 'Passed' carries over. With the spread last, it would be 'Scheduled' again.
  const scheduled = { statuscode: 'Scheduled', kvt_validationstatus: 'Passed' };
  return [
    ...learnerRows(userId),
    ...serviceRows(userId),
    ...seededCarePlan(userId, at(-PERIOD_DAYS)),
    ...sessionRows('today', userId, at(0, 12), at(0, 13), scheduled),
    ...sessionRows(SIGNED_SESSION, userId, at(-1, 9), at(-1, 10), {
      ...scheduled,
      statuscode: 'Submitted',
      kvt_actualperiodstart: at(-1, 9),
      kvt_actualperiodend: at(-1, 10),
      kvt_submittedon: at(-1, 10),
    }),
    seedRow('kvt_attestation', 'signature', {
      kvt_name: SERVICE_PROVIDER_LIVE_SIGNATURE,
      kvt_regardingobjectid: seedId(SIGNED_SESSION),
      kvt_actorid: userId,
      kvt_occurredon: at(-1, 10),
      kvt_payload: buildSignaturePayload('ServiceProvider', null),
      kvt_status: 'Active',
    }),
  ];
}

/**
 * Ties the learner to the user: the episode names the learner, the team names the episode, and the
 * member row puts the user into the team under 'role'. The membership starts 180 days back and has
 * no end. The names 'learner', 'episode' and 'role' are also used by seededCarePlan, so renaming
 * one here breaks the references there.
 */
function learnerRows(userId: string): SeedRow[] {
  const [firstname = '', lastname = ''] = LEARNER.split(' ');
  return [
    seedRow('contact', 'learner', { firstname, lastname, fullname: LEARNER }),
    seedRow('msemr_location', 'home', {
      msemr_description: `${firstname}'s home`,
      kvt_locationtype: HOME,
      kvt_patient_id: seedId('learner'),
    }),
    conceptRow('RBT'),
    seedRow('msemr_practitionerrole', 'role', { msemr_practitioner_id: userId }),
    seedRow('msemr_practitionerrolecode', 'role/code', {
      msemr_practitionerrole_id: seedId('role'),
      msemr_code_id: seedId('RBT'),
    }),
    seedRow('msemr_episodeofcare', 'episode', {
      msemr_patient_id: seedId('learner'),
      msemr_patient_name: LEARNER,
    }),
    seedRow('msemr_careteam', 'team', { msemr_episodeofcare_id: seedId('episode') }),
    seedRow('msemr_careteamparticipant', 'member', {
      msemr_careteam_id: seedId('team'),
      msemr_memberpractioner_id: userId,
      kvtemr_memberpractitionerrole_id: seedId('role'),
      msemr_periodstart: at(-PERIOD_DAYS),
    }),
  ];
}

/** What the user is to do for the learner, and the authorization for it. */
function serviceRows(userId: string): SeedRow[] {
  // Taken once, so that the authorization, its service and the activity share exactly the same
  // bounds, from local midnight to local midnight.
  const [from, to] = [at(-PERIOD_DAYS), at(PERIOD_DAYS)];
  // The references form a chain: performer to activity, activity to the care plan and the
  // authorized service, that service to the authorization and the benefit, the benefit to the
  // service. Note that kvt_servicecode_id takes the id of the benefit, not of the service.
  return [
    seedRow('msemr_healthcareservice', 'service', {
      msemr_name: 'Direct Treatment',
      kvt_servicetype: 'DirectTreatment',
    }),
    seedRow('kvt_insuranceplanbenefit', 'benefit', {
      kvt_service_id: seedId('service'),
      kvt_requirespatientpresent: 1,
      kvt_requiresassignment: 1,
    }),
    seedRow('kvtemr_authorization', 'authorization', {
      kvtemr_episodeofcare_id: seedId('episode'),
      createdon: from,
      kvtemr_periodstartdate: from,
      kvtemr_periodenddate: to,
      owningbusinessunit_id: seedId(BUSINESS_UNIT),
    }),
    seedRow('kvtemr_authorizationservice', 'authorized-service', {
      kvtemr_authorization_id: seedId('authorization'),
      kvt_servicecode_id: seedId('benefit'),
      kvtemr_activitystartdate: from,
      kvtemr_activityenddate: to,
    }),
    seedRow('msemr_careplan', 'services', {
      msemr_title: 'Services',
      msemr_planintent: 'Order',
      msemr_patientidentifier_id: seedId('learner'),
      msemr_EpisodeOfCare_id: seedId('episode'),
    }),
    seedRow('msemr_careplanactivity', 'activity', {
      msemr_careplan_id: seedId('services'),
      kvt_authorizationservice_id: seedId('authorized-service'),
      msemr_activitystartdate: from,
      msemr_activityenddate: to,
      kvt_amountofhours: 10,
      kvt_frequency: 'HoursPerWeek',
      kvtemr_practitioner_id: userId,
    }),
    seedRow('msemr_careplanactivityperformer', 'performer', {
      msemr_activity_id: seedId('activity'),
      msemr_performertypepractitioner_id: userId,
      kvtemr_ActivityPerformerPractitionerRole_id: seedId('role'),
    }),
  ];
}

/**
 * Gives a session its two rows, the assignment pointing to the encounter. The assignment has the
 * bare name as its seed and the encounter a suffix, so seedId('yesterday') is the assignment,
 * which is what the signature regards. Start and end must lie an hour apart, since both durations
 * are fixed at 60. The state comes last and can add fields or override those above it.
 */
const sessionRows = (
  name: string,
  userId: string,
  start: string,
  end: string,
  state: RowFields,
): SeedRow[] => [
  seedRow('msemr_encounter', `${name}/encounter`, {
    msemr_periodstart: start,
    kvtemr_periodend: end,
    kvtemr_duration: 60,
    kvt_location_id: seedId('home'),
    kvt_form_service_id: seedId('service'),
    kvt_scheduletype: 'SingleEncounter',
  }),
  seedRow('kvt_encounterassignment', name, {
    kvt_encounter_id: seedId(`${name}/encounter`),
    kvt_servicetype: 'Assignment',
    kvt_periodstart: start,
    kvt_periodend: end,
    kvt_duration: 60,
    kvt_encounterpractitioner_id: userId,
    kvt_careplanactivity_id: seedId('activity'),
    kvt_authorizationservice_id: seedId('authorized-service'),
    ...state,
  }),
];
