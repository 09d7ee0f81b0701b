// What the endpoints ask about a session: its learner, its service, and the supervisors of the
// learner's care team.

import type { Organisation, Row } from '../store/Organisation';
import { SessionStatus } from '../store/optionSets';

/**
 * The same id as `Obs-SessionNarrative` in the fixed concepts of the seed; the two must stay equal
 * to mean the same row.
 */
export const NARRATIVE_CODE_ID = '252823de-64b4-ed11-83fe-6045bd006127';

/**
 * A session knows only its authorization service, so the episode is reached in three lookups:
 * service, authorization, episode. A row missing on the way passes undefined to the next lookup
 * instead of throwing here.
 */
export function episodeOf(organisation: Organisation, session: Row): Row | undefined {
  const service = organisation.find(
    'kvtemr_authorizationservice',
    session.values.kvt_authorizationservice_id,
  );
  const authorization = organisation.find('kvtemr_authorization', service?.values.kvtemr_authorization_id);
  return organisation.find('msemr_episodeofcare', authorization?.values.kvtemr_episodeofcare_id);
}

export function learnerOf(organisation: Organisation, session: Row): Row | undefined {
  return organisation.find('contact', episodeOf(organisation, session)?.values.msemr_patient_id);
}

/**
 * Starts from the same authorization service as `episodeOf` but branches off through its service
 * code to the plan benefit, which names the healthcare service.
 */
export function serviceOf(organisation: Organisation, session: Row): Row | undefined {
  const service = organisation.find(
    'kvtemr_authorizationservice',
    session.values.kvt_authorizationservice_id,
  );
  const benefit = organisation.find('kvt_insuranceplanbenefit', service?.values.kvt_servicecode_id);
  return organisation.find('msemr_healthcareservice', benefit?.values.kvt_service_id);
}

export const isSubmitted = (session: Row) => session.values.statuscode === SessionStatus.submitted;

/** The contact ids of the BCBAs on the learner's care team, less the provider of the session. */
export function supervisorsOf(organisation: Organisation, session: Row): string[] {
  const episode = episodeOf(organisation, session);
  // Somebody may be on a care team more than once, so the ids go through a set before they are
  // returned.
  const supervisors = listSupervisions(organisation)
    .filter(({ episodeId }) => episodeId === episode?.id)
    .map(({ contactId }) => contactId)
    .filter((id) => id !== session.values.kvt_encounterpractitioner_id);
  return [...new Set(supervisors)];
}

/** Which BCBA is on the care team of which episode of care. */
export function listSupervisions(organisation: Organisation) {
  // Finds the practitioner roles first: a role counts when one of its code rows points to a
  // concept whose code, not its name, is "BCBA".
  const supervisorRoles = new Set(
    organisation
      .live('msemr_practitionerrolecode')
      .filter(
        ({ values }) =>
          organisation.find('msemr_codeableconcept', values.msemr_code_id)?.values.msemr_code === 'BCBA',
      )
      .map(({ values }) => values.msemr_practitionerrole_id),
  );
  // What counts is the role under which somebody joined the team. A person who has a BCBA role but
  // joined under another one is not listed.
  return organisation
    .live('msemr_careteamparticipant')
    .filter(({ values }) => supervisorRoles.has(values.kvtemr_memberpractitionerrole_id))
    .map(({ values }) => ({
      episodeId: organisation.find('msemr_careteam', values.msemr_careteam_id)?.values.msemr_episodeofcare_id,
      contactId: String(values.msemr_memberpractioner_id),
    }));
}
