import {
  ACCOUNT_REMOVED_MESSAGE,
  REMOVED_ACCESS_MESSAGE,
} from '../../services/accounts/records/removedAccess';

/** The store's error without the texts that the banner about removed access shows. */
export function shownAccountError(error: string | null): string | null {
  return error === REMOVED_ACCESS_MESSAGE || error === ACCOUNT_REMOVED_MESSAGE ? null : error;
}
