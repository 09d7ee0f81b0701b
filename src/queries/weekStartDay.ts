// The day on which the organisation's week begins.
import type { Day } from 'date-fns';
import { databaseService } from '../database/databaseService';
import { logger } from '../ground/logger/logger';

const MONDAY: Day = 1;

/** From 0, Sunday, to 6; Monday unless the organisation says otherwise. */
export async function getWeekStartDay(): Promise<Day> {
  try {
    const [organization] = await databaseService.executeSql<{ code: string | number | null }>(
      'SELECT weekstartdaycode AS code FROM organization LIMIT 1',
    );
    const code = String(organization?.code ?? '').trim();
    // A code stored as a real number reads back with ".0".
    return /^[0-6](\.0)?$/.test(code) ? (Number(code) as Day) : MONDAY;
  } catch (error) {
    logger.child('weekStartDay').warn('getWeekStartDay failed', error);
    return MONDAY;
  }
}
