// Whose the stored note drafts are. Older drafts don't name their account: they get the one in whose database their
// session is found, and until then keep a removal of the account from claiming to be complete.
import type { AccountKey } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import { hashedIdentity } from '../../accounts/records/accountMarks';
import type { SessionLookup } from '../../accounts/sessionServices';
import {
  getRegistry,
  readDraft,
  readReviewDraft,
  removeDrafts,
  type SessionNoteDraft,
  type StoredReviewDraft,
  updateRegistry,
  writeDraft,
  writeReviewDraft,
} from './sessionNoteDrafts';

interface SessionDrafts {
  readonly sessionId: string;
  readonly draft: SessionNoteDraft | null;
  /** Read only where there is no note form: that one alone tells whose the session is. */
  readonly review: StoredReviewDraft | null;
}

async function readSessionDrafts(sessionId: string): Promise<SessionDrafts> {
  const draft = await readDraft(sessionId);
  return { sessionId, draft, review: draft ? null : await readReviewDraft(sessionId) };
}

const ownerOf = ({ draft, review }: SessionDrafts) => (draft ?? review)?.accountKey;
const isUntagged = (drafts: SessionDrafts) => Boolean(drafts.draft ?? drafts.review) && !ownerOf(drafts);

async function readUntagged(): Promise<SessionDrafts[]> {
  const untagged: SessionDrafts[] = [];
  for (const sessionId of await getRegistry()) {
    const drafts = await readSessionDrafts(sessionId);
    if (isUntagged(drafts)) untagged.push(drafts);
  }
  return untagged;
}

export const hasUntaggedDrafts = async (): Promise<boolean> => (await readUntagged()).length > 0;

export async function attributeUntaggedDrafts(accountKey: AccountKey, lookup: SessionLookup): Promise<void> {
  const untagged = await readUntagged();
  if (untagged.length > 0) {
    const found = await lookup(untagged.map(({ sessionId }) => sessionId));
    const own = new Set([...found].map((sessionId) => sessionId.toLowerCase()));
    for (const { sessionId, draft, review } of untagged) {
      if (!own.has(sessionId.toLowerCase())) continue;
      if (draft) await writeDraft({ ...draft, accountKey });
      else if (review) await writeReviewDraft(sessionId, { ...review, accountKey });
    }
  }
  const owner = hashedIdentity(accountKey);
  const checked = readCheckedOwners();
  if (!checked.includes(owner)) await writeCheckedOwners([...checked, owner]);
}

export async function removeDraftsOfAccount(accountKey: AccountKey, includeUntagged: boolean): Promise<void> {
  const kept: string[] = [];
  let hasUntaggedLeft = false;
  for (const sessionId of await getRegistry()) {
    const drafts = await readSessionDrafts(sessionId);
    const owner = ownerOf(drafts);
    if (!drafts.draft && !drafts.review) continue;
    if (owner === accountKey || (!owner && includeUntagged)) {
      await removeDrafts(sessionId);
    } else {
      kept.push(sessionId);
      hasUntaggedLeft ||= !owner;
    }
  }
  await updateRegistry(kept);

  const hashedOwner = hashedIdentity(accountKey);
  const checked = readCheckedOwners();
  if (hasUntaggedLeft && !checked.includes(hashedOwner)) {
    throw new Error(
      "a note draft saved before drafts named their account is stored; the removed account's may still be on the device",
    );
  }
  if (checked.includes(hashedOwner))
    await writeCheckedOwners(checked.filter((owner) => owner !== hashedOwner));
}

// --- Accounts whose older drafts have been attributed -----------------------------------------------

export const isOwnerChecked = (accountKey: AccountKey): boolean =>
  readCheckedOwners().includes(hashedIdentity(accountKey));

function readCheckedOwners(): string[] {
  const checked = preferencesStorage.getObject<unknown>(STORAGE_KEYS.NOTE_DRAFT_OWNERS_CHECKED);
  return Array.isArray(checked) ? checked.filter((owner) => typeof owner === 'string') : [];
}

const writeCheckedOwners = (owners: readonly string[]): Promise<void> =>
  preferencesStorage.setObjectAsync(STORAGE_KEYS.NOTE_DRAFT_OWNERS_CHECKED, owners);
