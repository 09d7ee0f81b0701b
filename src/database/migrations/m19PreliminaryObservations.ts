import { repairPreliminaryObservations } from '../repairs/repairPreliminaryObservations';
import type { Migration } from './Migration';

/** Observations with enough trials that were left preliminary become final. */
export const m19PreliminaryObservations: Migration = { version: 19, run: repairPreliminaryObservations };
