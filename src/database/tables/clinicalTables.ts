// The mirror of the server's clinical tables: every table with its columns and its indexes.
// `clinicalSchema` turns these entries into statements; columns that came later stand with the migrations too.

export interface ClinicalTable {
  name: string;
  /** The table's own columns with their types, between `id` and the bookkeeping columns. */
  columns: string;
  /** Columns that stand after the bookkeeping columns. */
  lastColumns?: string;
  /** Index name to the one column that it covers. */
  indexes?: Record<string, string>;
}

export const CLINICAL_TABLES: ClinicalTable[] = [
  // --- People, places and the organisation ---

  // A person: the learners and the practitioners that sessions, observations, lifecycle activities and
  // attestations name.
  {
    name: 'contact',
    columns: `firstname TEXT, middlename TEXT, lastname TEXT, fullname TEXT, nickname TEXT,
      birthdate DATETIME, gendercode TEXT, address1_city TEXT, address1_composite TEXT,
      address1_line1 TEXT, address1_line2 TEXT, address1_postalcode TEXT, address1_stateorprovince TEXT,
      telephone1 TEXT, telephone2 TEXT, mobilephone TEXT, emailaddress1 TEXT, kvt_schoolname TEXT,
      enc_school_id TEXT`,
  },
  // Links a learner, `msemr_patient_id`, to a related person, the contact `msemr_relatedperson_id`, with a
  // relationship concept, `msemr_relationship_id`.
  {
    name: 'msemr_relatedperson',
    columns: 'msemr_relatedperson_id TEXT, msemr_relationship_id TEXT, msemr_patient_id TEXT',
    indexes: {
      IX_RelatedPerson_PatientId: 'msemr_patient_id',
      IX_RelatedPerson_RelatedPersonId: 'msemr_relatedperson_id',
      IX_RelatedPerson_RelationshipId: 'msemr_relationship_id',
    },
  },
  // A role of a practitioner, the contact `msemr_practitioner_id`.
  {
    name: 'msemr_practitionerrole',
    columns: 'msemr_practitioner_id TEXT',
    indexes: {
      IX_PractitionerRole_PractitionerId: 'msemr_practitioner_id',
    },
  },
  // A code concept, `msemr_code_id`, held by a practitioner role.
  {
    name: 'msemr_practitionerrolecode',
    columns: 'msemr_practitionerrole_id TEXT, msemr_code_id TEXT',
    indexes: {
      IX_PractitionerRoleCode_CodeId: 'msemr_code_id',
      IX_PractitionerRoleCode_PractitionerRoleId: 'msemr_practitionerrole_id',
    },
  },
  // A place where sessions take place, tied to a learner by `kvt_patient_id`.
  {
    name: 'msemr_location',
    columns: `msemr_description TEXT, kvt_locationtype TEXT, kvt_addresstype TEXT, kvt_patient_id TEXT,
      msemr_addressline1 TEXT, msemr_addressline2 TEXT, msemr_addresscity TEXT, msemr_addressstate TEXT,
      msemr_addresspostalcode TEXT, kvt_additionaldirections TEXT`,
    indexes: {
      IX_Location_AddressType: 'kvt_addresstype',
      IX_Location_PatientId: 'kvt_patient_id',
      IX_Location_Type: 'kvt_locationtype',
    },
  },
  // An organisation account.
  {
    name: 'account',
    columns: 'name TEXT',
  },
  // The organisation; `weekstartdaycode` is its first day of the week.
  {
    name: 'organization',
    columns: 'weekstartdaycode TEXT',
  },

  // --- Episodes, coverage, authorizations and services ---

  // A learner's episode of care.
  {
    name: 'msemr_episodeofcare',
    columns: 'msemr_status TEXT, msemr_patient_id TEXT, msemr_patient_name TEXT',
    indexes: {
      IX_EpisodeOfCare_PatientId: 'msemr_patient_id',
    },
  },
  // A learner's insurance coverage under an insurance plan.
  {
    name: 'msemr_coverage',
    columns: 'kvt_insuranceplan_id TEXT, msemr_subscriberid TEXT',
    indexes: {
      IX_Coverage_InsurancePlanId: 'kvt_insuranceplan_id',
    },
  },
  // An insurance plan; `kvtemr_ownedby_id` is its payer.
  {
    name: 'kvtemr_insuranceplan',
    columns: 'kvtemr_ownedby_id TEXT',
    indexes: {
      IX_InsurancePlan_PayerId: 'kvtemr_ownedby_id',
    },
  },
  // A benefit for a service: whether the learner must be present and whether an assignment is required.
  {
    name: 'kvt_insuranceplanbenefit',
    columns: 'kvt_service_id TEXT, kvt_requirespatientpresent BOOLEAN, kvt_requiresassignment BOOLEAN',
    indexes: {
      IX_InsurancePlanBenefit_RequiresPatientPresent: 'kvt_requirespatientpresent',
      IX_InsurancePlanBenefit_ServiceId: 'kvt_service_id',
    },
  },
  // A billing rule of an insurance plan.
  {
    name: 'kvt_insuranceplanbillingrequirement',
    columns: 'kvt_insuranceplan_id TEXT, kvt_rule_id TEXT',
    indexes: {
      IX_InsurancePlanBillingRequirement_InsurancePlan: 'kvt_insuranceplan_id',
      IX_InsurancePlanBillingRequirement_Rule: 'kvt_rule_id',
    },
  },
  // An authorization of an episode of care for a period, under a coverage.
  {
    name: 'kvtemr_authorization',
    columns: `kvtemr_episodeofcare_id TEXT, kvt_coverage_id TEXT, createdon DATETIME,
      kvtemr_periodstartdate DATETIME, kvtemr_periodenddate DATETIME, owningbusinessunit_id TEXT`,
    indexes: {
      IX_Authorization_Coverage: 'kvt_coverage_id',
      IX_Authorization_EndDate: 'kvtemr_periodenddate',
      IX_Authorization_EpisodeOfCareId: 'kvtemr_episodeofcare_id',
      IX_Authorization_OwningBU: 'owningbusinessunit_id',
      IX_Authorization_StartDate: 'kvtemr_periodstartdate',
    },
  },
  // One authorized service of an authorization, with its period.
  {
    name: 'kvtemr_authorizationservice',
    columns: `kvt_servicecode_id TEXT, kvtemr_authorization_id TEXT, kvtemr_activitystartdate DATETIME,
      kvtemr_activityenddate DATETIME, kvt_telehealthallowed BOOLEAN`,
    indexes: {
      IX_AuthorizationService_AuthorizationId: 'kvtemr_authorization_id',
      IX_AuthorizationService_EndDate: 'kvtemr_activityenddate',
      IX_AuthorizationService_IsTelecareAllowed: 'kvt_telehealthallowed',
      IX_AuthorizationService_ServiceCodeId: 'kvt_servicecode_id',
      IX_AuthorizationService_StartDate: 'kvtemr_activitystartdate',
    },
  },
  // A service; `kvt_servicetype` holds a service type label.
  {
    name: 'msemr_healthcareservice',
    columns: 'msemr_name TEXT, msemr_notavailabledescription TEXT, kvt_servicetype TEXT',
    indexes: {
      IX_HealthCareService_ServiceType: 'kvt_servicetype',
    },
  },
  // A planned activity (hours and frequency) under an authorization service.
  {
    name: 'msemr_careplanactivity',
    columns: `msemr_careplan_id TEXT, kvtemr_scheduledtiming_id TEXT, kvt_authorizationservice_id TEXT,
      msemr_activitystartdate DATETIME, msemr_activityenddate DATETIME, kvt_amountofhours FLOAT,
      kvt_frequency TEXT, kvtemr_practitioner_id TEXT`,
    indexes: {
      IX_CarePlanActivity_AuthorizationServiceId: 'kvt_authorizationservice_id',
      IX_CarePlanActivity_CarePlanId: 'msemr_careplan_id',
      IX_CarePlanActivity_EndDate: 'msemr_activityenddate',
      IX_CarePlanActivity_StartDate: 'msemr_activitystartdate',
      IX_CarePlanActivity_TimingId: 'kvtemr_scheduledtiming_id',
    },
  },
  // Who performs a planned activity.
  {
    name: 'msemr_careplanactivityperformer',
    columns: `msemr_activity_id TEXT, msemr_performertypepractitioner_id TEXT,
      kvtemr_ActivityPerformerPractitionerRole_id TEXT`,
    indexes: {
      IX_CarePlanActivityPerformer_ActivityId: 'msemr_activity_id',
      IX_CarePlanActivityPerformer_PractitionerId: 'msemr_performertypepractitioner_id',
      IX_CarePlanActivityPerformer_PractitionerRoleId: 'kvtemr_ActivityPerformerPractitionerRole_id',
    },
  },
  // Repeat timing of a planned activity; a retired table, created and indexed but not synced.
  {
    name: 'msemr_timing',
    columns: `msemr_repeatboundstypeperiodenddate DATETIME,
      msemr_repeatboundstypeperiodstartdate DATETIME, msemr_repeatboundstyperangehigh INTEGER,
      msemr_repeatboundstyperangelow INTEGER, msemr_code TEXT, msemr_repeatduration FLOAT,
      msemr_repeatdurationmax FLOAT, msemr_repeatdurationunit TEXT, msemr_repeatfrequency INTEGER,
      msemr_repeatfrequencymax INTEGER, msemr_repeatboundduration FLOAT, msemr_repeatboundstype TEXT,
      msemr_repeatcount INTEGER, msemr_repeatcountmax INTEGER, msemr_repeatoffset INTEGER,
      msemr_repeatperiod FLOAT, msemr_repeatperiodmax FLOAT, msemr_repeatperiodunit TEXT`,
    indexes: {
      IX_Timing_BoundsTypePeriodEndDate: 'msemr_repeatboundstypeperiodenddate',
      IX_Timing_BoundsTypePeriodStartDate: 'msemr_repeatboundstypeperiodstartdate',
    },
  },

  // --- Care teams and their notes ---

  // The care team of an episode of care.
  {
    name: 'msemr_careteam',
    columns: 'msemr_episodeofcare_id TEXT',
    indexes: {
      IX_CareTeam_EpisodeOfCareId: 'msemr_episodeofcare_id',
    },
  },
  // A member of a care team for a period; the member column is spelled `msemr_memberpractioner_id`.
  {
    name: 'msemr_careteamparticipant',
    columns: `msemr_careteam_id TEXT, msemr_memberpractioner_id TEXT,
      kvtemr_memberpractitionerrole_id TEXT, msemr_periodstart DATETIME, msemr_periodend DATETIME`,
    indexes: {
      IX_CareTeamParticipant_CareTeamId: 'msemr_careteam_id',
      IX_CareTeamParticipant_PeriodEnd: 'msemr_periodend',
      IX_CareTeamParticipant_PeriodStart: 'msemr_periodstart',
      IX_CareTeamParticipant_PractitionerId: 'msemr_memberpractioner_id',
      IX_CareTeamParticipant_PractitionerRoleId: 'kvtemr_memberpractitionerrole_id',
    },
  },
  // A care-team note about a learner: author and title; its text is the `annotation` row with the same id.
  {
    name: 'kvt_careteamnote',
    columns: 'kvt_patient_id TEXT, kvt_authorcontact_id TEXT, kvt_title TEXT',
  },
  // A note's text (`notetext`) about an object (`objectid_id`) by its creator.
  {
    name: 'annotation',
    columns: 'objectid_id TEXT, notetext TEXT, createdby_id TEXT',
    indexes: {
      IX_Annotation_ObjectId: 'objectid_id',
    },
  },

  // --- Care plans, targets and their configuration ---

  // A goal or a behaviour of a learner's care plan.
  {
    name: 'msemr_careplan',
    columns: `msemr_title TEXT, msemr_subjecttype TEXT, msemr_planstatus TEXT,
      msemr_patientidentifier_id TEXT, msemr_planintent TEXT, msemr_GroupIdentifier_id TEXT,
      msemr_EpisodeOfCare_id TEXT, msemr_planstartdate DATETIME, msemr_planenddate DATETIME,
      kvt_topography TEXT, kvt_antecedentintervention TEXT, kvt_consequentialintervention TEXT,
      kvt_goaldefinition_id TEXT`,
    indexes: {
      IX_CarePlan_EpisodeOfCareId: 'msemr_EpisodeOfCare_id',
      IX_CarePlan_GoalDefinitionId: 'kvt_goaldefinition_id',
      IX_CarePlan_PatientId: 'msemr_patientidentifier_id',
      IX_CarePlan_PlanIntent: 'msemr_planintent',
    },
  },
  // A category concept of a care plan.
  {
    name: 'msemr_careplancategory',
    columns: 'msemr_careplan_id TEXT, msemr_plancategoryidentifier_id TEXT',
    indexes: {
      IX_CarePlanCategory_CarePlanId: 'msemr_careplan_id',
      IX_CarePlanCategory_CodeableConceptId: 'msemr_plancategoryidentifier_id',
    },
  },
  // Links a care plan to a target (`kvtemr_goal_id`).
  {
    name: 'msemr_careplangoal',
    columns: 'msemr_careplan_id TEXT, kvtemr_goal_id TEXT',
    indexes: {
      IX_CarePlanGoal_CarePlanId: 'msemr_careplan_id',
      IX_CarePlanGoal_GoalId: 'kvtemr_goal_id',
    },
  },
  // A target; `kvtemr_lifecyclestatus` holds a lifecycle status label.
  {
    name: 'msemr_goal',
    columns: `msemr_name TEXT, kvt_discriminativestimulus TEXT, msemr_goaldescription_id TEXT,
      kvtemr_descriptiontype TEXT, kvt_instructions TEXT, kvt_requiredmaterial TEXT,
      kvt_baselinetrialscount INTEGER, kvt_minimumtrials INTEGER, kvt_expectedtrials INTEGER,
      msemr_goalpriority_id TEXT, msemr_goalpriority_name TEXT, kvtemr_lifecyclestatus TEXT,
      kvtemr_achievementstatus_id TEXT, kvt_careteam_id TEXT, kvt_targetmasterydate DATETIME,
      kvt_Instantiatescanonical_id TEXT, kvt_activeprompt_id TEXT`,
    indexes: {
      IX_Goal_AchievementStatus: 'kvtemr_achievementstatus_id',
      IX_Goal_ActivePromptId: 'kvt_activeprompt_id',
      IX_Goal_CareTeamId: 'kvt_careteam_id',
      IX_Goal_GoalPriorityId: 'msemr_goalpriority_id',
      IX_Goal_InstantiatesCanonical: 'kvt_Instantiatescanonical_id',
    },
  },
  // A detail row of a target (form of measure, steps, prompting).
  {
    name: 'kvtemr_goaltarget',
    columns: `kvtemr_name TEXT, kvtemr_detailtext TEXT, kvtemr_detailinteger INTEGER,
      kvtemr_detailboolean BOOLEAN, kvtemr_detailrangehigh FLOAT, kvtemr_detailrangelow FLOAT,
      kvtemr_detailquantity FLOAT, kvtemr_detailcode_id TEXT, kvtemr_detailtype TEXT,
      kvtemr_goalid_id TEXT, kvtemr_goalid_name TEXT, kvtemr_goalid_logical_name TEXT,
      kvtemr_measure_id TEXT, kvtemr_measure_name TEXT, kvtemr_measure_logical_name TEXT,
      kvtemr_duetype TEXT, kvtemr_dueduration INTEGER, kvt_sequence INTEGER`,
    indexes: {
      IX_CarePlanGoalTarget_DetailCodeId: 'kvtemr_detailcode_id',
      IX_CarePlanGoalTarget_GoalId: 'kvtemr_goalid_id',
      IX_CarePlanGoalTarget_MeasureId: 'kvtemr_measure_id',
    },
  },
  // One lifecycle (phase) change of a target; a row with `kvt_stepstaught` set records a step change.
  {
    name: 'kvt_goallifecycleactivity',
    columns: `kvt_goal_id TEXT, kvt_phasechangecriteria_id TEXT, kvt_changedby_id TEXT,
      kvt_changedon DATETIME, kvt_lifecyclestatus TEXT, kvt_achievementstatus_id TEXT`,
    lastColumns: 'kvt_stepstaught INTEGER',
    indexes: {
      IX_GoalLifecycleActivity_AchievementStatus: 'kvt_achievementstatus_id',
      IX_GoalLifecycleActivity_ChangedBy: 'kvt_changedby_id',
      IX_GoalLifecycleActivity_ChangedOn: 'kvt_changedon',
      IX_GoalLifecycleActivity_GoalId: 'kvt_goal_id',
      IX_GoalLifecycleActivity_LifecycleStatus: 'kvt_lifecyclestatus',
      IX_GoalLifecycleActivity_PhaseChangeCriteriaId: 'kvt_phasechangecriteria_id',
    },
  },
  // A phase change rule of a target.
  {
    name: 'kvt_phasechangecriteria',
    columns: `kvt_target_id TEXT, kvt_phasechangecriteriadefinition_id TEXT, kvt_phase_id TEXT,
      kvt_score FLOAT, kvt_consecutivesessions INTEGER, kvt_changeto_id TEXT, kvt_author_id TEXT`,
    indexes: {
      IX_PhaseChangeCriteria_AuthorId: 'kvt_author_id',
      IX_PhaseChangeCriteria_ChangeToId: 'kvt_changeto_id',
      IX_PhaseChangeCriteria_PhaseChangeCriteriaDefinitionId: 'kvt_phasechangecriteriadefinition_id',
      IX_PhaseChangeCriteria_PhaseId: 'kvt_phase_id',
      IX_PhaseChangeCriteria_TargetId: 'kvt_target_id',
    },
  },
  // A rule of a phase change template.
  {
    name: 'kvt_phasechangecriteriadefinition',
    columns: `kvt_template_id TEXT, kvt_phase_id TEXT, kvt_score FLOAT, kvt_consecutivesessions INTEGER,
      kvt_changeto_id TEXT`,
    indexes: {
      IX_PhaseChangeCriteriaDefinition_ChangeToId: 'kvt_changeto_id',
      IX_PhaseChangeCriteriaDefinition_PhaseId: 'kvt_phase_id',
      IX_PhaseChangeCriteriaDefinition_TemplateId: 'kvt_template_id',
    },
  },
  // A phase change template for a form of measure.
  {
    name: 'kvt_phasechangetemplate',
    columns: 'kvt_name TEXT, kvt_formofmeasure_id TEXT, kvt_author_id TEXT',
    indexes: {
      IX_PhaseChangeTemplate_AuthorId: 'kvt_author_id',
      IX_PhaseChangeTemplate_FormOfMeasureId: 'kvt_formofmeasure_id',
    },
  },
  // A prompt level; a row without `kvt_target_id` is shared by all targets.
  {
    name: 'kvt_promptlevel',
    columns: `kvt_name TEXT, kvt_description TEXT, kvt_scoreascorrect BOOLEAN, kvt_sequence INTEGER,
      kvt_target_id TEXT, kvt_response_id TEXT, kvt_targetdefinition_id TEXT`,
    indexes: {
      IX_PromptLevel_ResponseId: 'kvt_response_id',
      IX_PromptLevel_TargetDefinitionId: 'kvt_targetdefinition_id',
      IX_PromptLevel_TargetId: 'kvt_target_id',
    },
  },
  // A library prompt level.
  {
    name: 'kvt_promptleveldefinition',
    columns: `kvt_author_id TEXT, kvt_derivesfrom_id TEXT, kvt_name TEXT, kvt_description TEXT,
      kvt_scoreascorrect BOOLEAN`,
    indexes: {
      IX_PromptLevelDefinition_AuthorId: 'kvt_author_id',
      IX_PromptLevelDefinition_DerivesFromId: 'kvt_derivesfrom_id',
    },
  },
  // A change of a target's prompt level.
  {
    name: 'kvt_promptlifecycleactivity',
    columns: 'kvt_target_id TEXT, kvt_promptlevel_id TEXT, kvt_changedby_id TEXT, kvt_changedon DATETIME',
    indexes: {
      IX_PromptLifecycleActivity_ChangedBy: 'kvt_changedby_id',
      IX_PromptLifecycleActivity_PromptLevelId: 'kvt_promptlevel_id',
      IX_PromptLifecycleActivity_TargetId: 'kvt_target_id',
    },
  },
  // A library goal or target definition.
  {
    name: 'msemr_plandefinitiongoal',
    columns: `msemr_name TEXT, kvt_instructions TEXT, kvt_requiredmaterial TEXT,
      kvt_minimumtrials INTEGER, kvt_expectedtrials INTEGER, kvt_discriminativestimulus TEXT,
      kvt_sequence INTEGER, kvt_author_id TEXT, kvt_derivesfrom_id TEXT,
      kvt_careplandefinitionconcept_id TEXT, kvt_promptingprocedure TEXT, statuscode TEXT`,
    indexes: {
      IX_PlanDefinitionGoal_AuthorId: 'kvt_author_id',
      IX_PlanDefinitionGoal_CarePlanDefinitionCodeableConceptId: 'kvt_careplandefinitionconcept_id',
      IX_PlanDefinitionGoal_DerivesFromId: 'kvt_derivesfrom_id',
      IX_PlanDefinitionGoal_Status: 'statuscode',
    },
  },
  // A detail row of a library definition.
  {
    name: 'msemr_plandefinitiongoaltarget',
    columns: `kvtemr_name TEXT, kvtemr_detailtype TEXT, kvtemr_detailtext TEXT,
      kvtemr_detailinteger INTEGER, kvtemr_detailboolean BOOLEAN, kvt_detailcode_id TEXT,
      kvtemr_goalid_id TEXT, msemr_goalmeasure_id TEXT, kvtemr_duetype TEXT, msemr_duration INTEGER,
      kvtemr_duedate DATETIME, kvt_sequence INTEGER`,
    indexes: {
      IX_PlanDefinitionGoalTarget_DetailCodeId: 'kvt_detailcode_id',
      IX_PlanDefinitionGoalTarget_GoalDefinitionId: 'kvtemr_goalid_id',
      IX_PlanDefinitionGoalTarget_MeasureId: 'msemr_goalmeasure_id',
    },
  },

  // --- Sessions, session data and signatures ---

  // The encounter of a session: place, period, duration, service and schedule type.
  {
    name: 'msemr_encounter',
    columns: `kvt_location_id TEXT, msemr_periodstart DATETIME, kvtemr_periodend DATETIME,
      kvtemr_duration INTEGER, kvt_form_service_id TEXT, kvt_scheduletype TEXT, kvt_utcoffset INTEGER`,
    indexes: {
      IX_Encounter_LocationId: 'kvt_location_id',
    },
  },
  // A session (an encounter assignment): schedule, actual times, coordinates, validation and status labels,
  // provider, authorization service, cancellation.
  {
    name: 'kvt_encounterassignment',
    columns: `kvt_encounter_id TEXT, kvt_servicetype TEXT, kvt_periodstart DATETIME,
      kvt_periodend DATETIME, kvt_scheduledperiodstart DATETIME, kvt_scheduledperiodend DATETIME,
      kvt_actualperiodstart DATETIME, kvt_actualperiodend DATETIME, kvt_duration INTEGER,
      kvt_startlatitude FLOAT, kvt_startlongitude FLOAT, kvt_endlatitude FLOAT, kvt_endlongitude FLOAT,
      kvt_validationstatus TEXT, kvt_encounterpractitioner_id TEXT, kvt_careplanactivity_id TEXT,
      kvt_authorizationservice_id TEXT, kvt_cancellationreason TEXT, kvt_form_reasondenied TEXT,
      kvt_submittedon DATETIME, kvt_bcbasupervisionviatelehealth BOOLEAN, statuscode TEXT`,
    lastColumns: `kvt_location_id TEXT, kvt_endlocation_id TEXT, kvt_mileage REAL,
      kvt_mileagesource INTEGER`,
    indexes: {
      IX_EncounterService_AuthorizationServiceId: 'kvt_authorizationservice_id',
      IX_EncounterService_CarePlanActivityId: 'kvt_careplanactivity_id',
      IX_EncounterService_EncounterId: 'kvt_encounter_id',
      IX_EncounterService_PeriodEnd: 'kvt_periodend',
      IX_EncounterService_PeriodStart: 'kvt_periodstart',
      IX_EncounterService_PractitionerId: 'kvt_encounterpractitioner_id',
      IX_EncounterService_Status: 'statuscode',
    },
  },
  // A target's data in one session (`kvt_encounterservice_id`) or a manual entry (that column empty);
  // `kvtemr_valuetext` holds the note text with its annotation lines.
  {
    name: 'msemr_observation',
    columns: `msemr_code_id TEXT, kvt_performer_id TEXT, kvt_target_id TEXT, kvt_category_id TEXT,
      msemr_subjecttypepatient_id TEXT, msemr_valueboolean BOOLEAN, msemr_valuecodeableconcept_id TEXT,
      msemr_valuedatetype DATETIME, msemr_valueperiodenddate DATETIME,
      msemr_valueperiodstartdate DATETIME, msemr_valuequantitycode_id TEXT,
      msemr_valuequantitysystem TEXT, msemr_valuequantityunit TEXT, msemr_valuerationumeratorvalue FLOAT,
      msemr_valueratiodenominatorvalue FLOAT, msemr_effectivetype TEXT,
      msemr_effectivetypedatetime DATETIME, msemr_valuerangehighlimit INTEGER,
      msemr_valuerangelowlimit INTEGER, msemr_valuestring TEXT, kvtemr_valuetext TEXT, kvt_valuejson TEXT,
      kvtemr_valueinteger INTEGER, msemr_valuetype TEXT, msemr_valuetypequantityvalue FLOAT,
      kvt_encounterservice_id TEXT, msemr_status TEXT, msemr_comment TEXT`,
    indexes: {
      IX_Observation_CategoryId: 'kvt_category_id',
      IX_Observation_CodeId: 'msemr_code_id',
      IX_Observation_EffectiveTypeDate: 'msemr_effectivetypedatetime',
      IX_Observation_EncounterServiceId: 'kvt_encounterservice_id',
      IX_Observation_ObservationStatus: 'msemr_status',
      IX_Observation_PerformerId: 'kvt_performer_id',
      IX_Observation_TargetId: 'kvt_target_id',
    },
  },
  // One trial or entry of an observation.
  {
    name: 'msemr_observationcomponent',
    columns: `msemr_observation_id TEXT, msemr_obscomponentcode_id TEXT, kvt_componentresponse_id TEXT,
      msemr_valuerationumerator INTEGER, msemr_valueratiodenominator INTEGER,
      msemr_valuequantityvalue FLOAT, msemr_valuedatetime DATETIME, statuscode TEXT,
      kvt_addedaftersession BOOLEAN, kvt_sequence INTEGER, msemr_valuestring TEXT`,
    indexes: {
      IX_ObservationComponent_AddedAfterSession: 'kvt_addedaftersession',
      IX_ObservationComponent_ComponentCode: 'msemr_obscomponentcode_id',
      IX_ObservationComponent_ObservationId: 'msemr_observation_id',
      IX_ObservationComponent_ResponseId: 'kvt_componentresponse_id',
      IX_ObservationComponent_StatusCode: 'statuscode',
    },
  },
  // A response that a component or a prompt level names.
  {
    name: 'kvt_observationresponse',
    columns: 'kvt_name TEXT, kvt_responsetype_id TEXT',
    indexes: {
      IX_ObservationResponse_ResponseTypeId: 'kvt_responsetype_id',
    },
  },
  // The answer to one task-analysis step.
  {
    name: 'kvt_goaltargetobservation',
    columns: `kvt_observationcomponent_id TEXT, kvt_goaltarget_id TEXT, kvt_valuecodeableconcept_id TEXT,
      kvt_datetime DATETIME`,
    lastColumns: 'kvt_promptlevel_id TEXT',
    indexes: {
      IX_GoalTargetObservation_GoalTargetId: 'kvt_goaltarget_id',
      IX_GoalTargetObservation_ObservationComponentId: 'kvt_observationcomponent_id',
      IX_GoalTargetObservation_ValueCodeableConcept: 'kvt_valuecodeableconcept_id',
    },
  },
  // An attestation or signature regarding a session (`kvt_regardingobjectid`); created here and pushed,
  // never pulled.
  {
    name: 'kvt_attestation',
    columns: `kvt_name TEXT, kvt_regardingobjectid TEXT, kvt_actorid TEXT, kvt_actiontype_id TEXT,
      kvt_method_id TEXT, kvt_occurredon DATETIME, kvt_recordversion TEXT, kvt_payload TEXT,
      kvt_status TEXT, kvt_revokedon DATETIME, kvt_revokedby TEXT`,
    lastColumns: 'captureContext TEXT',
    indexes: {
      IX_Attestation_ActionTypeId: 'kvt_actiontype_id',
      IX_Attestation_ActorId: 'kvt_actorid',
      IX_Attestation_MethodId: 'kvt_method_id',
      IX_Attestation_RegardingObjectId: 'kvt_regardingobjectid',
      IX_Attestation_Status: 'kvt_status',
    },
  },

  // --- Code systems ---

  // A code system.
  {
    name: 'kvtemr_codesystem',
    columns: `kvtemr_name TEXT, kvtemr_version TEXT, kvtemr_versionneeded BOOLEAN, kvtemr_publisher TEXT,
      kvtemr_experimental BOOLEAN, kvtemr_url TEXT, kvtemr_title TEXT, kvtemr_status TEXT,
      kvtemr_date DATETIME`,
    indexes: {
      IX_CodeSystem_Url: 'kvtemr_url',
    },
  },
  // A concept of a code system, with its parent concept.
  {
    name: 'kvtemr_codesystemconcept',
    columns: `kvtemr_display TEXT, kvtemr_name TEXT, kvtemr_code TEXT, kvtemr_codesystem_id TEXT,
      kvtemr_parentcodesystemconcept_id TEXT, kvtemr_parentcodesystemconcept_name TEXT,
      kvt_codeableconcept_id TEXT`,
    indexes: {
      IX_CodeSystemConcept_CodeSystemId: 'kvtemr_codesystem_id',
      IX_CodeSystemConcept_CodeableConceptId: 'kvt_codeableconcept_id',
      IX_CodeSystemConcept_ParentId: 'kvtemr_parentcodesystemconcept_id',
    },
  },
  // A codeable concept: text, code and system URL.
  {
    name: 'msemr_codeableconcept',
    columns: `msemr_text TEXT, msemr_name TEXT, msemr_code TEXT, kvtemr_system TEXT, msemr_type TEXT,
      kvtemr_userselected BOOLEAN, kvt_sequence INTEGER`,
    indexes: {
      IX_CodeableConcept_Code: 'msemr_code',
      IX_CodeableConcept_SystemUrl: 'kvtemr_system',
    },
  },

  // --- Client profile fields ---

  // A section of client profile fields.
  {
    name: 'kvt_clientfieldsection',
    columns: 'kvt_name TEXT, kvt_systemkey TEXT, kvt_sortorder INTEGER',
  },
  // A client profile field.
  {
    name: 'kvt_clientfielddefinition',
    columns: `kvt_section_id TEXT, kvt_name TEXT, kvt_systemkey TEXT, kvt_description TEXT,
      kvt_fieldtype TEXT, kvt_notevisibility TEXT, kvt_sortorder INTEGER`,
  },
  // A learner's value of a client profile field.
  {
    name: 'kvt_clientfieldvalue',
    columns: `kvt_patient_id TEXT, kvt_definition_id TEXT, kvt_systemkey TEXT, kvt_option_id TEXT,
      kvt_valuetext TEXT, kvt_valuenumber FLOAT, kvt_valuedate DATETIME, kvt_valuebool BOOLEAN,
      kvt_displaytext TEXT, kvt_items TEXT`,
    indexes: {
      IX_ClientFieldValue_PatientId: 'kvt_patient_id',
    },
  },

  // --- Environment variables ---

  // An environment variable of the server environment.
  {
    name: 'environmentvariabledefinition',
    columns: 'schemaname TEXT, defaultvalue TEXT, description TEXT, displayname TEXT, type TEXT',
  },
  // The value of an environment variable.
  {
    name: 'environmentvariablevalue',
    columns: 'environmentvariabledefinitionid_id TEXT, value TEXT',
    indexes: {
      IX_EnvironmentVariableValue_EnvironmentVariableDefinitionId: 'environmentvariabledefinitionid_id',
    },
  },
];
