// Keeps the unfinished note of each session on the device, so that a clinician finds it as it was. A draft that can't be
// written waits in memory and is tried again; nothing is written for an account that was wiped since its screen opened.
import type { AccountKey } from '../../../config/environmentKeys';
import { getAccountKey } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { createSerialQueue, type SerialQueue } from '../../../shared/calls/createSerialQueue';
import { isAccountRemoved, wipedSince, withCrossWindowLock } from '../../accounts/records/accountMarks';
import { isSupportedAccount } from '../../accounts/records/supportSession';
import { registerSessionServices, type SessionLookup } from '../../accounts/sessionServices';
import { findOutdatedDrafts } from './findOutdatedDrafts';
import {
  attributeUntaggedDrafts,
  hasUntaggedDrafts,
  isOwnerChecked,
  removeDraftsOfAccount,
} from './noteDraftOwners';
import {
  draftKey,
  forgetDrafts,
  getRegistry,
  parseDraft,
  parseReviewDraft,
  type ReviewDraftEntry,
  readDraft,
  registerDraftOf,
  removeDrafts,
  removeRegistry,
  reviewDraftKey,
  type SessionNoteDraft,
  updateRegistry,
  writeDraft,
  writeReviewDraft,
} from './sessionNoteDrafts';

/** Whose draft is saved, and since when its screen is open. */
export interface DraftOwner {
  readonly accountKey?: AccountKey;
  /** The wipe generation at that time. */
  readonly askedAt?: number;
}

interface UnsavedDraftEntry {
  readonly draft: SessionNoteDraft;
  readonly accountKey: AccountKey;
  readonly askedAt: number | undefined;
}

const DRAFTS_LOCK = 'brevan-vima.session-note-drafts';
const FIRST_RETRY_MS = 2_000;
const LONGEST_RETRY_MS = 60_000;

const log = logger.child('SessionNotePersister');

export class SessionNotePersister {
  private readonly inOrder = createSerialQueue();
  private readonly reviewTails = new Map<string, SerialQueue>();
  /** By session: drafts whose last write failed. */
  private readonly unsaved = new Map<string, UnsavedDraftEntry>();
  private retryTimer: ReturnType<typeof setTimeout> | null = null;
  private isRetrying = false;
  private retryDelayMs = FIRST_RETRY_MS;

  // --- The note form --------------------------------------------------------------------------------

  /** False when the account takes no drafts or is gone; true also for a draft that waits to be written. */
  async saveDraft(draft: SessionNoteDraft, askedAt?: number): Promise<boolean> {
    const accountKey = draft.accountKey ?? getAccountKey();
    if (isSupportedAccount(accountKey)) return false;
    return this.serialized(() => this.write({ draft, accountKey, askedAt }));
  }

  /** The newer of the stored draft and the one that waits to be written. */
  async restoreDraft(sessionId: string): Promise<SessionNoteDraft | null> {
    const waiting = this.unsaved.get(sessionId);
    const stored = await readLeniently(draftKey(sessionId), parseDraft, 'Failed to restore draft:');
    // Written while the older one was read, for instance.
    if (this.unsaved.get(sessionId) !== waiting) return this.restoreDraft(sessionId);
    if (!waiting) return stored;
    if (!isNewer(stored, waiting.draft)) return waiting.draft;
    this.dropUnsaved(sessionId);
    return stored;
  }

  async hasDraft(sessionId: string): Promise<boolean> {
    return Boolean((await this.restoreDraft(sessionId))?.narrative?.trim());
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
        if (isGone(accountKey, askedAt)) return false;
        try {
          await registerDraftOf(sessionId);
          await writeReviewDraft(sessionId, { accountKey, entries });
        } catch (error) {
          log.warn('Failed to save the Review draft:', error);
        }
        if (!isGone(accountKey, askedAt)) return true;
        await removeEntry(
          reviewDraftKey(sessionId),
          'Failed to take back a Review draft saved during a wipe:',
        );
        return false;
      }),
    );
  }

  restoreReviewDraft(sessionId: string): Promise<readonly ReviewDraftEntry[] | null> {
    return this.inReviewOrder(sessionId, async () => {
      const failure = 'Failed to restore the Review draft:';
      return (await readLeniently(reviewDraftKey(sessionId), parseReviewDraft, failure))?.entries ?? null;
    });
  }

  clearReviewDraft(sessionId: string): Promise<void> {
    const clear = () => removeEntry(reviewDraftKey(sessionId), 'Failed to clear the Review draft:');
    return this.inReviewOrder(sessionId, () => this.serialized(clear));
  }

  // --- Accounts -------------------------------------------------------------------------------------

  hasUntaggedDrafts(): Promise<boolean> {
    return this.serialized(hasUntaggedDrafts);
  }

  async untaggedDraftsMayBelongTo(accountKey: AccountKey): Promise<boolean> {
    return !isOwnerChecked(accountKey) && (await this.hasUntaggedDrafts());
  }

  attributeUntaggedDrafts(accountKey: AccountKey, lookup: SessionLookup): Promise<void> {
    return this.serialized(() => attributeUntaggedDrafts(accountKey, lookup));
  }

  async clearDraftsForAccount(
    accountKey: AccountKey,
    { includeUntagged = false }: { includeUntagged?: boolean } = {},
  ): Promise<void> {
    if (!(globalThis.navigator as Partial<Navigator> | undefined)?.locks) {
      throw new Error('cannot serialize draft removal with other windows');
    }
    await this.serialized(async () => {
      for (const [sessionId, waiting] of this.unsaved) {
        if (waiting.accountKey === accountKey) this.dropUnsaved(sessionId);
      }
      await removeDraftsOfAccount(accountKey, includeUntagged);
    });
  }

  /** For a sign-out: the text of a submitted note is with the organization, and has no place here any more. */
  async clearSubmittedDrafts(): Promise<void> {
    const accountKey = getAccountKey();
    const submitted = await findOutdatedDrafts(await this.serialized(getRegistry), 0);
    await this.serialized(async () => {
      const drafts = await Promise.all(submitted.map(readDraft));
      const isOwn = (index: number) => (drafts[index]?.accountKey ?? accountKey) === accountKey;
      await forgetDrafts(submitted.filter((_sessionId, index) => isOwn(index)));
    });
  }

  /** For a sign-out. A session whose drafts can't be removed stays in the registry. */
  clearAllDrafts(): Promise<void> {
    return this.serialized(async () => {
      for (const sessionId of [...this.unsaved.keys()]) this.dropUnsaved(sessionId);
      const registry = await getRegistry();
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
    if (isGone(accountKey, askedAt)) {
      this.dropUnsaved(sessionId);
      return false;
    }
    const draft = { ...unsaved.draft, accountKey, lastModified: new Date().toISOString() };
    let needsRoom = true;
    try {
      const isFirst = await registerDraftOf(sessionId);
      await writeDraft(draft);
      this.dropUnsaved(sessionId);
      needsRoom = isFirst;
    } catch (error) {
      if (isRetry) log.note('Failed to save draft again:', error);
      else log.warn('Failed to save draft:', error);
      this.keepUnsaved({ draft, accountKey, askedAt });
    }
    if (needsRoom) void this.makeRoom();
    if (askedAt === undefined || !wipedSince(accountKey, askedAt)) return true;
    this.dropUnsaved(sessionId);
    await removeEntry(draftKey(sessionId), 'Failed to take back a draft saved during a wipe:');
    return false;
  }

  /** In the background: no draft waits for the database. */
  private async makeRoom(): Promise<void> {
    try {
      const outdated = await findOutdatedDrafts(await this.serialized(getRegistry));
      if (outdated.length > 0) await this.serialized(() => forgetDrafts(outdated));
    } catch (error) {
      log.note('Removing drafts of submitted sessions failed:', error);
    }
  }

  private keepUnsaved(entry: UnsavedDraftEntry): void {
    this.unsaved.set(entry.draft.encounterAssignmentId, entry);
    this.armRetry();
  }

  private dropUnsaved(sessionId: string): void {
    this.unsaved.delete(sessionId);
    if (this.unsaved.size > 0) return;
    if (this.retryTimer) clearTimeout(this.retryTimer);
    this.retryTimer = null;
    this.retryDelayMs = FIRST_RETRY_MS;
  }

  private armRetry(): void {
    if (this.retryTimer || this.isRetrying || this.unsaved.size === 0) return;
    this.retryTimer = setTimeout(() => void this.retry(), this.retryDelayMs);
  }

  private async retry(): Promise<void> {
    this.retryTimer = null;
    this.isRetrying = true;
    this.retryDelayMs = Math.min(this.retryDelayMs * 2, LONGEST_RETRY_MS);
    try {
      await this.serialized(() => this.retryUnsaved());
    } catch (error) {
      log.note('Retrying a draft save failed:', error);
    }
    this.isRetrying = false;
    this.armRetry();
  }

  private async retryUnsaved(): Promise<void> {
    for (const [sessionId, waiting] of [...this.unsaved]) {
      const stored = await readLeniently(draftKey(sessionId), parseDraft, 'Failed to restore draft:');
      if (this.unsaved.get(sessionId) !== waiting) continue;
      if (isNewer(stored, waiting.draft)) this.dropUnsaved(sessionId);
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
  return isAccountRemoved(accountKey) || (askedAt !== undefined && wipedSince(accountKey, askedAt));
}

const isNewer = (stored: SessionNoteDraft | null, other: SessionNoteDraft): boolean =>
  (stored?.lastModified ?? '') > (other.lastModified ?? '');

async function readLeniently<T>(
  key: string,
  parse: (text: string | null) => T | null,
  failure: string,
): Promise<T | null> {
  try {
    return parse(await secureStorage.get(key));
  } catch (error) {
    log.warn(failure, error);
    return null;
  }
}

async function removeEntry(key: string, failure: string): Promise<void> {
  try {
    await secureStorage.remove(key);
  } catch (error) {
    log.warn(failure, error);
  }
}

export const sessionNotePersister = new SessionNotePersister();

registerSessionServices({ sessionNotePersister });
