// What is authorized for a learner, and what is planned of it.

import { SERVICE_TYPE_CODES } from '../../../config/optionSets';
import { boolean, dateTime, float, id, integer, option, table, text } from './table';

export const AUTHORIZATION_TABLES = [
  // An authorization of an episode of care for a period, under a coverage.
  table('kvtemr_authorization', {
    pull: { place: 4 },
    columns: {
      kvtemr_episodeofcare_id: id({ index: 'IX_Authorization_EpisodeOfCareId' }),
      kvt_coverage_id: id({ index: 'IX_Authorization_Coverage' }),
      createdon: dateTime(),
      kvtemr_periodstartdate: dateTime({ index: 'IX_Authorization_StartDate' }),
      kvtemr_periodenddate: dateTime({ index: 'IX_Authorization_EndDate' }),
      owningbusinessunit_id: id({ index: 'IX_Authorization_OwningBU' }),
    },
  }),
  // One authorized service of an authorization, with its period.
  table('kvtemr_authorizationservice', {
    pull: { place: 3 },
    columns: {
      kvt_servicecode_id: id({ index: 'IX_AuthorizationService_ServiceCodeId' }),
      kvtemr_authorization_id: id({ index: 'IX_AuthorizationService_AuthorizationId' }),
      kvtemr_activitystartdate: dateTime({ index: 'IX_AuthorizationService_StartDate' }),
      kvtemr_activityenddate: dateTime({ index: 'IX_AuthorizationService_EndDate' }),
      kvt_telehealthallowed: boolean({ index: 'IX_AuthorizationService_IsTelecareAllowed' }),
    },
  }),
  // A service that can be authorized and billed.
  table('msemr_healthcareservice', {
    pull: { place: 11 },
    columns: {
      msemr_name: text(),
      msemr_notavailabledescription: text(),
      kvt_servicetype: option(SERVICE_TYPE_CODES, { index: 'IX_HealthCareService_ServiceType' }),
    },
  }),
  // A planned activity (hours and frequency) under an authorization service.
  table('msemr_careplanactivity', {
    pull: { place: 7 },
    columns: {
      msemr_careplan_id: id({ index: 'IX_CarePlanActivity_CarePlanId' }),
      kvtemr_scheduledtiming_id: id({ index: 'IX_CarePlanActivity_TimingId' }),
      kvt_authorizationservice_id: id({ index: 'IX_CarePlanActivity_AuthorizationServiceId' }),
      msemr_activitystartdate: dateTime({ index: 'IX_CarePlanActivity_StartDate' }),
      msemr_activityenddate: dateTime({ index: 'IX_CarePlanActivity_EndDate' }),
      kvt_amountofhours: float(),
      kvt_frequency: text(),
      kvtemr_practitioner_id: id({ since: 43, awaited: true }),
    },
  }),
  // Who performs a planned activity.
  table('msemr_careplanactivityperformer', {
    pull: { place: 27 },
    columns: {
      msemr_activity_id: id({ index: 'IX_CarePlanActivityPerformer_ActivityId' }),
      msemr_performertypepractitioner_id: id({ index: 'IX_CarePlanActivityPerformer_PractitionerId' }),
      kvtemr_ActivityPerformerPractitionerRole_id: id({
        index: 'IX_CarePlanActivityPerformer_PractitionerRoleId',
      }),
    },
  }),
  // How a planned activity is repeated. A retired table, created and indexed but neither pulled nor pushed.
  table('msemr_timing', {
    columns: {
      msemr_repeatboundstypeperiodenddate: dateTime({ index: 'IX_Timing_BoundsTypePeriodEndDate' }),
      msemr_repeatboundstypeperiodstartdate: dateTime({ index: 'IX_Timing_BoundsTypePeriodStartDate' }),
      msemr_repeatboundstyperangehigh: integer(),
      msemr_repeatboundstyperangelow: integer(),
      msemr_code: text(),
      msemr_repeatduration: float(),
      msemr_repeatdurationmax: float(),
      msemr_repeatdurationunit: text(),
      msemr_repeatfrequency: integer(),
      msemr_repeatfrequencymax: integer(),
      msemr_repeatboundduration: float(),
      msemr_repeatboundstype: text(),
      msemr_repeatcount: integer(),
      msemr_repeatcountmax: integer(),
      msemr_repeatoffset: integer(),
      msemr_repeatperiod: float(),
      msemr_repeatperiodmax: float(),
      msemr_repeatperiodunit: text(),
    },
  }),
] as const;
