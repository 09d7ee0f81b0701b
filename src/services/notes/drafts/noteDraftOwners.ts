// Whose the stored note drafts are. Older drafts don't name their account: they get the one in whose database their
// session is found, and until then keep a removal of the account from claiming to be complete.
import type { AccountKey } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { hashedIdentity } from '../../../ground/ids/hashedIdentity';
import { preferencesStorage } from '../../../ground/storage/preferencesStorage';
import type { SessionLookup } from '../../accounts/accountParts';
import { formDrafts, reviewDrafts } from './draftEntries';
import {
  getRegistry,
  type SessionNoteDraft,
  type StoredReviewDraft,
  updateRegistry,
} from './sessionNoteDrafts';

/**
 * Undefined stands for a draft that names no account. It is handed on like any other owner, so
 * that a search for undefined finds such drafts.
 */
type Owner = AccountKey | undefined;

interface SessionDrafts {
  readonly sessionId: string;
  readonly drafts: readonly SessionNoteDraft[];
  readonly reviews: readonly StoredReviewDraft[];
}

async function readSessionDrafts(sessionId: string): Promise<SessionDrafts> {
  return {
    sessionId,
    drafts: await formDrafts.read(sessionId),
    reviews: await reviewDrafts.read(sessionId),
  };
}

/** A review that doesn't say whose it is goes with the note form beside it. */
const reviewOwner = ({ drafts: [form] }: SessionDrafts, review: StoredReviewDraft): Owner =>
  review.accountKey ?? form?.accountKey;

/**
 * Forms first, then reviews. A review counts as undefined only if neither it nor the session's
 * first form names an account.
 */
const ownersOf = (stored: SessionDrafts): Owner[] => [
  ...stored.drafts.map(({ accountKey }) => accountKey),
  ...stored.reviews.map((review) => reviewOwner(stored, review)),
];

/**
 * Gives a session whole as soon as one of its drafts has no owner, so drafts that do name their
 * account can be among the result. A malformed registry makes it reject, as getRegistry throws
 * then.
 */
async function readUntagged(): Promise<SessionDrafts[]> {
  const untagged: SessionDrafts[] = [];
  for (const sessionId of await getRegistry()) {
    const stored = await readSessionDrafts(sessionId);
    if (ownersOf(stored).includes(undefined)) untagged.push(stored);
  }
  return untagged;
}

/**
 * The sessions for whose note somebody has written what was never saved, in its form or on its review sheet. A look at the form
 * doesn't count. Without `accountKeys` of all accounts.
 */
export async function findUnfinishedNotes(
  sessionIds: readonly string[],
  accountKeys?: readonly AccountKey[],
): Promise<string[]> {
  // A draft without an owner counts for whichever accounts are asked about, since it may be
  // theirs.
  const isAsked = (owner: Owner) => !owner || !accountKeys || accountKeys.includes(owner);
  const unfinished: string[] = [];
  for (const sessionId of sessionIds) {
    const stored = await readSessionDrafts(sessionId);
    const isWritten = ({ isUnfinished, isUntouched, accountKey }: SessionNoteDraft) =>
      isUnfinished && !isUntouched && isAsked(accountKey);
    const isTyped = (review: StoredReviewDraft) =>
      review.entries.length > 0 && isAsked(reviewOwner(stored, review));
    // A session is listed once, even when both its form and its review sheet hold unsaved text.
    if (stored.drafts.some(isWritten) || stored.reviews.some(isTyped)) unfinished.push(sessionId);
  }
  return unfinished;
}

export const hasUntaggedDrafts = async (): Promise<boolean> => (await readUntagged()).length > 0;

/**
 * Gives the untagged drafts of the sessions that the lookup finds to this account, then notes the
 * account as checked. The note comes last: if the lookup or a write fails, the account stays
 * unchecked and removeDraftsOfAccount goes on refusing to call its work complete.
 */
export async function attributeUntaggedDrafts(accountKey: AccountKey, lookup: SessionLookup): Promise<void> {
  const untagged = await readUntagged();
  if (untagged.length > 0) {
    const found = await lookup(untagged.map(({ sessionId }) => sessionId));
    // Ids are compared in lower case, as the lookup may spell them differently: "OLDER" matches
    // the stored "older". The drafts are still written under the id from the registry.
    const own = new Set([...found].map((sessionId) => sessionId.toLowerCase()));
    for (const { sessionId, drafts, reviews } of untagged) {
      if (!own.has(sessionId.toLowerCase())) continue;
      // The key stands before the spread, so a draft that already names its account keeps it.
      const tag = <Draft extends { accountKey?: AccountKey }>(draft: Draft): Draft => ({
        accountKey,
        ...draft,
      });
      // With a form present the forms alone are tagged: a review without a key takes its owner
      // from the first form through reviewOwner. Only a session without a form needs the key on
      // its reviews.
      if (drafts.length > 0) await formDrafts.write(sessionId, drafts.map(tag));
      else await reviewDrafts.write(sessionId, reviews.map(tag));
    }
  }
  const owner = hashedIdentity(accountKey);
  const checked = readCheckedOwners();
  if (!checked.includes(owner)) await writeCheckedOwners([...checked, owner]);
}

/**
 * Removes first and judges afterwards: the drafts that name this account are gone even when the
 * call rejects because of an untagged one that stays.
 */
export async function removeDraftsOfAccount(accountKey: AccountKey, includeUntagged: boolean): Promise<void> {
  const left = await removeOwnedDrafts(
    await getRegistry(),
    (owner) => owner === accountKey || (!owner && includeUntagged),
  );
  const hashedOwner = hashedIdentity(accountKey);
  const checked = readCheckedOwners();
  // An untagged draft that is left is harmless once the account was checked, because its own would
  // have been tagged by then.
  if (left.includes(undefined) && !checked.includes(hashedOwner)) {
    throw new Error(
      "a note draft saved before drafts named their account is stored; the removed account's may still be on the device",
    );
  }
  // The mark goes with the account, so isOwnerChecked is false for it until
  // attributeUntaggedDrafts has run again.
  if (checked.includes(hashedOwner))
    await writeCheckedOwners(checked.filter((owner) => owner !== hashedOwner));
}

/** Of these sessions; one without any draft leaves the registry. Gives the owners of all that stays. */
export async function removeOwnedDrafts(
  sessionIds: readonly string[],
  isRemoved: (owner: Owner) => boolean,
): Promise<Owner[]> {
  const owners: Owner[] = [];
  const emptied = new Set<string>();
  for (const sessionId of sessionIds) {
    const stored = await readSessionDrafts(sessionId);
    const { drafts, reviews } = stored;
    const kept = drafts.filter((draft) => !isRemoved(draft.accountKey));
    // The owner is looked up in the drafts as they were read, not in those kept. Otherwise an
    // untagged review would lose its owner as soon as the form beside it is removed.
    const keptReviews = reviews.filter((review) => !isRemoved(reviewOwner(stored, review)));
    if (kept.length < drafts.length) await formDrafts.write(sessionId, kept);
    if (keptReviews.length < reviews.length) await reviewDrafts.write(sessionId, keptReviews);
    if (kept.length + keptReviews.length === 0) emptied.add(sessionId);
    owners.push(...ownersOf({ sessionId, drafts: kept, reviews: keptReviews }));
  }
  // The registry is read anew after the loop, so that a session registered in the meantime isn't
  // lost by writing back an older list.
  if (emptied.size > 0) await updateRegistry((await getRegistry()).filter((id) => !emptied.has(id)));
  return owners;
}

// --- Accounts whose older drafts have been attributed -----------------------------------------------

export const isOwnerChecked = (accountKey: AccountKey): boolean =>
  readCheckedOwners().includes(hashedIdentity(accountKey));

/**
 * Anything but a list counts as no account checked, and entries that aren't texts are dropped.
 * Unlike getRegistry this doesn't throw; the accounts merely count as unchecked.
 */
function readCheckedOwners(): string[] {
  const checked = preferencesStorage.getObject<unknown>(STORAGE_KEYS.NOTE_DRAFT_OWNERS_CHECKED);
  return Array.isArray(checked) ? checked.filter((owner) => typeof owner === 'string') : [];
}

const writeCheckedOwners = (owners: readonly string[]): Promise<void> =>
  preferencesStorage.setObjectAsync(STORAGE_KEYS.NOTE_DRAFT_OWNERS_CHECKED, owners);
