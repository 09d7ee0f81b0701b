import { repairPreliminaryObservations } from '../repairs/repairPreliminaryObservations';
import type { Migration } from './Migration';

/** The same repair over whatever was left preliminary since. */
export const m20PreliminaryObservationsAgain: Migration = { version: 20, run: repairPreliminaryObservations };
