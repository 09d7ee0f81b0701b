// A learner with everything that stands between a session and its person: episode of care, care
// team, coverage, authorization, planned services and places.

import { EXTRA_MEMBERS, SERVICES } from './addPractice';
import type { SeedBuilder } from './SeedBuilder';

export interface Learner {
  /**
   * Stem of the names of all the learner's rows, such as mia-episode and mia-home, and itself the
   * name of the contact. It must be unique, since adding the same name again replaces the row.
   */
  key: string;
  firstname: string;
  lastname: string;
  /**
   * Left out of the row when missing.
   */
  nickname?: string;
  birthdate: string;
  gender: 'Male' | 'Female';
  /**
   * First and last name with a single space between them; addLearner splits here and uses just the
   * first two parts.
   */
  parent: string;
}

export const LEARNERS: readonly Learner[] = [
  {
    key: 'mia',
    firstname: 'Mia',
    lastname: 'Stone',
    nickname: 'Mimi',
    birthdate: '2018-03-14',
    gender: 'Female',
    parent: 'Rita Stone',
  },
  {
    key: 'leo',
    firstname: 'Leo',
    lastname: 'Park',
    birthdate: '2016-09-02',
    gender: 'Male',
    parent: 'Joon Park',
  },
  {
    key: 'zoe',
    firstname: 'Zoe',
    lastname: 'Hart',
    birthdate: '2019-11-27',
    gender: 'Female',
    parent: 'Nora Hart',
  },
];

/** Any business unit but the one whose learners follow another programme. */
const BUSINESS_UNIT_ID = '5c0de1ab-0000-4000-8000-000000000001';
/**
 * Counted both ways from today, so the authorization and the planned activities run from 180 days
 * ago to 180 days ahead and today lies in the middle.
 */
const PERIOD_DAYS = 180;

/**
 * Practice members must be added before this is called, because extraMembers looks at the names
 * the builder holds at that moment. Order within the function matters less: '@' references work
 * out an id from the name even when its row comes later.
 */
export function addLearner(seed: SeedBuilder, learner: Learner): void {
  const { key, firstname, lastname, parent } = learner;
  const fullname = `${firstname} ${lastname}`;
  const from = seed.at(-PERIOD_DAYS);
  const to = seed.at(PERIOD_DAYS);
  seed.add('contact', key, {
    firstname,
    lastname,
    fullname,
    nickname: learner.nickname,
    birthdate: learner.birthdate,
    gendercode: learner.gender,
    address1_line1: '12 Oak Avenue',
    address1_city: 'Newark',
    address1_stateorprovince: 'NJ',
    address1_postalcode: '07104',
    address1_composite: '12 Oak Avenue, Newark, NJ 07104',
    mobilephone: '+1 555 0100',
    kvt_schoolname: 'Hill School',
  });
  seed.add('contact', `${key}-parent`, {
    firstname: parent.split(' ')[0],
    lastname: parent.split(' ')[1],
    fullname: parent,
    mobilephone: '+1 555 0101',
    emailaddress1: `${key}.parent@family.example`,
  });
  // Learner and parent are both contacts; this row is what ties them together. The relationship is
  // Mother for every learner.
  seed.add('msemr_relatedperson', `${key}-relation`, {
    msemr_patient_id: `@${key}`,
    msemr_relatedperson_id: `@${key}-parent`,
    msemr_relationship_id: '@Mother',
  });
  seed.add('msemr_episodeofcare', `${key}-episode`, {
    msemr_patient_id: `@${key}`,
    msemr_patient_name: fullname,
  });
  seed.add('msemr_careteam', `${key}-team`, { msemr_episodeofcare_id: `@${key}-episode` });
  // Each member needs a row named role- followed by the member's name, as the reference to it is
  // not checked. Only a start is stored, so the membership has no end.
  for (const member of careTeamMembers(seed)) {
    seed.add('msemr_careteamparticipant', `${key}-team-${member}`, {
      msemr_careteam_id: `@${key}-team`,
      msemr_memberpractioner_id: `@${member}`,
      kvtemr_memberpractitionerrole_id: `@role-${member}`,
      msemr_periodstart: from,
    });
  }
  // The key 'zoe' is what selects the plan with visit verification; every other learner, the
  // numbered ones included, gets the ordinary plan.
  seed.add('msemr_coverage', `${key}-coverage`, {
    kvt_insuranceplan_id: key === 'zoe' ? '@plan-with-visit-verification' : '@plan',
    msemr_subscriberid: 'PRAC-001',
  });
  // Links episode and coverage, and is the row that addAssignment hangs each authorized service
  // on. The creation date is set to the start of the period rather than to today.
  seed.add('kvtemr_authorization', `${key}-authorization`, {
    kvtemr_episodeofcare_id: `@${key}-episode`,
    kvt_coverage_id: `@${key}-coverage`,
    createdon: from,
    kvtemr_periodstartdate: from,
    kvtemr_periodenddate: to,
    owningbusinessunit_id: BUSINESS_UNIT_ID,
  });
  // Holds the planned activities: addAssignment refers to it by the learner's key followed by
  // -services, so the two names must change together.
  seed.add('msemr_careplan', `${key}-services`, {
    msemr_title: 'Services',
    msemr_planintent: 'Order',
    msemr_patientidentifier_id: `@${key}`,
    msemr_episodeofcare_id: `@${key}-episode`,
  });
  seed.add('msemr_location', `${key}-home`, {
    msemr_description: `${firstname}'s home`,
    kvt_patient_id: `@${key}`,
    kvt_locationtype: '862590000',
    msemr_addressline1: '12 Oak Avenue',
    msemr_addresscity: 'Newark',
    msemr_addressstate: 'NJ',
    msemr_addresspostalcode: '07104',
  });
  for (const service of SERVICES) {
    // The extra members share the clinician's services only. The clinician comes first because
    // addAssignment takes the first performer as the activity's practitioner.
    const performers =
      service.provider === 'clinician' ? ['clinician', ...extraMembers(seed)] : [service.provider];
    addAssignment(seed, key, service.key, performers, from, to);
  }
}

/**
 * Only names given to add or reserve are in seed.ids, so a member not added yet is left out
 * without an error.
 */
const extraMembers = (seed: SeedBuilder) => EXTRA_MEMBERS.filter((member) => member in seed.ids);

/**
 * Clinician and supervisor are listed without a check, unlike the extra members, so their rows
 * must exist in every practice that has learners.
 */
export const careTeamMembers = (seed: SeedBuilder) => ['clinician', 'supervisor', ...extraMembers(seed)];

/** What a provider is to do for a learner: the authorized service and the planned activity. */
function addAssignment(
  seed: SeedBuilder,
  learner: string,
  service: string,
  performers: string[],
  from: string,
  to: string,
): void {
  // The benefit is found by the service's key, so each service needs a row named benefit- followed
  // by that key.
  seed.add('kvtemr_authorizationservice', `${learner}-authorized-${service}`, {
    kvtemr_authorization_id: `@${learner}-authorization`,
    kvt_servicecode_id: `@benefit-${service}`,
    kvtemr_activitystartdate: from,
    kvtemr_activityenddate: to,
    kvt_telehealthallowed: true,
  });
  const activity = `${learner}-activity-${service}`;
  // Points back at the authorized service above, which joins the plan to the authorization. The
  // performers must not be empty, as the first one is named as the practitioner.
  seed.add('msemr_careplanactivity', activity, {
    msemr_careplan_id: `@${learner}-services`,
    kvt_authorizationservice_id: `@${learner}-authorized-${service}`,
    msemr_activitystartdate: from,
    msemr_activityenddate: to,
    kvt_amountofhours: 10,
    kvt_frequency: 'HoursPerWeek',
    kvtemr_practitioner_id: `@${performers[0]}`,
  });
  // The first performer gets a row here too, besides being the activity's practitioner. The
  // performer's name ends the row name, so that several on one activity do not replace each other.
  for (const performer of performers) {
    seed.add('msemr_careplanactivityperformer', `${activity}-${performer}`, {
      msemr_activity_id: `@${activity}`,
      msemr_performertypepractitioner_id: `@${performer}`,
      kvtemr_activityperformerpractitionerrole_id: `@role-${performer}`,
    });
  }
}
