// What the endpoints ask about a session: its learner, its service, and the supervisors of the
// learner's care team.

import type { Organisation, Row } from '../store/Organisation';
import { SessionStatus } from '../store/optionSets';

export const NARRATIVE_CODE_ID = '252823de-64b4-ed11-83fe-6045bd006127';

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
  const teams = organisation
    .live('msemr_careteam')
    .filter((team) => team.values.msemr_episodeofcare_id === episode?.id);
  const supervisors = organisation
    .live('msemr_careteamparticipant')
    .filter(({ values }) => teams.some((team) => team.id === values.msemr_careteam_id))
    .filter(({ values }) => hasSupervisorRole(organisation, values.kvtemr_memberpractitionerrole_id))
    .map(({ values }) => String(values.msemr_memberpractioner_id))
    .filter((id) => id !== session.values.kvt_encounterpractitioner_id);
  return [...new Set(supervisors)];
}

function hasSupervisorRole(organisation: Organisation, roleId: unknown): boolean {
  return organisation.live('msemr_practitionerrolecode').some(({ values }) => {
    const code = organisation.find('msemr_codeableconcept', values.msemr_code_id)?.values.msemr_code;
    return values.msemr_practitionerrole_id === roleId && code === 'BCBA';
  });
}
