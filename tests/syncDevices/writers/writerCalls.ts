// Every function that writes a synced table, with a call for each. A new writer gets its call here.
import { CARE_PLAN_CALLS } from './carePlanCalls';
import { DATA_CALLS } from './dataCalls';
import type { WriterCalls } from './Scene';
import { SESSION_CALLS } from './sessionCalls';
import { TARGET_CALLS } from './targetCalls';

export const WRITER_CALLS: WriterCalls = {
  ...TARGET_CALLS,
  ...CARE_PLAN_CALLS,
  ...DATA_CALLS,
  ...SESSION_CALLS,
};
