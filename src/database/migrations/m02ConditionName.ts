import { ensureConditionName } from '../tables/appLocalSchema';
import type { Migration } from './Migration';

/** Phase change rules gain the name of their condition. */
export const m02ConditionName: Migration = {
  version: 2,
  run: ensureConditionName,
};
