// Makes the queries of records, settings, learners and care teams operations of `databaseService`. Those of
// observations, sessions and services come with `clinicalQueryMixin`; start-up loads both before the first open.
import { DatabaseService } from '../database/databaseService';
import { getRecordById, updateRecordVersion } from './records';

export const queryMixin = {
  getRecordById,
  updateRecordVersion,
};

type QueryMixin = typeof queryMixin;

declare module '../database/databaseService' {
  interface DatabaseService extends QueryMixin {}
}

Object.assign(DatabaseService.prototype, queryMixin);
