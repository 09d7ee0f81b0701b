// What is recorded of a learner, in a session or outside of one.

import { OBSERVATION_COMPONENT_STATUS_CODES, OBSERVATION_STATUS_CODES } from '../../../config/optionSets';
import { boolean, dateTime, float, id, integer, option, reference, table, text } from './table';

/**
 * Describes recorded data as a chain of ownership: a step answer belongs to a trial, a trial to a
 * data point, a data point to a target in `msemr_goal`. `partsOf('msemr_goal')` follows these
 * `partOf` links, so it lists `msemr_observation` before `msemr_observationcomponent`, and that
 * before `kvt_goaltargetobservation`. The push tiers rise along the same chain, 7, 8 and 13, and
 * each `after` names the owner within it. `kvt_observationresponse` has no `partOf`, so `partsOf`
 * never reaches it from a target. A column under `formerColumns` still appears in `columnsOf`, but
 * `ColumnName` leaves it out, so typed writes can't name it.
 */
export const OBSERVATION_TABLES = [
  // A data point: what was recorded on a target in one session, or by hand where `kvt_encounterservice_id` is empty.
  table('msemr_observation', {
    pull: { place: 20 },
    push: {
      label: 'Data point',
      tier: 7,
      after: ['kvt_encounterassignment', 'msemr_codeableconcept'],
      sessionPart: 'dataPoint',
      givesUpUpdates: true,
      keepsState: true,
    },
    partOf: { table: 'msemr_goal', column: 'kvt_target_id' },
    columns: {
      msemr_code_id: reference('msemr_codeableconcept', 'msemr_Code', { index: 'IX_Observation_CodeId' }),
      kvt_performer_id: reference('contact', 'kvt_Performer', { index: 'IX_Observation_PerformerId' }),
      kvt_target_id: reference('msemr_goal', 'kvt_Target', { index: 'IX_Observation_TargetId' }),
      kvt_category_id: reference('msemr_codeableconcept', 'kvt_Category', {
        index: 'IX_Observation_CategoryId',
      }),
      msemr_subjecttypepatient_id: reference('contact', 'msemr_SubjectTypePatient'),
      msemr_valueboolean: boolean({ holds: 'trialValue' }),
      msemr_valuecodeableconcept_id: id({ sentEmpty: 'singly', holds: 'trialValue' }),
      msemr_valuedatetype: dateTime({ holds: 'clinical' }),
      msemr_valueperiodenddate: dateTime({ holds: 'clinical' }),
      msemr_valueperiodstartdate: dateTime({ holds: 'clinical' }),
      msemr_valuequantitycode_id: id(),
      msemr_valuequantitysystem: text(),
      msemr_valuequantityunit: text(),
      msemr_valuerationumeratorvalue: float({ sentEmpty: 'singly', holds: 'trialValue' }),
      msemr_valueratiodenominatorvalue: float({ sentEmpty: 'singly', holds: 'trialValue' }),
      msemr_effectivetype: text(),
      msemr_effectivetypedatetime: dateTime({ index: 'IX_Observation_EffectiveTypeDate', holds: 'clinical' }),
      msemr_valuerangehighlimit: integer({ holds: 'trialValue' }),
      msemr_valuerangelowlimit: integer({ holds: 'trialValue' }),
      msemr_valuestring: text({ sentEmpty: 'singly', holds: 'clinical' }),
      // The note with its annotation lines
      kvtemr_valuetext: text({ holds: 'clinical' }),
      kvt_valuejson: text({ sentEmpty: 'always', holds: 'clinical' }),
      kvtemr_valueinteger: integer({ sentEmpty: 'singly', holds: 'trialValue' }),
      msemr_valuetype: text(),
      msemr_valuetypequantityvalue: float({ sentEmpty: 'singly', holds: 'trialValue' }),
      kvt_encounterservice_id: reference('kvt_encounterassignment', 'kvt_EncounterService', {
        index: 'IX_Observation_EncounterServiceId',
      }),
      msemr_status: option(OBSERVATION_STATUS_CODES, {
        index: 'IX_Observation_ObservationStatus',
        sentAsCode: true,
        holds: 'clinical',
      }),
      msemr_comment: text({ since: 29, holds: 'clinical' }),
    },
    formerColumns: {
      kvt_observationresponse_id: reference('kvt_observationresponse', 'kvt_ObservationResponse'),
    },
  }),
  // One trial or entry of a data point.
  table('msemr_observationcomponent', {
    pull: { place: 21 },
    push: {
      label: 'Data point',
      tier: 8,
      after: ['msemr_observation', 'msemr_codeableconcept'],
      sessionPart: 'trial',
      givesUpUpdates: true,
    },
    partOf: { table: 'msemr_observation', column: 'msemr_observation_id' },
    columns: {
      msemr_observation_id: reference('msemr_observation', 'msemr_Observation', {
        index: 'IX_ObservationComponent_ObservationId',
      }),
      msemr_obscomponentcode_id: reference('msemr_codeableconcept', 'msemr_ObsComponentCode', {
        index: 'IX_ObservationComponent_ComponentCode',
      }),
      kvt_componentresponse_id: reference('kvt_observationresponse', 'kvt_ComponentResponse', {
        index: 'IX_ObservationComponent_ResponseId',
        holds: 'trialValue',
      }),
      msemr_valuerationumerator: integer({ holds: 'trialValue' }),
      msemr_valueratiodenominator: integer({ holds: 'trialValue' }),
      msemr_valuequantityvalue: float({ holds: 'trialValue' }),
      msemr_valuedatetime: dateTime({ holds: 'clinical' }),
      statuscode: option(OBSERVATION_COMPONENT_STATUS_CODES, {
        index: 'IX_ObservationComponent_StatusCode',
        sentAsCode: true,
        holds: 'clinical',
      }),
      kvt_addedaftersession: boolean({ index: 'IX_ObservationComponent_AddedAfterSession' }),
      kvt_sequence: integer(),
      msemr_valuestring: text({ since: 29, holds: 'clinical' }),
    },
  }),
  // A response that a trial or a prompt level names.
  table('kvt_observationresponse', {
    pull: { place: 24 },
    push: { label: 'Data point', tier: 10, after: ['msemr_codeableconcept'], sessionPart: 'response' },
    columns: {
      kvt_name: text(),
      kvt_responsetype_id: reference('msemr_codeableconcept', 'kvt_ResponseType', {
        index: 'IX_ObservationResponse_ResponseTypeId',
      }),
    },
  }),
  // The answer to one task-analysis step.
  table('kvt_goaltargetobservation', {
    pull: { place: 19 },
    push: { label: 'Data point', tier: 13, after: ['msemr_observationcomponent'], sessionPart: 'trial' },
    partOf: { table: 'msemr_observationcomponent', column: 'kvt_observationcomponent_id' },
    columns: {
      kvt_observationcomponent_id: id({ index: 'IX_GoalTargetObservation_ObservationComponentId' }),
      kvt_goaltarget_id: id({ index: 'IX_GoalTargetObservation_GoalTargetId' }),
      kvt_valuecodeableconcept_id: id({
        index: 'IX_GoalTargetObservation_ValueCodeableConcept',
        holds: 'trialValue',
      }),
      kvt_datetime: dateTime({ holds: 'clinical' }),
    },
    lastColumns: {
      kvt_promptlevel_id: id({ since: 60, sent: 'toPlatform', holds: 'trialValue' }),
    },
  }),
] as const;
