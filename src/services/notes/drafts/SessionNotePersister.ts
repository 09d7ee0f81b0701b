// Keeps the unfinished note of each session on the device, so that a clinician finds it as it was. A draft that can't be
// written waits in memory and is tried again; nothing is written for an account that was wiped since its screen opened.
import type { AccountKey } from '../../../config/environmentKeys';
import { getAccountKey } from '../../../ground/environment/environments';
import { isOutOfSpace } from '../../../ground/logger/failureShapes';
import { logger } from '../../../ground/logger/logger';
import { holdUnsavedForm } from '../../../ground/platform/unsavedForms';
import { createSerialQueue, type SerialQueue } from '../../../shared/calls/createSerialQueue';
import type { SessionLookup } from '../../accounts/accountParts';
import { isAccountRemoved, wipedSince, withCrossWindowLock } from '../../accounts/records/accountMarks';
import { isSupportedAccount } from '../../accounts/records/supportSession';
import { formDrafts, reviewDrafts } from './draftEntries';
import { findOutdatedDrafts } from './findOutdatedDrafts';
import {
  attributeUntaggedDrafts,
  findUnfinishedNotes,
  hasUntaggedDrafts,
  isOwnerChecked,
  removeDraftsOfAccount,
  removeOwnedDrafts,
} from './noteDraftOwners';
import {
  getRegistry,
  type ReviewDraftEntry,
  registerDraftOf,
  removeDrafts,
  removeRegistry,
  type SessionNoteDraft,
  updateRegistry,
} from './sessionNoteDrafts';

/** Whose draft is saved, and since when its screen is open. */
export interface DraftOwner {
  /**
   * Left out, the account that is open at the time of the call is taken.
   */
  readonly accountKey?: AccountKey;
  /** The wipe generation at that time. */
  readonly askedAt?: number;
}

/**
 * Account and time are kept from the first attempt, so a retry after a switch of accounts still
 * writes for the right one.
 */
interface UnsavedDraftEntry {
  readonly draft: SessionNoteDraft;
  readonly accountKey: AccountKey;
  readonly askedAt: number | undefined;
}

/**
 * Windows must agree on this name: saving reads a session's entry, changes it and writes it back,
 * and two windows doing so at once would lose a draft.
 */
const DRAFTS_LOCK = 'brevan-vima.session-note-drafts';
/**
 * The wait doubles up to the longest: 2, 4, 8, 16, 32 and then 60 seconds.
 */
const FIRST_RETRY_MS = 2_000;
const LONGEST_RETRY_MS = 60_000;

const log = logger.child('SessionNotePersister');

/**
 * Queues, waiting drafts and the retry timer belong to the instance. A second instance sees what
 * is stored, but not what waits here.
 */
export class SessionNotePersister {
  private readonly inOrder = createSerialQueue();
  /**
   * One queue per session. Saving and clearing enter it first and then the common queue, in that
   * order.
   */
  private readonly reviewTails = new Map<string, SerialQueue>();
  /** By account and session: drafts whose last write failed. */
  private readonly unsaved = new Map<string, UnsavedDraftEntry>();
  /** While somebody has written in one: it would be lost with the window, and whoever ends it is asked. */
  private endHold: (() => void) | null = null;
  private retryTimer: ReturnType<typeof setTimeout> | null = null;
  /**
   * Keeps a write that fails during a round from arming a timer of its own; the end of the round
   * does that.
   */
  private isRetrying = false;
  private retryDelayMs = FIRST_RETRY_MS;

  // --- The note form --------------------------------------------------------------------------------

  /** False when the account takes no drafts or is gone; true also for a draft that waits to be written. */
  async saveDraft(draft: SessionNoteDraft, askedAt?: number): Promise<boolean> {
    // Settled before the work is queued, so a switch of accounts in the meantime doesn't change
    // whose draft it is.
    const accountKey = draft.accountKey ?? getAccountKey();
    if (isSupportedAccount(accountKey)) return false;
    return this.serialized(() => this.write({ draft, accountKey, askedAt }));
  }

  /** The newer of the stored draft and the one that waits to be written. Nobody gets that of another account. */
  async restoreDraft(sessionId: string, accountKey = getAccountKey()): Promise<SessionNoteDraft | null> {
    const key = waitingKey(accountKey, sessionId);
    // Read outside the queue, so a save can finish meanwhile. Every failed write stores a new
    // object, which is why comparing by identity below shows a change, and the method then starts
    // over.
    const waiting = this.unsaved.get(key);
    const stored = await readStoredDraft(sessionId, accountKey);
    // Written while the older one was read, for instance.
    if (this.unsaved.get(key) !== waiting) return this.restoreDraft(sessionId, accountKey);
    if (!waiting) return stored;
    if (!isNewer(stored, waiting.draft)) return waiting.draft;
    // The stored draft is newer, for instance from another window. If the waiting one stayed, it
    // would go on being retried for nothing.
    this.dropUnsaved(key);
    return stored;
  }

  async hasDraft(sessionId: string, accountKey = getAccountKey()): Promise<boolean> {
    // A narrative of nothing but white space doesn't count as a draft; one that still waits to be
    // written does.
    return Boolean((await this.restoreDraft(sessionId, accountKey))?.narrative?.trim());
  }

  // --- The review sheet -----------------------------------------------------------------------------

  async saveReviewDraft(
    sessionId: string,
    entries: readonly ReviewDraftEntry[],
    { accountKey = getAccountKey(), askedAt }: DraftOwner = {},
  ): Promise<boolean> {
    if (isSupportedAccount(accountKey)) return false;
    return this.inReviewOrder(sessionId, () =>
      this.serialized(async () => {
        // Checked inside the queue, since the account may have been wiped while this save waited
        // its turn.
        if (isGone(accountKey, askedAt)) return false;
        try {
          // Registered before it is written: clean-up works from the registry, and a draft that is
          // missing there would not be found again.
          await registerDraftOf(sessionId);
          await reviewDrafts.replace(sessionId, accountKey, { accountKey, entries });
        } catch (error) {
          log.warn('Failed to save the Review draft:', error);
          // Not awaited: makeRoom enters the same serial queue, which goes on only when this work
          // has ended, so waiting for it here would block both.
          if (isOutOfSpace(error)) void this.makeRoom(0);
        }
        // Looks again after the write, because a wipe during it would otherwise leave this draft
        // behind.
        if (!isGone(accountKey, askedAt)) return true;
        await attempt('Failed to take back a Review draft saved during a wipe:', () =>
          reviewDrafts.replace(sessionId, accountKey),
        );
        return false;
      }),
    );
  }

  restoreReviewDraft(
    sessionId: string,
    accountKey = getAccountKey(),
  ): Promise<readonly ReviewDraftEntry[] | null> {
    // Goes through the session's queue, so a sheet that is reopened right after a save gets what
    // was just saved.
    return this.inReviewOrder(sessionId, async () => {
      const find = () => reviewDrafts.find(sessionId, accountKey);
      return (await attempt('Failed to restore the Review draft:', find))?.entries ?? null;
    });
  }

  async clearReviewDraft(sessionId: string, accountKey = getAccountKey()): Promise<void> {
    // Replacing without a draft removes the account's own and those without an owner; drafts of
    // other accounts stay in the entry.
    const clear = () =>
      attempt('Failed to clear the Review draft:', () => reviewDrafts.replace(sessionId, accountKey));
    await this.inReviewOrder(sessionId, () => this.serialized(clear));
  }

  // --- Accounts -------------------------------------------------------------------------------------

  /** What a sign-out of everybody would take. */
  countUnfinishedNotes(): Promise<number> {
    return this.serialized(async () => (await findUnfinishedNotes(await getRegistry())).length);
  }

  hasUntaggedDrafts(): Promise<boolean> {
    return this.serialized(hasUntaggedDrafts);
  }

  async untaggedDraftsMayBelongTo(accountKey: AccountKey): Promise<boolean> {
    // An account that is already checked needs no look into the storage.
    return !isOwnerChecked(accountKey) && (await this.hasUntaggedDrafts());
  }

  attributeUntaggedDrafts(accountKey: AccountKey, lookup: SessionLookup): Promise<void> {
    return this.serialized(() => attributeUntaggedDrafts(accountKey, lookup));
  }

  async clearDraftsForAccount(
    accountKey: AccountKey,
    { includeUntagged = false }: { includeUntagged?: boolean } = {},
  ): Promise<void> {
    // Throws before anything is removed: without the Web Locks API another window could write a
    // draft in the middle of the removal.
    if (!(globalThis.navigator as Partial<Navigator> | undefined)?.locks) {
      throw new Error('cannot serialize draft removal with other windows');
    }
    await this.serialized(async () => {
      // The waiting drafts go first, so that no retry brings them back after the removal.
      for (const [key, waiting] of this.unsaved) {
        if (waiting.accountKey === accountKey) this.dropUnsaved(key);
      }
      await removeDraftsOfAccount(accountKey, includeUntagged);
    });
  }

  /** For a sign-out: the text of a submitted note is with the organization, and has no place here any more. */
  async clearSubmittedDrafts(): Promise<void> {
    // Reading the registry ends its turn in the queue before forgetDrafts takes another; one
    // inside the other would wait for itself.
    await this.forgetDrafts(await findOutdatedDrafts(await this.serialized(getRegistry), 0));
  }

  /** For a sign-out. A session whose drafts can't be removed stays in the registry. */
  clearAllDrafts(): Promise<void> {
    return this.serialized(async () => {
      for (const key of [...this.unsaved.keys()]) this.dropUnsaved(key);
      const registry = await getRegistry();
      // A removal that fails doesn't stop the others. The results keep the order of the registry,
      // so the index below leads from a session to its outcome.
      const removals = await Promise.allSettled(registry.map(removeDrafts));
      const left = registry.filter((_sessionId, index) => {
        const removal = removals[index];
        if (removal?.status !== 'rejected') return false;
        log.warn('Failed to clear draft on logout:', removal.reason);
        return true;
      });
      if (left.length > 0) await updateRegistry(left);
      else await removeRegistry();
    });
  }

  // --- Writing ----------------------------------------------------------------------------------------

  private async write(unsaved: UnsavedDraftEntry, isRetry = false): Promise<boolean> {
    const { accountKey, askedAt } = unsaved;
    const sessionId = unsaved.draft.encounterAssignmentId;
    const key = waitingKey(accountKey, sessionId);
    if (isGone(accountKey, askedAt)) {
      this.dropUnsaved(key);
      return false;
    }
    // The time is that of this attempt, on a retry too. A draft that fails is kept with this
    // stamp, which is what it is later compared by against the stored one.
    const draft = { ...unsaved.draft, accountKey, lastModified: new Date().toISOString() };
    try {
      const isFirst = await registerDraftOf(sessionId);
      await formDrafts.replace(sessionId, accountKey, draft);
      this.dropUnsaved(key);
      // Room is made only when a session is new to the registry: saving a known one again doesn't
      // add to their number.
      if (isFirst) void this.makeRoom();
    } catch (error) {
      // The first failure was logged as a warning, so repeated ones are just noted.
      if (isRetry) log.note('Failed to save draft again:', error);
      else log.warn('Failed to save draft:', error);
      this.keepUnsaved({ draft, accountKey, askedAt });
      // Long notes fill the store well before there are many of them.
      void this.makeRoom(isOutOfSpace(error) ? 0 : undefined);
    }
    // The account may have been wiped during the write. Then both the stored draft and the waiting
    // one are taken back, and the caller gets false.
    if (askedAt === undefined || !wipedSince(accountKey, askedAt)) return true;
    this.dropUnsaved(key);
    await attempt('Failed to take back a draft saved during a wipe:', () =>
      formDrafts.replace(sessionId, accountKey),
    );
    return false;
  }

  /** In the background: no draft waits for the database. */
  private async makeRoom(limit?: number): Promise<void> {
    // Callers don't await this, so an error must end here or it becomes an unhandled rejection.
    try {
      const outdated = await findOutdatedDrafts(await this.serialized(getRegistry), limit);
      if (outdated.length > 0) await this.forgetDrafts(outdated);
    } catch (error) {
      log.note('Removing drafts of submitted sessions failed:', error);
    }
  }

  /** Those of the open account. What was never saved stays: the session may have been submitted from another device. */
  private async forgetDrafts(sessionIds: readonly string[]): Promise<void> {
    const accountKey = getAccountKey();
    // Drafts without an owner count as those of the open account.
    const isOwn = (owner: AccountKey | undefined) => !owner || owner === accountKey;
    await this.serialized(async () => {
      // Looked up in the same turn as the removal, so no save of this persister can come between
      // the check and the deletion.
      const unfinished = new Set(await findUnfinishedNotes(sessionIds, [accountKey]));
      await removeOwnedDrafts(
        sessionIds.filter((id) => !unfinished.has(id)),
        isOwn,
      );
    });
  }

  private keepUnsaved(entry: UnsavedDraftEntry): void {
    this.unsaved.set(waitingKey(entry.accountKey, entry.draft.encounterAssignmentId), entry);
    // One hold serves all waiting drafts, however many there are. A draft that nobody has touched
    // takes none, as nothing typed would be lost.
    if (!entry.draft.isUntouched) this.endHold ??= holdUnsavedForm();
    this.armRetry();
  }

  private dropUnsaved(key: string): void {
    this.unsaved.delete(key);
    // Hold, timer and delay last until the final waiting draft is gone; a later failure then
    // starts again at two seconds. Keys with nothing waiting may be passed, too.
    if (this.unsaved.size > 0) return;
    this.endHold?.();
    this.endHold = null;
    if (this.retryTimer) clearTimeout(this.retryTimer);
    this.retryTimer = null;
    this.retryDelayMs = FIRST_RETRY_MS;
  }

  private armRetry(): void {
    // At most one timer at a time, and none during a round.
    if (this.retryTimer || this.isRetrying || this.unsaved.size === 0) return;
    this.retryTimer = setTimeout(() => void this.retry(), this.retryDelayMs);
  }

  private async retry(): Promise<void> {
    this.retryTimer = null;
    this.isRetrying = true;
    // Doubled before the round, so the next timer uses the longer wait. If the round empties the
    // map, dropUnsaved sets it back to the first.
    this.retryDelayMs = Math.min(this.retryDelayMs * 2, LONGEST_RETRY_MS);
    try {
      await this.serialized(() => this.retryUnsaved());
    } catch (error) {
      log.note('Retrying a draft save failed:', error);
    }
    // Must come before armRetry, which does nothing while this is true.
    this.isRetrying = false;
    this.armRetry();
  }

  private async retryUnsaved(): Promise<void> {
    // Works on a copy, since writing and dropping change the map during the round.
    for (const [key, waiting] of [...this.unsaved]) {
      const stored = await readStoredDraft(waiting.draft.encounterAssignmentId, waiting.accountKey);
      // restoreDraft runs outside the queue and may have dropped this entry during the read;
      // writing it now would overwrite the newer stored draft.
      if (this.unsaved.get(key) !== waiting) continue;
      if (isNewer(stored, waiting.draft)) this.dropUnsaved(key);
      else await this.write(waiting, true);
    }
  }

  // --- One after another ------------------------------------------------------------------------------

  private serialized<T>(work: () => Promise<T>): Promise<T> {
    return this.inOrder(() => withCrossWindowLock(DRAFTS_LOCK, work));
  }

  private inReviewOrder<T>(sessionId: string, work: () => Promise<T>): Promise<T> {
    const queue = this.reviewTails.get(sessionId) ?? createSerialQueue();
    this.reviewTails.set(sessionId, queue);
    return queue(work);
  }
}

function isGone(accountKey: AccountKey, askedAt: number | undefined): boolean {
  // Without askedAt a wipe can't be placed in time, so just the removal of the account counts.
  return isAccountRemoved(accountKey) || (askedAt !== undefined && wipedSince(accountKey, askedAt));
}

/**
 * Dates from toISOString are UTC text of one format, so comparing them as strings compares the
 * times. Equal stamps are not newer, and restoreDraft then keeps the waiting draft.
 */
const isNewer = (stored: SessionNoteDraft | null, other: SessionNoteDraft): boolean =>
  (stored?.lastModified ?? '') > (other.lastModified ?? '');

const waitingKey = (accountKey: AccountKey, sessionId: string): string => `${accountKey} ${sessionId}`;

/**
 * A failed read looks like no stored draft, so a waiting one is still restored and retried.
 */
const readStoredDraft = (sessionId: string, accountKey: AccountKey): Promise<SessionNoteDraft | null> =>
  attempt('Failed to restore draft:', () => formDrafts.find(sessionId, accountKey));

async function attempt<T>(failure: string, work: () => Promise<T>): Promise<T | null> {
  try {
    return await work();
  } catch (error) {
    log.warn(failure, error);
    return null;
  }
}

/**
 * Shared by the app, so that its callers use the same queues and see the same waiting drafts.
 */
export const sessionNotePersister = new SessionNotePersister();
