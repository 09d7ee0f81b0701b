/*
 * Checks which drafts SessionNotePersister removes once their session is submitted: at a sign-out,
 * when too many sessions have drafts and when the storage is full. Open sessions, text of other
 * accounts and text that was typed but never saved have to survive. The drafts go through
 * secureStorage, so a second persister sees what was really written, without what waits in the
 * memory of the first.
 */
import { expect, test, vi } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { installHostBridges } from '../../../../tests/support/hostBridges';
import { secureStorage } from '../../../ground/storage/secureStorage';
import { MAX_SESSIONS_WITH_DRAFTS } from './findOutdatedDrafts';
import { SessionNotePersister } from './SessionNotePersister';

const clinical = setUpClinicalDb();
installHostBridges({ database: false });

test('of a submitted session nothing stays after a sign-out but what somebody else has typed', async () => {
  const [submitted, open] = [clinical.id('session-submitted'), clinical.id('session-ready')];
  const persister = new SessionNotePersister();
  // Saves a draft for both sessions, clears as a sign-out does and tells which are left, the open
  // session first. Without an account key the submitted one belongs to the open account.
  const left = async (accountKey?: string) => {
    await persister.saveDraft({ encounterAssignmentId: open, narrative: 'Text' });
    await persister.saveDraft({ encounterAssignmentId: submitted, narrative: 'Text', accountKey });
    await persister.clearSubmittedDrafts();
    return [await persister.hasDraft(open), await persister.hasDraft(submitted, accountKey)];
  };
  expect(await left()).toEqual([true, false]);
  // The clearing removes drafts of the open account and those without an owner, so somebody else's
  // text stays.
  expect(await left('north~somebody')).toEqual([true, true]);

  const theirs = { encounterAssignmentId: submitted, accountKey: 'north~somebody' };
  // Now one entry holds drafts of two accounts: the next call adds the user's own and clears it,
  // and theirs must come through.
  await persister.saveDraft({ ...theirs, narrative: 'Half', isUnfinished: true });
  expect(await left()).toEqual([true, false]);
  expect(await persister.hasDraft(submitted, theirs.accountKey)).toBe(true);
});

test('what was typed here and never saved stays when the session was submitted from another device', async () => {
  const typed = [clinical.id('session-submitted'), clinical.id('session-waits-for-signature')] as const;
  const saved = clinical.id('session-week-1');
  const persister = new SessionNotePersister();
  // The text differs from what was built, so this review entry holds an edit.
  const edited = [{ index: 0, title: null, built: 'Text', text: 'Edited' }];
  await persister.saveDraft({ encounterAssignmentId: typed[0], narrative: 'Text', isUnfinished: true });
  await persister.saveReviewDraft(typed[1], edited);
  // Not marked as unfinished, so it shows that the clearing does remove something.
  await persister.saveDraft({ encounterAssignmentId: saved, narrative: 'Text' });
  await persister.clearSubmittedDrafts();
  expect(await persister.restoreDraft(typed[0])).toMatchObject({ narrative: 'Text' });
  expect(await persister.restoreReviewDraft(typed[1])).toEqual(edited);
  expect(await persister.hasDraft(saved)).toBe(false);
  // Removes the two drafts that the clearing had to leave.
  await persister.clearAllDrafts();
});

test('the oldest drafts of submitted sessions make room for new ones', async () => {
  const [submitted, open] = [clinical.id('session-submitted'), clinical.id('session-ready')];
  const persister = new SessionNotePersister();
  for (const id of [open, submitted]) {
    await persister.saveDraft({ encounterAssignmentId: id, narrative: 'Text' });
  }
  // With the two real sessions the registry holds exactly the maximum. The random ids have no
  // drafts behind them.
  const others = Array.from({ length: MAX_SESSIONS_WITH_DRAFTS - 2 }, () => crypto.randomUUID());
  const store = (ids: string[]) => secureStorage.set('session_note_draft_registry', JSON.stringify(ids));
  await store([open, submitted, ...others]);
  // This session is already registered, so saving it again makes no room and the submitted draft
  // stays.
  await persister.saveDraft({ encounterAssignmentId: open, narrative: 'Text' });
  expect(await persister.hasDraft(submitted)).toBe(true);

  // One session more than the maximum. Room is made in the background after the save has returned,
  // hence the waiting below.
  await persister.saveDraft({ encounterAssignmentId: crypto.randomUUID(), narrative: 'New' });
  await vi.waitFor(async () => expect(await persister.hasDraft(submitted)).toBe(false));
  expect(await persister.hasDraft(open)).toBe(true);
});

test('long notes of submitted sessions make room for a new one as soon as the storage is full', async () => {
  const [submitted, open] = [clinical.id('session-submitted'), clinical.id('session-ready')];
  const persister = new SessionNotePersister();
  await persister.clearAllDrafts();
  await persister.saveDraft({ encounterAssignmentId: submitted, narrative: 'Text' });
  // Bound before the spy takes its place; otherwise the mock would call itself.
  const write = secureStorage.set.bind(secureStorage);
  vi.spyOn(secureStorage, 'set').mockImplementation(async (key, value) => {
    // The storage plays full for the open session's entry as long as the submitted one has a
    // draft, so the new note can be written only after that draft has gone.
    const isFull = key.endsWith(open) && (await persister.hasDraft(submitted));
    if (isFull) throw new DOMException('full', 'QuotaExceededError');
    await write(key, value);
  });
  await persister.saveDraft({ encounterAssignmentId: open, narrative: 'New' });
  // A fresh persister has no waiting drafts, so the text it finds must have reached the storage.
  const stored = async () => (await new SessionNotePersister().restoreDraft(open))?.narrative;
  await vi.waitFor(async () => expect(await stored()).toBe('New'));
});
