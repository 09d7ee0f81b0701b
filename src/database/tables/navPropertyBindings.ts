// How a lookup column is written as a reference for the server, and which table the reference leads to.

export interface NavPropertyBinding {
  property: string;
  table: string;
  entitySet: string;
}

/** By table, then by lookup column. */
export const NAV_PROPERTY_BINDINGS: Readonly<Record<string, Readonly<Record<string, NavPropertyBinding>>>> = {
  msemr_encounter: {
    kvt_location_id: bind('kvt_Location', 'msemr_location'),
    kvt_form_service_id: bind('kvt_form_Service', 'msemr_healthcareservice'),
  },
  kvt_encounterassignment: {
    kvt_encounter_id: bind('kvt_Encounter', 'msemr_encounter'),
    kvt_encounterpractitioner_id: bind('kvt_EncounterPractitioner', 'contact'),
    kvt_careplanactivity_id: bind('kvt_CarePlanActivity', 'msemr_careplanactivity'),
    kvt_authorizationservice_id: bind('kvt_AuthorizationService', 'kvtemr_authorizationservice'),
  },
  kvt_attestation: {
    kvt_regardingobjectid: bind('kvt_RegardingObjectId', 'kvt_encounterassignment'),
    kvt_actorid: bind('kvt_ActorId', 'contact'),
    kvt_actiontype_id: bind('kvt_ActionType_Id', 'msemr_codeableconcept'),
    kvt_method_id: bind('kvt_Method_Id', 'msemr_codeableconcept'),
  },
  msemr_observation: {
    msemr_code_id: bind('msemr_Code', 'msemr_codeableconcept'),
    kvt_performer_id: bind('kvt_Performer', 'contact'),
    kvt_category_id: bind('kvt_Category', 'msemr_codeableconcept'),
    kvt_encounterservice_id: bind('kvt_EncounterService', 'kvt_encounterassignment'),
    msemr_subjecttypepatient_id: bind('msemr_SubjectTypePatient', 'contact'),
    kvt_target_id: bind('kvt_Target', 'msemr_goal'),
    kvt_observationresponse_id: bind('kvt_ObservationResponse', 'kvt_observationresponse'),
  },
  kvt_observationresponse: {
    kvt_responsetype_id: bind('kvt_ResponseType', 'msemr_codeableconcept'),
  },
  msemr_observationcomponent: {
    msemr_observation_id: bind('msemr_Observation', 'msemr_observation'),
    msemr_obscomponentcode_id: bind('msemr_ObsComponentCode', 'msemr_codeableconcept'),
    kvt_componentresponse_id: bind('kvt_ComponentResponse', 'kvt_observationresponse'),
  },
  kvt_goallifecycleactivity: {
    kvt_goal_id: bind('kvt_Goal', 'msemr_goal'),
    kvt_changedby_id: bind('kvt_ChangedBy', 'contact'),
  },
  kvt_phasechangecriteria: {
    kvt_target_id: bind('kvt_Target', 'msemr_goal'),
  },
  kvt_promptlifecycleactivity: {
    kvt_target_id: bind('kvt_Target', 'msemr_goal'),
  },
};

/** Only rows of these tables are reported as inactive when the server holds them so. */
export const INACTIVE_AWARE_LOOKUP_TABLES: ReadonlySet<string> = new Set(['msemr_location']);

export function entitySetNameOf(table: string): string {
  if (table === '') return '';
  if (table.endsWith('y')) return `${table.slice(0, -1)}ies`;
  return table.endsWith('s') ? `${table}es` : `${table}s`;
}

function bind(property: string, table: string): NavPropertyBinding {
  return { property, table, entitySet: entitySetNameOf(table) };
}
