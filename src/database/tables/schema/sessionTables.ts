// A session: a row of each of two tables.

import {
  CANCELLATION_REASON_CODES,
  SCHEDULE_TYPE_CODES,
  SESSION_SERVICE_TYPE_CODES,
  SESSION_STATUS_CODES,
  VALIDATION_STATUS_CODES,
} from '../../../config/optionSets';
import { boolean, dateTime, float, id, integer, option, real, reference, table, text } from './table';

/**
 * Describes the two rows of a session and what a push and a conflict do with their columns. The
 * encounter goes out first (tier 5), then the assignment that refers to it (tier 6). The
 * encounter's times are sent only when it is created, so later changes of time go out with the
 * assignment alone. Conflict groups keep dependent values from one side: a conflict over
 * `kvt_periodend` also decides the start and `kvt_duration`, which otherwise might not add up. A
 * new column that depends on others belongs in their group. The columns of a drive wait until the
 * platform takes the whole row.
 */
export const SESSION_TABLES = [
  // Where and when a session takes place, with which service, and whether it belongs to a series.
  table('msemr_encounter', {
    pull: { place: 1 },
    push: { label: 'Session', tier: 5, after: [], sessionPart: 'frame', givesUpUpdates: true },
    columns: {
      kvt_location_id: reference('msemr_location', 'kvt_Location', {
        index: 'IX_Encounter_LocationId',
        judged: true,
      }),
      msemr_periodstart: dateTime({ sent: 'onCreate', holds: 'clinical' }),
      kvtemr_periodend: dateTime({ sent: 'onCreate', holds: 'clinical' }),
      kvtemr_duration: integer({ sent: 'onCreate', holds: 'clinical' }),
      kvt_form_service_id: reference('msemr_healthcareservice', 'kvt_form_Service', { judged: true }),
      kvt_scheduletype: option(SCHEDULE_TYPE_CODES, { sentAsCode: true, judged: true }),
      // The server's code for the time zone of the place
      kvt_utcoffset: integer({ since: 57, awaited: true, sent: 'never' }),
    },
    lastColumns: {
      msemr_encounterparentencounter_id: id({ since: 17 }),
    },
    conflictGroups: {
      Time: ['msemr_periodstart', 'kvtemr_periodend', 'kvtemr_duration'],
      Service: ['kvt_form_service_id'],
      Location: ['kvt_location_id'],
    },
  }),
  // Who holds the session, when it was planned and when it was held, its status and the verdict on it.
  table('kvt_encounterassignment', {
    pull: { place: 2 },
    push: { label: 'Session', tier: 6, after: ['msemr_encounter'], sessionPart: 'frame' },
    columns: {
      kvt_encounter_id: reference('msemr_encounter', 'kvt_Encounter', {
        index: 'IX_EncounterService_EncounterId',
      }),
      kvt_servicetype: option(SESSION_SERVICE_TYPE_CODES, { sentAsCode: true, judged: true }),
      kvt_periodstart: dateTime({
        index: 'IX_EncounterService_PeriodStart',
        holds: 'clinical',
        judged: true,
      }),
      kvt_periodend: dateTime({ index: 'IX_EncounterService_PeriodEnd', holds: 'clinical', judged: true }),
      kvt_scheduledperiodstart: dateTime({ holds: 'clinical', judged: true }),
      kvt_scheduledperiodend: dateTime({ holds: 'clinical', judged: true }),
      kvt_actualperiodstart: dateTime({ holds: 'clinical' }),
      kvt_actualperiodend: dateTime({ holds: 'clinical' }),
      kvt_duration: integer({ holds: 'clinical', judged: true }),
      kvt_startlatitude: float(),
      kvt_startlongitude: float(),
      kvt_endlatitude: float(),
      kvt_endlongitude: float(),
      kvt_validationstatus: option(VALIDATION_STATUS_CODES, { sentAsCode: true, holds: 'clinical' }),
      kvt_encounterpractitioner_id: reference('contact', 'kvt_EncounterPractitioner', {
        index: 'IX_EncounterService_PractitionerId',
        judged: true,
      }),
      kvt_careplanactivity_id: reference('msemr_careplanactivity', 'kvt_CarePlanActivity', {
        index: 'IX_EncounterService_CarePlanActivityId',
        judged: true,
      }),
      kvt_authorizationservice_id: reference('kvtemr_authorizationservice', 'kvt_AuthorizationService', {
        index: 'IX_EncounterService_AuthorizationServiceId',
        judged: true,
      }),
      kvt_cancellationreason: option(CANCELLATION_REASON_CODES, {
        sentAsCode: true,
        holds: 'clinical',
        judged: true,
      }),
      kvt_form_reasondenied: text({ holds: 'clinical' }),
      kvt_submittedon: dateTime({ holds: 'clinical' }),
      kvt_bcbasupervisionviatelehealth: boolean({ judged: true }),
      statuscode: option(SESSION_STATUS_CODES, {
        index: 'IX_EncounterService_Status',
        sentAsCode: true,
        holds: 'clinical',
      }),
    },
    // The way of a drive.
    lastColumns: {
      kvt_location_id: id({ since: 59, awaited: true, sent: 'heldForPlatform' }),
      kvt_endlocation_id: id({ since: 59, sent: 'heldForPlatform' }),
      kvt_mileage: real({ since: 59, sent: 'heldForPlatform' }),
      kvt_mileagesource: integer({ since: 59, sent: 'heldForPlatform' }),
    },
    conflictGroups: {
      Time: [
        'kvt_periodstart',
        'kvt_periodend',
        'kvt_scheduledperiodstart',
        'kvt_scheduledperiodend',
        'kvt_actualperiodstart',
        'kvt_actualperiodend',
        'kvt_duration',
      ],
      StartGeoLocation: ['kvt_startlatitude', 'kvt_startlongitude'],
      EndGeoLocation: ['kvt_endlatitude', 'kvt_endlongitude'],
      Validation: ['kvt_validationstatus'],
      Status: ['kvt_cancellationreason', 'kvt_submittedon', 'statuscode'],
      ServiceLinks: ['kvt_careplanactivity_id', 'kvt_authorizationservice_id'],
      Telecare: ['kvt_bcbasupervisionviatelehealth'],
    },
  }),
] as const;
