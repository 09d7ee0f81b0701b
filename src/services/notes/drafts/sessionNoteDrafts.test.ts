import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type InstalledHost, installHostBridges } from '../../../../tests/support/hostBridges';
import { page } from '../../../../tests/support/installedBrowserGlobals';
import { setActiveAccount } from '../../../ground/environment/environments';
import { hasUnsavedForms } from '../../../ground/platform/unsavedForms';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { currentWipeGeneration, raiseWipeGeneration } from '../../accounts/records/accountMarks';
import { SessionNotePersister } from './SessionNotePersister';

const OWN = 'production~own@practice.example';
const OTHER = 'production~other@practice.example';
/**
 * One edited section. It serves as an entry of a review draft and, written to storage as a bare
 * list, as a review from before drafts named their account.
 */
const REVIEWED = { index: 0, title: null, built: 'Generated', text: 'Edited' };
const draft = (encounterAssignmentId: string, narrative = 'Text') => ({ encounterAssignmentId, narrative });

let persister: SessionNotePersister;
let host: InstalledHost;
beforeEach(() => {
  page.reset();
  host = installHostBridges({ database: false });
  vi.useFakeTimers();
  setActiveAccount('production', OWN);
  persister = new SessionNotePersister();
});
// Restoring the mocks here keeps a storage that a test made to fail from failing in the next one
// too.
afterEach(() => {
  host.uninstall();
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test('a draft that cannot be written waits, and is tried again after a growing delay', async () => {
  const set = vi.spyOn(secureStorage, 'set').mockRejectedValue(new Error('full'));
  // The save reports true although the storage refused it: the draft is held and waits for the
  // next try.
  expect(await persister.saveDraft(draft('a'))).toBe(true);
  expect(await persister.hasDraft('a')).toBe(true);
  // However many writes one try makes, the count is taken as the unit. The delays of 2, 4 and 8
  // seconds bring three more tries, so four times as many writes in all.
  const tries = set.mock.calls.length;
  await vi.advanceTimersByTimeAsync(2_000 + 4_000 + 8_000);
  expect(set.mock.calls.length).toBe(4 * tries);
  expect(hasUnsavedForms()).toBe(true);
  set.mockRestore();
  // The delay has doubled again, to 16 seconds, and this time the storage accepts the draft.
  await vi.advanceTimersByTimeAsync(16_000);
  expect(hasUnsavedForms()).toBe(false);
  // A second persister reads it, so that the answer doesn't rest on what the first one was
  // holding.
  expect(await new SessionNotePersister().restoreDraft('a')).toMatchObject({
    narrative: 'Text',
    accountKey: OWN,
  });
});

test('a waiting draft is found while it is being written', async () => {
  const set = vi.spyOn(secureStorage, 'set').mockRejectedValueOnce(new Error('full'));
  await persister.saveDraft(draft('a'));
  set.mockRestore();
  const get = secureStorage.get.bind(secureStorage);
  // The read finds the storage still empty, then lets the 2 seconds pass in which the retry writes
  // the draft, and only then returns its outdated result. The draft must be found although it
  // moved from waiting to stored during the read.
  vi.spyOn(secureStorage, 'get').mockImplementationOnce(async (key) => {
    const stored = await get(key);
    await vi.advanceTimersByTimeAsync(2_000);
    return stored;
  });
  expect(await persister.restoreDraft('a')).toMatchObject({ narrative: 'Text' });
});

test('a waiting draft gives way to a newer one of another window', async () => {
  const set = vi.spyOn(secureStorage, 'set').mockRejectedValueOnce(new Error('full'));
  await persister.saveDraft(draft('a', 'older'));
  set.mockRestore();
  // One second sets the two drafts apart in time and still lies before the first retry at 2
  // seconds, so the newer draft is stored while the older one waits.
  await vi.advanceTimersByTimeAsync(1_000);
  await new SessionNotePersister().saveDraft(draft('a', 'newer'));
  // Long enough for the retry of the older draft to come due; it must not overwrite the newer one.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(await persister.restoreDraft('a')).toMatchObject({ narrative: 'newer' });
});

test('nothing is kept for an account that was wiped since the screen opened', async () => {
  const askedAt = currentWipeGeneration();
  const write = secureStorage.set.bind(secureStorage);
  // The account is wiped right after the write, while the save is still under way. The save has to
  // notice this and take back what it has just written.
  const set = vi.spyOn(secureStorage, 'set').mockImplementation(async (key, value) => {
    await write(key, value);
    await raiseWipeGeneration(OWN);
  });
  expect(await persister.saveDraft(draft('a'), askedAt)).toBe(false);
  set.mockRestore();
  expect(await persister.restoreDraft('a')).toBeNull();
  // The storage works normally again here; the save is refused because askedAt dates from before
  // the wipe.
  expect(await persister.saveReviewDraft('a', [REVIEWED], { askedAt })).toBe(false);
  expect(await persister.restoreReviewDraft('a')).toBeNull();
});

test("an account's drafts go with it; older ones only once it is known whose they are", async () => {
  await persister.saveDraft(draft('own'));
  await persister.saveDraft({ ...draft('other'), accountKey: OTHER });
  // The empty review puts the session into the registry. The next line then replaces its stored
  // value with a bare list, the older form that names no account.
  await persister.saveReviewDraft('older', []);
  await secureStorage.set('session_note_draft_review_older', JSON.stringify([REVIEWED]));
  expect(await persister.restoreReviewDraft('older')).toEqual([REVIEWED]);

  // The rejection is caused by the untagged review alone; the account's own draft is removed all
  // the same, as the next check shows.
  await expect(persister.clearDraftsForAccount(OWN)).rejects.toThrow('may still be on the device');
  expect(await persister.restoreDraft('own')).toBeNull();
  expect(await persister.untaggedDraftsMayBelongTo(OTHER)).toBe(true);
  // The lookup answers in capitals, so this also covers the comparison of ids regardless of case.
  await persister.attributeUntaggedDrafts(OTHER, async () => ['OLDER']);
  expect(await persister.untaggedDraftsMayBelongTo(OWN)).toBe(false);
  await persister.clearDraftsForAccount(OWN);
  // The older review now belongs to OTHER and goes with that account's form.
  await persister.clearDraftsForAccount(OTHER);
  expect([await persister.restoreDraft('other'), await persister.restoreReviewDraft('older')]).toEqual([
    null,
    null,
  ]);
});

test('two accounts of a device never see each other’s drafts of a session, nor remove them', async () => {
  // Gives the narrative and the number of review entries that an account sees, each undefined
  // where it has no draft.
  const drafted = async (accountKey: string) => {
    const [form, review] = await Promise.all([
      persister.restoreDraft('a', accountKey),
      persister.restoreReviewDraft('a', accountKey),
    ]);
    return [form?.narrative, review?.length];
  };
  const save = async (narrative: string, accountKey: string) => {
    await persister.saveDraft({ ...draft('a', narrative), accountKey });
    await persister.saveReviewDraft('a', [REVIEWED], { accountKey });
  };
  await save('Mine', OWN);
  expect(await drafted(OTHER)).toEqual([undefined, undefined]);
  await save('Theirs', OTHER);
  // Saving again replaces OWN's draft only; both accounts' drafts lie under the same session.
  await save('Mine, longer', OWN);
  expect([await drafted(OWN), await drafted(OTHER)]).toEqual([
    ['Mine, longer', 1],
    ['Theirs', 1],
  ]);
  // Without an account key the active account is meant, so OTHER's review stays.
  await persister.clearReviewDraft('a');
  expect([await drafted(OWN), await drafted(OTHER)]).toEqual([
    ['Mine, longer', undefined],
    ['Theirs', 1],
  ]);
  await persister.clearDraftsForAccount(OWN);
  expect([await drafted(OWN), await drafted(OTHER)]).toEqual([
    [undefined, undefined],
    ['Theirs', 1],
  ]);
  await persister.clearDraftsForAccount(OTHER);
  // Once the last account's draft is gone the key itself is removed; no empty list stays behind.
  expect(await secureStorage.get('session_note_draft_a')).toBeNull();
});

test('unfinished notes are counted before a sign-out takes them: one for each session, saved ones not', async () => {
  await persister.saveDraft(draft('saved'));
  await persister.saveDraft({ ...draft('typed'), isUnfinished: true });
  await persister.saveReviewDraft('typed', [REVIEWED]);
  await persister.saveDraft({ ...draft('shared'), accountKey: OTHER, isUnfinished: true });
  await persister.saveDraft(draft('shared'));
  await persister.saveReviewDraft('reviewed', [REVIEWED]);
  await persister.saveReviewDraft('untouched', []);
  // The three are "typed", whose form and review count once, "shared", where OTHER's form is
  // unfinished though OWN's isn't, and "reviewed". "saved" isn't marked unfinished, and
  // "untouched" has a review without entries.
  expect(await persister.countUnfinishedNotes()).toBe(3);
});

test('a sign-out removes every draft and remembers those it could not', async () => {
  await persister.saveDraft(draft('a'));
  await persister.saveDraft(draft('b'));
  const remove = secureStorage.remove.bind(secureStorage);
  vi.spyOn(secureStorage, 'remove').mockImplementation(async (key) => {
    // Matches the form's key and the review's key of session b, as both end with the session id.
    if (key.endsWith('_b')) throw new Error('busy');
    await remove(key);
  });
  await persister.clearAllDrafts();
  // The sign-out doesn't fail on the busy session. It keeps it in the registry, through which the
  // draft can be found again later.
  expect(await secureStorage.get('session_note_draft_registry')).toBe('["b"]');
});
