/*
 * Runs SessionNoteModel and saveNarrative against a test database and checks what ends up in the
 * note's state, the stored draft and the narrative row. A test usually opens a note, edits or
 * leaves it, and then opens a second model for the same session, so that whatever shows there has
 * to come from storage. Other devices, tabs and accounts are played by writing to the tables or
 * the draft store behind the model's back. All tests share one database, one draft persister and
 * the app's stores, so these are set back before each test. Slow or failing reads are made with
 * spies, and the delays of autosave and of a late draft with fake timers.
 */
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest';
import { catchAlerts } from '../../../../tests/support/alerts';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { installHostBridges } from '../../../../tests/support/hostBridges';
import { OBSERVATION_CODE_IDS } from '../../../config/clinicalIds';
import { SESSION_DATA_ITEMS } from '../../../config/sessionCodes';
import { databaseService } from '../../../database/databaseService';
import { runEncounterServicesCommand } from '../../../ground/platform/commandGate';
import { shellCollaborator } from '../../../ground/platform/shellCollaborators';
import { readReplacedNotes } from '../../../queries/notes/replacedNotes';
import { saveSessionNarrativeObservation } from '../../../queries/notes/sessionNotes';
import { getAssignmentStatusForEncounter } from '../../../queries/sessions/sessions';
import { clearRemovedMark, writeRemovedMark } from '../../../services/accounts/records/accountMarks';
import { sessionNotePersister } from '../../../services/notes/drafts/SessionNotePersister';
import type { SessionNoteDraft } from '../../../services/notes/drafts/sessionNoteDrafts';
import { InterventionTechniquesService } from '../../../services/notes/InterventionTechniquesService';
import { NdtAutoPopulationService } from '../../../services/notes/NdtAutoPopulationService';
import { onlineValidationStatusService } from '../../../services/sessions/validation/OnlineValidationStatusService';
import { syncService } from '../../../services/sync/syncService';
import { sleep } from '../../../shared/time/waiting';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import { useSessionsStore } from '../../../stores/sessions/useSessionsStore';
import { type NoteSources, readNoteForm } from './loadNote';
import { INITIAL_NOTE } from './NoteState';
import { SessionNoteModel } from './SessionNoteModel';
import { saveNarrative } from './saveNarrative';
import { offeredTechniques } from './techniques';

/**
 * Fixtures are addressed by name: clinical.id turns a name such as 'clinician' into the id that
 * stands in the tables.
 */
const clinical = setUpClinicalDb();
installHostBridges({ database: false });

// The persister and the auth store are singletons that outlive a test, so drafts are cleared and
// the user is set anew each time. The push after a mutation is stubbed, so that saving a note
// starts no sync in the middle of a test.
beforeEach(async () => {
  vi.spyOn(syncService, 'pushAfterMutation').mockReturnValue();
  await clinical.reset();
  await sessionNotePersister.clearAllDrafts();
  useAuthStore.setState({ userId: clinical.id('clinician') });
});
// Done here and not at the end of the tests, because a test that fails halfway would otherwise
// leave its frozen timers and spies to the next one.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/**
 * This session comes with a saved narrative, so it opens as a narrative; tests that need the form
 * call removeNarrative first.
 */
const SESSION = 'session-supervision';
const session = (name = SESSION) => useSessionsStore.getState().fetchSessionById(clinical.id(name));
/**
 * Reads the table and not the model, so a test sees what was really stored. The result lists all
 * matching rows: an expected array of one text also proves that a second save has not added a
 * second row.
 */
const narratives = () =>
  clinical.rows(
    'SELECT kvtemr_valuetext AS text FROM msemr_observation WHERE kvt_encounterservice_id = ? AND msemr_code_id = ?',
    clinical.id(SESSION),
    OBSERVATION_CODE_IDS.SessionNarrative,
  );

/**
 * Deletes all observations of the session, not only the one with the narrative's code.
 */
async function removeNarrative() {
  await clinical.rows(
    'DELETE FROM msemr_observation WHERE kvt_encounterservice_id = ?',
    clinical.id(SESSION),
  );
}

/**
 * Builds the model without loading it, for tests that have to set up something between the two
 * steps. The inputs describe a session of the clinician's own, without collected observations or
 * configured templates.
 */
async function makeNote(name?: string): Promise<SessionNoteModel> {
  const shown = await session(name);
  if (!shown) throw new Error("The session can't be shown");
  const inputs = { session: shown, hasCollectedObservations: false, isOwner: true, hasTemplates: false };
  const note = new SessionNoteModel(shown.id, inputs);
  // What is typed in it would be saved seconds later, into the next test.
  onTestFinished(() => note.leave(false));
  return note;
}

/**
 * Each call makes a new model, so a second call for the same session is like coming back to the
 * tab: nothing is carried over in memory from the first one.
 */
async function openNote(name?: string): Promise<SessionNoteModel> {
  const note = await makeNote(name);
  await note.load();
  return note;
}

/**
 * The least that saveNarrative takes: a text without an outline.
 */
const written = (text: string) => ({ text, outline: null, hasParticipants: true });

describe('a note that is being written', () => {
  beforeEach(removeNarrative);

  it('is found again as it was left, also what stood in an open row', async () => {
    const left = await openNote();
    expect(left.state).toMatchObject({ mode: 'noteForm', templateType: 'supervision' });
    left.edit({ barriersAnswer: 'yes', barriersText: 'Noise' });
    // The row is still open and has not been added to the list. Leaving has to turn its text into
    // an activity that is already checked, or the words would be lost with the row.
    left.edit({ inlineEntry: { parentId: 'additionalActivity', text: 'Called the school' } });
    left.leave(true);
    expect((await openNote()).state).toMatchObject({
      barriersAnswer: 'yes',
      barriersText: 'Noise',
      additionalActivities: [{ label: 'Called the school', checked: true }],
    });
  });

  it('shows nobody what another account of the device has typed, and keeps that', async () => {
    const encounterAssignmentId = clinical.id(SESSION);
    // The same session and template as the note below, so the account key alone tells the two
    // drafts apart.
    const theirs = { encounterAssignmentId, templateType: 'supervision', accountKey: 'north~somebody' };
    await sessionNotePersister.saveDraft({ ...theirs, barriersText: 'Theirs' });
    const note = await openNote();
    expect(note.state.barriersText).toBe('');
    note.edit({ barriersText: 'Noise' });
    await note.drafts.flush();
    expect((await openNote()).state.barriersText).toBe('Noise');
    // Read with the other account's key after this account has saved its own draft: were drafts
    // kept by session alone, 'Noise' would have overwritten 'Theirs' by now.
    const kept = await sessionNotePersister.restoreDraft(encounterAssignmentId, theirs.accountKey);
    expect(kept?.barriersText).toBe('Theirs');
  });

  it('counts as unfinished once something is written in its form, and not for a look at it', async () => {
    const counts: number[] = [];
    // Four visits, one after the other. The first two only look and count 0; the third writes and
    // counts 1; the fourth only looks again, but the draft of the third is still there, so the
    // count stays 1.
    for (const edit of [null, null, { barriersText: 'Noise' }, null]) {
      const note = await openNote();
      if (edit) note.edit(edit);
      note.leave(false);
      // leave() returns before its draft is written. Loading the same session waits for that
      // write, so the count that follows is up to date.
      await openNote();
      counts.push(await sessionNotePersister.countUnfinishedNotes());
    }
    expect(counts).toEqual([0, 0, 1, 1]);
  });

  it('is saved before the window closes', async () => {
    const note = await openNote();
    note.edit({ barriersText: 'Noise' });
    note.edit({ inlineEntry: { parentId: 'additionalActivity', text: 'Called the sch' } });
    // If nobody were registered under this name, the optional call would do nothing; the draft
    // expected below shows that it has reached the note.
    await shellCollaborator('sessionNotes')?.saveDrafts();
    expect(await sessionNotePersister.restoreDraft(note.sessionId)).toMatchObject({
      barriersText: 'Noise',
      additionalActivities: [{ label: 'Called the sch' }],
    });
  });

  // Each case is another way to go on while a draft is still on its way to storage. Each must wait
  // for that write, since the note opened afterwards would otherwise read the state before it.
  it.each([
    ['the window closes', async () => shellCollaborator('sessionNotes')?.saveDrafts()],
    ['a template that a sync has brought is shown', (note: SessionNoteModel) => note.reload()],
    ['it is left and opened again', async (note: SessionNoteModel) => note.leave(false)],
    [
      'the window closes after it was left',
      async (note: SessionNoteModel) => {
        // The note is no longer open when the window asks for drafts, yet the write that it began
        // must still be waited for.
        note.leave(false);
        await shellCollaborator('sessionNotes')?.saveDrafts();
      },
    ],
  ])('is waited for while it is being written, when %s', async (_case, act) => {
    const note = await openNote();
    // The real method is taken before the spy replaces it; calling it through the persister inside
    // the mock would run into the spy again.
    const save = sessionNotePersister.saveDraft.bind(sessionNotePersister);
    // Only the first write is held up, for 50 ms; later ones go straight through. That leaves a
    // gap in which a step that does not wait would overtake it.
    vi.spyOn(sessionNotePersister, 'saveDraft').mockImplementationOnce(async (...draft) => {
      await sleep(50);
      return save(...draft);
    });
    note.edit({ barriersText: 'Noise' });
    // Not awaited: the write is to be under way, not finished, when act runs.
    note.drafts.saveInBackground();
    await act(note);
    expect((await openNote()).state.barriersText).toBe('Noise');
  });

  it('is saved two seconds after the last change', async () => {
    const save = vi.spyOn(sessionNotePersister, 'saveDraft');
    // Only these two functions are faked, so the reads that openNote waits for can still finish
    // while the clock stands still.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    const note = await openNote();
    // Time that passes before anything is typed must not count towards the two seconds.
    vi.advanceTimersByTime(1_000);
    note.edit({ barriersText: 'No' });
    vi.advanceTimersByTime(1_999);
    // Typed 1,999 ms after the first edit, one short of its save, and so starts the wait anew.
    // After another 1,999 ms there is still no save; the last millisecond makes it 2,000 since
    // this edit, and the draft holds 'Noise', not 'No'.
    note.edit({ barriersText: 'Noise' });
    vi.advanceTimersByTime(1_999);
    expect(save).not.toHaveBeenCalled();
    vi.advanceTimersByTime(1);
    expect(save).toHaveBeenCalledWith(expect.objectContaining({ barriersText: 'Noise' }), expect.anything());
  });

  it('is saved by itself also when all was typed as soon as the form was shown', async () => {
    const save = vi.spyOn(sessionNotePersister, 'saveDraft');
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    // No time passes between loading and typing here, unlike in the test before: an edit in the
    // very moment after loading must start the wait as well.
    (await openNote()).edit({ barriersText: 'Noise' });
    vi.advanceTimersByTime(3_000);
    expect(save).toHaveBeenCalledWith(expect.objectContaining({ barriersText: 'Noise' }), expect.anything());
  });

  it('keeps its draft and what is typed when the rest of the form can not be read', async () => {
    const left = await openNote();
    // Only the second item is checked, a pattern that a freshly built checklist would not show by
    // chance.
    const checked = left.state.checklistItems.map((item, index) => ({ ...item, checked: index === 1 }));
    left.edit({ barriersText: 'Noise', checklistItems: checked });
    left.leave(false);

    // Fails for the next load only, so the third visit can read the items again.
    vi.spyOn(NdtAutoPopulationService, 'loadAutoPopulatedItems').mockRejectedValueOnce(new Error('no data'));
    const failed = await openNote();
    // The text of the draft is shown although the items can't be read. The empty list means that
    // they are unknown, not that the clinician has none checked.
    expect(failed.state).toMatchObject({ barriersText: 'Noise', checklistItems: [] });
    failed.edit({ settingEvents: 'Slept badly' });
    // This saves a note whose checklist is empty on screen. The draft must take the new text but
    // keep the stored check marks, or one failed read would wipe them out.
    failed.leave(false);

    const { state } = await openNote();
    expect(state).toMatchObject({ barriersText: 'Noise', settingEvents: 'Slept badly' });
    // Compares the marks alone, in their order, since the items themselves are built again on each
    // load.
    expect(state.checklistItems.map((item) => item.checked)).toEqual(checked.map((item) => item.checked));
  });

  it('takes no roles for the people whom its draft holds when they can not be read', async () => {
    const { sessionId, session: shown } = await openNote();
    const fields = [{ dataParts: [SESSION_DATA_ITEMS.participantContacts] }];
    // Holds just what is needed to have the participants read, hence the cast where it is passed
    // on.
    const view = { ...INITIAL_NOTE, templateType: 'supervision', template: { sections: [{ fields }] } };
    // Calls the reader directly and not through a model, so that a rejection reaches the test.
    const participantsWith = async (draft: SessionNoteDraft | null) =>
      (
        await readNoteForm({ sessionId, session: shown, draft } as NoteSources, view as never)
      ).participants?.map(({ name }) => name);
    expect(await participantsWith(null)).toContain('Mia Stone (Learner)');

    // Rejects only queries that name the table of related persons and passes the rest to the real
    // method, which is taken before the spy is set.
    const read = databaseService.executeSql;
    vi.spyOn(databaseService, 'executeSql').mockImplementation((sql, params) =>
      sql.includes('msemr_relatedperson') ? Promise.reject(new Error('timed out')) : read(sql, params),
    );
    // With no draft there is nothing to lose, so the bare role stands in: 'Learner' instead of
    // 'Mia Stone (Learner)'.
    expect(await participantsWith(null)).toContain('Learner');
    const participantEntries = [{ id: 'contact:mother', name: 'Rita Stone (Mother)', checked: true }];
    // Once the draft names a person, falling back to roles could drop her and her check mark. The
    // read has to fail instead, so that the caller can leave the draft's list alone.
    await expect(participantsWith({ encounterAssignmentId: sessionId, participantEntries })).rejects.toThrow(
      'timed out',
    );
  });

  describe('and whose draft is read late', () => {
    const draft = { encounterAssignmentId: '', templateType: 'supervision', barriersText: 'From yesterday' };
    // Resolves the pending read of the draft, so a test decides when the answer comes, or whether
    // it comes at all.
    let answer: (draft: SessionNoteDraft | null) => void;

    // Opens a note whose draft does not arrive within five seconds. load() must then stop waiting
    // and return, with the read still pending.
    async function openWithoutDraft() {
      const note = await makeNote();
      const reading = new Promise<SessionNoteDraft | null>((resolve) => {
        answer = resolve;
      });
      vi.spyOn(sessionNotePersister, 'restoreDraft').mockReturnValueOnce(reading);
      // Set before load() starts, because a timer that was begun on the real clock would not move
      // with the fake one.
      vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
      const loading = note.load();
      // The async form lets promises settle between timers, which is needed when load() sets its
      // timer only after some awaited step.
      await vi.advanceTimersByTimeAsync(5_000);
      // Real time is back before the tests go on, since they wait with vi.waitFor and
      // vi.waitUntil.
      vi.useRealTimers();
      await loading;
      return note;
    }

    it('shows it as long as nobody has typed', async () => {
      const save = vi.spyOn(sessionNotePersister, 'saveDraft');
      const note = await openWithoutDraft();
      // While the draft is unread the form is empty. Saving it now would overwrite yesterday's
      // text with nothing, so this request must not reach the persister.
      note.drafts.saveInBackground();
      expect(save).not.toHaveBeenCalled();
      answer(draft);
      await vi.waitFor(() =>
        expect(note.state).toMatchObject({ barriersText: 'From yesterday', isLoading: false }),
      );
    });

    // In both cases the typed words win: a late answer must not replace them, and a missing one
    // must not keep them from being saved on leaving.
    it.each([
      ['before the note is left', true],
      ['never', false],
    ])('keeps what was typed meanwhile; the answer comes %s', async (_case, isAnswered) => {
      const note = await openWithoutDraft();
      note.edit({ barriersText: 'Typed' });
      if (isAnswered) {
        answer(draft);
        // Waits until the model has dealt with the answer; leaving earlier would test the case of
        // a draft that is still unread.
        await vi.waitUntil(() => !note.drafts.isReadPending);
      }
      note.leave(false);
      // The held-up read was for one call only, so this visit reads the stored draft again.
      expect((await openNote()).state.barriersText).toBe('Typed');
    });
  });
});

describe('saving the narrative', () => {
  beforeEach(removeNarrative);

  it('makes the session ready to submit the first time alone', async () => {
    // The spy replaces the action, so the session itself does not change; only the number of calls
    // counts. The second save replaces the text in the same row and must not mark the session
    // again.
    const markReady = vi.spyOn(useSessionsStore.getState(), 'markReadyToSubmit').mockReturnValue();
    const note = await openNote();
    expect(await saveNarrative(note, written('Went well.'))).toBe(true);
    expect(await saveNarrative(note, written('Went very well.'))).toBe(true);
    expect(await narratives()).toEqual([{ text: 'Went very well.' }]);
    expect(markReady).toHaveBeenCalledTimes(1);
    expect(note.state).toMatchObject({ mode: 'narrativeView', narrativeText: 'Went very well.' });
  });

  it('tells at once that a longer text completes the session', async () => {
    vi.spyOn(onlineValidationStatusService, 'enqueue').mockReturnValue();
    // A text that is too short leaves the session incomplete, with the reason checked below. The
    // longer one has to remove that reason.
    await saveSessionNarrativeObservation(clinical.id(SESSION), 'Short.', null, null);
    const short = await session();
    if (!short) throw new Error("The session can't be shown");
    // The test watches this entry of the store's list, so the session has to be in it before the
    // save.
    useSessionsStore.setState({ sessions: [short] });
    expect(short).toMatchObject({
      status: 'incomplete',
      incompleteReason: expect.stringMatching(/less than/),
    });
    const note = await openNote();
    // Marks the short text as one that the clinician knows; otherwise the save would stop to ask
    // whether it may be replaced.
    note.show({ seenNarrative: 'Short.' });
    // 20 characters ten times over, so 200.
    await saveNarrative(note, written('All went very well. '.repeat(10)));
    const shown = () => useSessionsStore.getState().getSessionById(short.id);
    // The list may be brought up to date only after saveNarrative has returned, hence the wait.
    await vi.waitFor(() => expect(shown()).toMatchObject({ incompleteReason: undefined }));
    useSessionsStore.setState({ sessions: [] });
  });

  // Differs from a session that was never handed in, which is marked only on its first save: here
  // each round sets the status back to 'Failed', and each save must bring it to 'Pending' again.
  it('hands a declined session in again each time', async () => {
    vi.spyOn(onlineValidationStatusService, 'enqueue').mockReturnValue();
    const decline = () => clinical.rows("UPDATE kvt_encounterassignment SET kvt_validationstatus = 'Failed'");
    await decline();
    const note = await openNote();
    for (const text of ['Went well.', 'Went very well.']) {
      await decline();
      expect(await saveNarrative(note, written(text))).toBe(true);
      await vi.waitFor(async () => {
        const row = await getAssignmentStatusForEncounter(note.sessionId);
        expect(row?.validationStatus).toBe('Pending');
      });
    }
  });

  it('leaves a session canceled that another device has canceled meanwhile', async () => {
    const markReady = vi.spyOn(useSessionsStore.getState(), 'markReadyToSubmit').mockReturnValue();
    const note = await openNote();
    // Changes the row behind the open note, whose own session still looks open. The narrative is
    // kept all the same, but marking the session as ready would undo the cancellation, so the save
    // must go by the stored status.
    await clinical.rows(
      "UPDATE kvt_encounterassignment SET statuscode = 'Canceled' WHERE id = ?",
      note.sessionId,
    );
    expect(await saveNarrative(note, written('Went well.'))).toBe(true);
    expect(markReady).not.toHaveBeenCalled();
  });

  it('writes nothing for an account that was removed, and tells nobody', async () => {
    const alerts = catchAlerts();
    const note = await openNote();
    const { accountKey } = note.drafts.owner;
    writeRemovedMark(accountKey);
    expect(await saveNarrative(note, written('Went well.'))).toBe(false);
    // Taken back before the checks, because the mark belongs to the account that the other tests
    // use, too.
    clearRemovedMark(accountKey);
    // No row, no alert, and the form still open: the save gives up in silence.
    expect([await narratives(), alerts.count(), note.state.mode]).toEqual([[], 0, 'noteForm']);
  });

  it('changes nothing once another device has submitted the session', async () => {
    const alerts = catchAlerts();
    const note = await openNote();
    // The model still holds the older session and would allow the save; only a look at the row at
    // the time of saving can refuse it.
    await clinical.rows(
      "UPDATE kvt_encounterassignment SET statuscode = 'Submitted' WHERE id = ?",
      note.sessionId,
    );
    expect(await saveNarrative(note, written('Went well.'))).toBe(false);
    expect(alerts.last()?.message).toBe('Session notes cannot be completed on submitted sessions.');
    expect([await narratives(), note.state.mode]).toEqual([[], 'noteForm']);
  });

  it('changes nothing once another tab has submitted the session, also when that began before the save', async () => {
    const alerts = catchAlerts();
    const note = await openNote();
    // Not awaited: the submission enters the command gate first and stays there for 20 ms, while
    // the save is called at once. The save must wait its turn and only then read the status, or it
    // would still find the session open.
    const submit = runEncounterServicesCommand(async () => {
      await sleep(20);
      await clinical.rows(
        "UPDATE kvt_encounterassignment SET statuscode = 'Submitted' WHERE id = ?",
        note.sessionId,
      );
    });
    expect(await saveNarrative(note, written('Went well.'))).toBe(false);
    await submit;
    expect(alerts.last()?.message).toBe('Session notes cannot be completed on submitted sessions.');
    expect(await narratives()).toEqual([]);
  });

  it('keeps the form when the database refuses', async () => {
    const alerts = catchAlerts();
    const note = await openNote();
    // Fails one transaction, so nothing is stored. The note must not change to the narrative view
    // before the write has succeeded.
    vi.spyOn(databaseService, 'transaction').mockRejectedValueOnce(new Error('disk full'));
    expect(await saveNarrative(note, written('Went well.'))).toBe(false);
    expect(alerts.last()?.title).toBe('Save Failed');
    expect(note.state.mode).toBe('noteForm');
  });
});

describe('saving over a narrative that another device has saved meanwhile', () => {
  beforeEach(removeNarrative);
  // Writes the row directly, so the open note learns nothing of it until it saves.
  const saveElsewhere = (text: string) =>
    saveSessionNarrativeObservation(clinical.id(SESSION), text, null, null);

  // Each row gives the button, what saveNarrative returns, the text then stored and the mode then
  // shown. What was typed in the form stays in the state with either answer.
  it.each([
    ['Keep Editing', false, 'From elsewhere.', 'noteForm'],
    ['Replace', true, 'Went well.', 'narrativeView'],
  ])('asks first: "%s"', async (answer, isSaved, text, mode) => {
    const alerts = catchAlerts();
    const note = await openNote();
    note.edit({ barriersText: 'Noise' });
    await saveElsewhere('From elsewhere.');
    // Not awaited, since the promise settles only once a button is pressed.
    const saving = saveNarrative(note, written('Went well.'));
    await vi.waitUntil(() => alerts.count() > 0);
    expect(alerts.last()).toMatchObject({
      title: 'Replace Session Note?',
      message: expect.stringContaining('“From elsewhere.”'),
      buttons: ['Keep Editing', 'Replace'],
    });
    // Nothing may be written while the question is open.
    expect(await narratives()).toEqual([{ text: 'From elsewhere.' }]);
    await alerts.press(answer);
    expect(await saving).toBe(isSaved);
    expect(await narratives()).toEqual([{ text }]);
    expect(note.state).toMatchObject({ mode, barriersText: 'Noise' });
  });

  it('quotes that text from where it differs: all notes of one form begin alike', async () => {
    const alerts = catchAlerts();
    // 25 characters ten times over: 250 that both texts share. A quote from the beginning would
    // show nothing but these.
    const start = 'Participants: Mia Stone. '.repeat(10);
    const note = await openNote();
    await saveElsewhere(`${start}\nSummary: Mia asked for a break. ${'She waited. '.repeat(20)}`);
    const saving = saveNarrative(note, written(`${start}\nSummary: Not finished.`));
    await vi.waitUntil(() => alerts.count() > 0);
    // The texts part after 'Summary: ', at 'Mia' against 'Not', so the quote starts there with an
    // ellipsis. It is also cut at the end: 'She waited. ' has 12 characters, so at most 11 of a
    // broken repetition may follow the whole ones.
    expect(alerts.last()?.message).toMatch(/ It says “…Mia asked for a break\. (She waited\. )+.{0,11}…”\n/);
    await alerts.press('Keep Editing');
    expect(await saving).toBe(false);
  });

  it('asks also when a sync brings that one while this one is being saved', async () => {
    const alerts = catchAlerts();
    const note = await openNote();
    await saveElsewhere('Seen.');
    note.show({ seenNarrative: 'Seen.' });
    // Carries the promise out of the callback without waiting for it there: the transaction would
    // hang if it waited for a save that itself waits for the transaction.
    const saving: Promise<boolean>[] = [];
    await databaseService.transaction(async (tx) => {
      saving.push(saveNarrative(note, written('Went well.')));
      // Whatever the save can read before the sync has written.
      for (let turn = 0; turn < 50; turn += 1) await new Promise((resolve) => setImmediate(resolve));
      // By now the save may have read 'Seen.', which it could replace without asking. It has to
      // compare again when its own turn to write comes, and then finds a text that the clinician
      // has not seen.
      await tx.executeSql(
        "UPDATE msemr_observation SET kvtemr_valuetext = 'From elsewhere.' WHERE kvtemr_valuetext = 'Seen.'",
      );
    });
    await vi.waitUntil(() => alerts.count() > 0);
    await alerts.press('Keep Editing');
    expect(await saving[0]).toBe(false);
    expect(await narratives()).toEqual([{ text: 'From elsewhere.' }]);
  });

  // Line ends, repeated spaces and spaces at the end don't count as a difference. The first stored
  // text thus equals the new one, the second equals 'First.\nSecond.' that this note saved before,
  // and the third counts as no text at all.
  it.each([
    ['is the same', 'Went  well.\r\nVery well. ', 'Went well.\nVery well.'],
    ['is the own one, as the server has sent it back', 'First.\r\nSecond. ', 'Went well.'],
    ['is empty', ' \n', 'Went well.'],
  ])('asks nothing when that text %s', async (_case, stored, text) => {
    const alerts = catchAlerts();
    const note = await openNote();
    await saveNarrative(note, written('First.\nSecond.'));
    await saveElsewhere(stored);
    expect(await saveNarrative(note, written(text))).toBe(true);
    // One row with exactly the new text: equal but for its spaces is reason enough not to ask, yet
    // the text is still written as given.
    expect([await narratives(), alerts.count()]).toEqual([[{ text }], 0]);
  });
});

it('shows what was saved, whatever an older draft on this device says', async () => {
  const saved = (await session())?.narrativeText;
  await sessionNotePersister.saveDraft({
    encounterAssignmentId: clinical.id(SESSION),
    templateType: 'supervision',
    narrative: 'An older text',
  });
  const note = await openNote();
  expect(note.state).toMatchObject({ mode: 'narrativeView', narrativeText: saved });
});

// A form in which something was typed is kept as a replaced note, in words; an untouched one
// leaves nothing behind.
it.each([
  ['typed', { barriersAnswer: 'yes', barriersText: 'Noise' }, ['Barriers to treatment: Noise.']],
  ['only looked at', {}, []],
] as const)(
  'keeps a form that was %s, once another note was saved for the session',
  async (_case, edit, kept) => {
    await removeNarrative();
    const left = await openNote();
    left.edit(edit);
    left.leave(false);
    await saveSessionNarrativeObservation(clinical.id(SESSION), 'From elsewhere.', null, null);
    // The second visit must neither keep the form a second time nor bring it back.
    for (const _visit of ['first', 'second']) {
      expect((await openNote()).state).toMatchObject({ mode: 'narrativeView', barriersText: '' });
      const texts = await readReplacedNotes(clinical.id(SESSION));
      expect(texts).toEqual(kept.map((words) => expect.stringContaining(words)));
    }
    // The next case expects an empty list for the same session, so what this one has kept must be
    // gone.
    await clinical.rows('DELETE FROM AppLocalVariable');
  },
);

it('keeps the words of its review, too', async () => {
  await removeNarrative();
  const left = await openNote();
  left.edit({ barriersAnswer: 'yes', barriersText: 'Noise' });
  left.leave(false);
  const built = 'Barriers to treatment: Noise.';
  // The clinician added a paragraph to the built text in the review. What is kept must end with
  // that paragraph; building the text again from the form alone would lose it.
  const typed = [{ index: 0, title: null, built, text: `${built}\n\nMia went home early.` }];
  await sessionNotePersister.saveReviewDraft(left.sessionId, typed);
  await saveSessionNarrativeObservation(left.sessionId, 'From elsewhere.', null, null);
  await openNote();
  const [kept] = await readReplacedNotes(left.sessionId);
  expect(kept).toMatch(/Noise\.\n\nMia went home early\.$/);
  // Once its words are kept, the review draft has to go, or it would turn up again in a later
  // review.
  expect(await sessionNotePersister.restoreReviewDraft(left.sessionId)).toBeNull();
  await clinical.rows('DELETE FROM AppLocalVariable');
});

describe('a narrative that was saved on another device', () => {
  const inputs = { hasCollectedObservations: false, isOwner: true, hasTemplates: false };

  // Opens a note, lets the test prepare it, and then passes in the session with a new narrative,
  // as the screen would after a sync. With isWritten the narrative of the fixture stays, so the
  // note opens as a narrative and not as a form.
  async function openAnd(prepare: (note: SessionNoteModel) => void, isWritten = false) {
    if (!isWritten) await removeNarrative();
    const note = await openNote();
    prepare(note);
    const shown = { ...note.session, narrativeText: 'From elsewhere.' };
    await note.changeInputs({ ...inputs, session: shown });
    return note;
  }

  it('takes the place of a form that nobody has touched', async () => {
    const note = await openAnd(() => {});
    expect(note.state).toMatchObject({ mode: 'narrativeView', narrativeText: 'From elsewhere.' });
  });

  it('leaves a form that is being written, also when that was earlier', async () => {
    // edit is taken off the note and called alone, as is show further down, so both must work
    // without their object.
    const note = await openAnd(({ edit }) => edit({ barriersText: 'Noise' }));
    expect(note.state).toMatchObject({ mode: 'noteForm', barriersText: 'Noise' });
    note.leave(false);
    // Nobody types during this visit; the draft of the last one alone must make the form count as
    // being written.
    const again = await openAnd(() => {});
    expect(again.state).toMatchObject({ mode: 'noteForm', barriersText: 'Noise' });
  });

  it('is shown once the sheet over the older one is closed', async () => {
    const sheet = { tabId: '', boxes: [], purpose: 'edit', typedDraft: [] } as const;
    // An open sheet holds the new narrative back, since replacing the text beneath it would pull
    // the ground from under what is being edited.
    const note = await openAnd(({ show }) => show({ sheet, responses: { goal: 'older' } }), true);
    expect(note.state.narrativeText).not.toBe('From elsewhere.');
    note.show({ sheet: null });
    // Closing the sheet does not by itself bring in the inputs that were held back; catchUp does.
    // The responses that belong to the older note go with it.
    await note.catchUp();
    expect(note.state).toMatchObject({ narrativeText: 'From elsewhere.', responses: {} });
  });

  it.each([
    ['submitted', 'readOnly'],
    ['canceled', 'canceled'],
  ] as const)(
    'can not be changed here once the session is %s, until it is given back',
    async (status, mode) => {
      const note = await openNote();
      const open = note.session;
      expect(note.state.mode).toBe('narrativeView');
      await note.changeInputs({ ...inputs, session: { ...open, status } });
      expect(note.state.mode).toBe(mode);
      // The mode must follow the session in both directions: the same open session as before leads
      // back to the narrative view.
      await note.changeInputs({ ...inputs, session: open });
      expect(note.state.mode).toBe('narrativeView');
    },
  );
});

it('keeps what was typed right before the session was canceled, for when it is given back', async () => {
  await removeNarrative();
  const note = await openNote();
  const inputs = { hasCollectedObservations: false, isOwner: true, hasTemplates: false };
  const open = note.session;
  // The cancellation follows at once, well before the two seconds of autosave are over, so the
  // change of inputs itself must not lose the text.
  note.edit({ barriersText: 'Noise' });
  await note.changeInputs({ ...inputs, session: { ...open, status: 'canceled' } });
  expect(note.state.mode).toBe('canceled');
  await note.changeInputs({ ...inputs, session: open });
  expect(note.state).toMatchObject({ mode: 'noteForm', barriersText: 'Noise' });
});

it('offers the techniques of its targets, whatever letters their ids are written in', async () => {
  vi.spyOn(InterventionTechniquesService, 'loadTechniques').mockResolvedValue([
    { id: 'ab-1', name: 'Prompting', code: null },
    { id: 'ab-2', name: 'Shaping', code: null },
  ]);
  // The target names 'AB-1' and the list has 'ab-1': compared exactly, nothing would be offered.
  // 'ab-2' is on no target and is left out.
  vi.spyOn(InterventionTechniquesService, 'getSelectedForEncounter').mockResolvedValue(['AB-1']);
  const note = await openNote('session-ready');
  expect(offeredTechniques(note.state)).toEqual([{ id: 'ab-1', name: 'Prompting', checked: true }]);
});

it('follows a session whose day comes or that is canceled while no form is shown', async () => {
  const shown = await session();
  if (!shown) throw new Error("The session can't be shown");
  // Without its narrative the session can show a form; with it the note would open as a narrative.
  const { narrativeText: _text, ...unwritten } = shown;
  const inputs = { hasCollectedObservations: false, isOwner: true, hasTemplates: false };
  // A start far in the future, so that there is nothing to write yet and the mode is 'empty'.
  const later = { ...unwritten, startDate: '2999-01-01T10:00:00Z' };
  const note = new SessionNoteModel(shown.id, { ...inputs, session: later });
  await note.load();
  expect(note.state.mode).toBe('empty');
  await note.changeInputs({ ...inputs, session: unwritten });
  expect(note.state.mode).toBe('noteForm');
  await note.changeInputs({ ...inputs, session: { ...unwritten, status: 'canceled' } });
  expect(note.state.mode).toBe('canceled');
});

it('follows a session that ends and is changed once more right afterwards', async () => {
  const treatment = await session('session-ready');
  if (!treatment) throw new Error("The session can't be shown");
  const { narrativeText: _text, ...unwritten } = treatment;
  const inputs = { hasCollectedObservations: true, isOwner: true, hasTemplates: false };
  const running = { ...inputs, session: { ...unwritten, status: 'in-progress' as const } };
  const note = new SessionNoteModel(treatment.id, running);
  await note.load();
  expect(note.state.mode).toBe('empty');
  const ended = { ...inputs, session: { ...unwritten, status: 'incomplete' as const } };
  // The second change arrives while the first is still being worked on. It differs only in the
  // validation status, so a model that compared it with the first alone, or dropped the load under
  // way, would stay at 'empty'.
  await Promise.all([
    note.changeInputs(ended),
    note.changeInputs({ ...ended, session: { ...ended.session, validationStatus: 'Pending' } }),
  ]);
  expect(note.state.mode).toBe('noteForm');
});
