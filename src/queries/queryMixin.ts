// Makes the queries of records, settings, learners and care teams operations of `databaseService`. Those of
// observations, sessions and services come with `clinicalQueryMixin`; start-up loads both before the first open.
import { DatabaseService } from '../database/databaseService';
import {
  getEnvironmentVariableBool,
  getEnvironmentVariableInt,
  getEnvironmentVariableString,
  getSessionActivityThresholdSettings,
  getSessionTimingFeatureFlag,
} from './environmentVariables';
import { isPractitionerBCBA, practitionerBCBAEpisodesOrThrow } from './learners/careTeams';
import {
  countPractitionerLearnerChain,
  getLearnersByDate,
  getStudentById,
  getStudentsForList,
  searchStudentsByName,
} from './learners/learners';
import { getRecordById, updateRecordVersion } from './records';

export const queryMixin = {
  getRecordById,
  updateRecordVersion,
  getEnvironmentVariableString,
  getEnvironmentVariableBool,
  getEnvironmentVariableInt,
  getSessionTimingFeatureFlag,
  getSessionActivityThresholdSettings,
  getStudentsForList,
  searchStudentsByName,
  getStudentById,
  getLearnersByDate,
  countPractitionerLearnerChain,
  isPractitionerBCBA,
  practitionerBCBAEpisodesOrThrow,
};

type QueryMixin = typeof queryMixin;

declare module '../database/databaseService' {
  interface DatabaseService extends QueryMixin {}
}

Object.assign(DatabaseService.prototype, queryMixin);
