// What the open database says about the person signed in and their organisation.
import type { Day } from 'date-fns';
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { logger } from '../../../ground/logger/logger';
import { getAgencyName } from '../../../queries/environmentVariables';
import { findContactByIdOrEmail } from '../../../queries/learners/findContactByIdOrEmail';
import { getWeekStartDay } from '../../../queries/weekStartDay';

export interface DbBackedProfile {
  /**
   * Null when there is no contact row, when the row lacks the name, or when the query failed;
   * callers can't tell these apart.
   */
  userFirstName: string | null;
  userLastName: string | null;
  /** 0 is Sunday. */
  weekStartsOn: Day;
  /** Id of the person's contact row. */
  resolvedUserId: string | null;
}

const log = logger.child('AuthStore');

/** Never rejects. */
export async function loadDbBackedProfile(
  email: string | null | undefined,
  userId: string | null | undefined,
): Promise<DbBackedProfile> {
  // Each reading is wrapped on its own, so a failed one costs only its own fields.
  const contact = await orNull(findContactByIdOrEmail(email, userId));
  // Falls back to Monday. The ?? matters: a stored 0, Sunday, would be lost with ||.
  const weekStartsOn = (await orNull(getWeekStartDay())) ?? 1;
  const agencyName = await orNull(getAgencyName());
  // The name goes to analytics only and is not part of the profile.
  if (agencyName) analyticsService.setOrganization(agencyName);
  return {
    userFirstName: contact?.firstName ?? null,
    userLastName: contact?.lastName ?? null,
    weekStartsOn,
    resolvedUserId: contact?.id ?? null,
  };
}

/**
 * Turns a rejected reading into null, which is what keeps loadDbBackedProfile from rejecting.
 */
async function orNull<T>(reading: Promise<T>): Promise<T | null> {
  try {
    return await reading;
  } catch (error) {
    log.debug('loadDbBackedProfile', error);
    return null;
  }
}
