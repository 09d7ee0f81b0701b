// The joins that session and learner queries share: from an encounter to its assignment, on to the learner and
// to the service. Their aliases are part of them; statements that splice them in name these aliases.

/** `e` the encounter, `ea` the assignment; without the parents of recurring series, which are only templates. */
export const ENCOUNTER_FROM = `
  FROM msemr_encounter e
  JOIN kvt_encounterassignment ea ON ea.kvt_encounter_id = e.id
    AND COALESCE(CAST(e.kvt_scheduletype AS TEXT), '') NOT IN ('RecurringEncounter', '606210000')`;

/** From `ea` to the learner `c`: by the authorization's episode of care, else by the care plan. */
export const PATIENT_JOINS = `
  LEFT JOIN kvtemr_authorizationservice aus_p ON aus_p.id = ea.kvt_authorizationservice_id
  LEFT JOIN kvtemr_authorization auth_p ON auth_p.id = aus_p.kvtemr_authorization_id
  LEFT JOIN msemr_episodeofcare eoc_p ON eoc_p.id = auth_p.kvtemr_episodeofcare_id
  LEFT JOIN msemr_careplanactivity cpa_p ON cpa_p.id = ea.kvt_careplanactivity_id
  LEFT JOIN msemr_careplan cp_p ON cp_p.id = cpa_p.msemr_careplan_id
  LEFT JOIN contact c ON c.id = COALESCE(eoc_p.msemr_patient_id, cp_p.msemr_patientidentifier_id)`;

/** From `ea` and `e` to the service `hs_svc`: by the authorized benefit, else by the encounter's own service. */
export const HS_SVC_JOIN = `
  LEFT JOIN kvtemr_authorizationservice aus ON aus.id = ea.kvt_authorizationservice_id
  LEFT JOIN kvt_insuranceplanbenefit ipb ON ipb.id = aus.kvt_servicecode_id
  LEFT JOIN msemr_healthcareservice hs_svc ON hs_svc.id = COALESCE(ipb.kvt_service_id, e.kvt_form_service_id)`;
