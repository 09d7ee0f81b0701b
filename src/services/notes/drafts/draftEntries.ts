// The stored drafts of a session's note. Two clinicians of a device may write the note of one session: each has a draft of
// their own, and never sees the other's. The newest fills the session's entry, and those of other accounts lie in it.
import type { AccountKey } from '../../../config/environmentKeys';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { draftKey, reviewDraftKey, type SessionNoteDraft, type StoredReviewDraft } from './sessionNoteDrafts';

interface Owned {
  /** Older drafts don't say whose they are: whoever opens the session goes on with them. */
  readonly accountKey?: AccountKey;
}

type Entry<Draft> = Draft & { readonly otherAccounts?: readonly Draft[] };

class DraftEntries<Draft extends Owned> {
  constructor(
    private readonly keyOf: (sessionId: string) => string,
    /** What an earlier version stored in another form. */
    private readonly upgrade: (stored: unknown) => unknown = (stored) => stored,
  ) {}

  /** Of all accounts. A failed read rejects. */
  async read(sessionId: string): Promise<Draft[]> {
    return this.parse(await secureStorage.getStrict(this.keyOf(sessionId)));
  }

  async write(sessionId: string, [newest, ...others]: readonly Draft[]): Promise<void> {
    const key = this.keyOf(sessionId);
    if (!newest) return secureStorage.remove(key);
    const entry: Entry<Draft> = { ...newest, ...(others.length > 0 && { otherAccounts: others }) };
    return secureStorage.set(key, JSON.stringify(entry));
  }

  /** Null also when the storage can't be read. */
  async find(sessionId: string, account: AccountKey): Promise<Draft | null> {
    const drafts = this.parse(await secureStorage.get(this.keyOf(sessionId)));
    const own = drafts.find(({ accountKey }) => accountKey === account);
    return own ?? drafts.find(({ accountKey }) => !accountKey) ?? null;
  }

  /** In the place of the account's older one, or without one. */
  async replace(sessionId: string, account: AccountKey, draft?: Draft): Promise<void> {
    const others = (await this.readUndamaged(sessionId)).filter(
      ({ accountKey }) => accountKey && accountKey !== account,
    );
    await this.write(sessionId, draft ? [draft, ...others] : others);
  }

  private async readUndamaged(sessionId: string): Promise<Draft[]> {
    try {
      return await this.read(sessionId);
    } catch (error) {
      // Nobody can read a damaged entry any more: it must not keep a new draft from being written.
      if (error instanceof SyntaxError) return [];
      throw error;
    }
  }

  private parse(text: string | null): Draft[] {
    const entry = text === null ? null : (this.upgrade(JSON.parse(text)) as Entry<Draft> | null);
    if (!entry) return [];
    const { otherAccounts = [], ...newest } = entry;
    return [newest as unknown as Draft, ...otherAccounts];
  }
}

export const formDrafts = new DraftEntries<SessionNoteDraft>(draftKey);

/** An older one is the bare list of its entries. */
export const reviewDrafts = new DraftEntries<StoredReviewDraft>(reviewDraftKey, (stored) =>
  Array.isArray(stored) ? { entries: stored } : stored,
);
