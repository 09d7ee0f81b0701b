// Who pays for a learner's therapy, and under which rules.

import { OBSERVATION_STATUS_CODES } from '../../../config/optionSets';
import { boolean, id, option, table, text } from './table';

export const COVERAGE_TABLES = [
  // A learner's episode of care.
  table('msemr_episodeofcare', {
    pull: { place: 5 },
    columns: {
      // Read like the status of an observation, whose column has the same name
      msemr_status: option(OBSERVATION_STATUS_CODES),
      msemr_patient_id: id({ index: 'IX_EpisodeOfCare_PatientId' }),
      msemr_patient_name: text(),
    },
  }),
  // A learner's insurance coverage under an insurance plan.
  table('msemr_coverage', {
    pull: { place: 41, scopeRevision: 1 },
    columns: {
      kvt_insuranceplan_id: id({ index: 'IX_Coverage_InsurancePlanId' }),
      msemr_subscriberid: text({ since: 33, awaited: true }),
    },
  }),
  // An insurance plan, with the account that pays.
  table('kvtemr_insuranceplan', {
    pull: { place: 42, scopeRevision: 1 },
    columns: {
      kvtemr_ownedby_id: id({ index: 'IX_InsurancePlan_PayerId' }),
    },
  }),
  // A benefit for a service: whether the learner must be present and whether an assignment is required.
  table('kvt_insuranceplanbenefit', {
    pull: { place: 10 },
    columns: {
      kvt_service_id: id({ index: 'IX_InsurancePlanBenefit_ServiceId' }),
      kvt_requirespatientpresent: boolean({ index: 'IX_InsurancePlanBenefit_RequiresPatientPresent' }),
      kvt_requiresassignment: boolean({ since: 24 }),
    },
    lastColumns: {
      kvt_procedurecode_id: id({ since: 31, awaited: true }),
    },
  }),
  // A billing rule of an insurance plan.
  table('kvt_insuranceplanbillingrequirement', {
    pull: { place: 43, scopeRevision: 1 },
    columns: {
      kvt_insuranceplan_id: id({ index: 'IX_InsurancePlanBillingRequirement_InsurancePlan' }),
      kvt_rule_id: id({ index: 'IX_InsurancePlanBillingRequirement_Rule' }),
    },
  }),
] as const;
