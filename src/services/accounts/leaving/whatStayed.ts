// The last step of leaving: what the person reads when data stayed on the device, whichever way they left.
import {
  ACCOUNT_DELETED_COPY_UNCONFIRMED_MESSAGE,
  ACCOUNT_DELETED_LIST_UNREADABLE_MESSAGE,
  ACCOUNT_DELETED_REMOVAL_INCOMPLETE_MESSAGE,
  ACCOUNT_LIST_UNREADABLE_MESSAGE,
  REMOVAL_INCOMPLETE_MESSAGE,
  REMOVAL_INCOMPLETE_RETRY_MESSAGE,
  SIGNED_OUT_ACCOUNT_LIST_UNREADABLE_MESSAGE,
  SIGNED_OUT_COPY_NOT_SENT_MESSAGE,
  SIGNED_OUT_OLD_COPY_SENT_MESSAGE,
  SIGNED_OUT_OLD_COPY_UNCONFIRMED_MESSAGE,
  SIGNED_OUT_REMOVAL_INCOMPLETE_MESSAGE,
  SIGNED_OUT_UNSYNCED_KEPT_MESSAGE,
  UNSYNCED_DATA_KEPT_MESSAGE,
} from '../../../database/custody/custodyMessages';
import { logger } from '../../../ground/logger/logger';
import type { Deletion } from './deleteDatabases';

/** Who left: whoever was at work, somebody else, somebody whose account was deleted; or only the data went. */
export type Leaver = 'signedOut' | 'otherSignedOut' | 'deleted' | 'disconnected';

interface Stay extends Pick<Deletion, 'kept' | 'stoppedPartWay'> {
  /** Accounts may be missing from what was deleted. */
  listsCorrupt?: boolean;
  /** The open account stays because support has no copy of it. */
  isCopyMissing?: boolean;
  /** The database from before there were several accounts. */
  oldCopy?: 'none' | 'owed' | 'kept-after-copy';
}

interface StayMessages {
  listsCorrupt: string;
  /** Only of an account that was open. */
  copyMissing?: string;
  unsynced: string;
  incomplete: string;
}

const OTHER_SIGNED_OUT: StayMessages = {
  listsCorrupt: ACCOUNT_LIST_UNREADABLE_MESSAGE,
  unsynced: UNSYNCED_DATA_KEPT_MESSAGE,
  incomplete: REMOVAL_INCOMPLETE_MESSAGE,
};

const MESSAGES: Record<Leaver, StayMessages> = {
  signedOut: {
    listsCorrupt: SIGNED_OUT_ACCOUNT_LIST_UNREADABLE_MESSAGE,
    copyMissing: SIGNED_OUT_COPY_NOT_SENT_MESSAGE,
    unsynced: SIGNED_OUT_UNSYNCED_KEPT_MESSAGE,
    incomplete: SIGNED_OUT_REMOVAL_INCOMPLETE_MESSAGE,
  },
  otherSignedOut: OTHER_SIGNED_OUT,
  deleted: {
    listsCorrupt: ACCOUNT_DELETED_LIST_UNREADABLE_MESSAGE,
    copyMissing: ACCOUNT_DELETED_COPY_UNCONFIRMED_MESSAGE,
    unsynced: ACCOUNT_DELETED_REMOVAL_INCOMPLETE_MESSAGE,
    incomplete: ACCOUNT_DELETED_REMOVAL_INCOMPLETE_MESSAGE,
  },
  disconnected: { ...OTHER_SIGNED_OUT, incomplete: REMOVAL_INCOMPLETE_RETRY_MESSAGE },
};

const log = logger.child('AuthStore');

/** Null when nothing stayed. */
export function whatStayed(leaver: Leaver, stay: Stay): string | null {
  const { kept, stoppedPartWay, listsCorrupt, isCopyMissing, oldCopy = 'none' } = stay;
  const messages = MESSAGES[leaver];
  if (listsCorrupt) {
    log.note(
      'leaving: an account list could not be read — it and the files of the accounts it names are kept',
    );
    return messages.listsCorrupt;
  }
  if (isCopyMissing && messages.copyMissing) {
    log.note('leaving: the database is kept — its copy did not reach support first');
    return messages.copyMissing;
  }
  if (oldCopy !== 'none') {
    log.note(`leaving: the old copy stays on the device (${oldCopy})`);
    return oldCopy === 'owed' ? SIGNED_OUT_OLD_COPY_UNCONFIRMED_MESSAGE : SIGNED_OUT_OLD_COPY_SENT_MESSAGE;
  }
  if (kept.length === 0) return null;
  log.note(`leaving: ${kept.length} database key(s) kept on the device — their rows and keys stay`);
  return stoppedPartWay ? messages.incomplete : messages.unsynced;
}
