// @vitest-environment jsdom
import { NavigationContext } from '@react-navigation/native';
import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { catchAlerts } from '../../../tests/support/alerts';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { installHostBridges } from '../../../tests/support/hostBridges';
import { databaseService } from '../../database/databaseService';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import type { FeatureFlag } from '../../ground/flags/featureFlags';
import { keepReplacedNote } from '../../queries/notes/replacedNotes';
import { saveSessionNarrativeObservation } from '../../queries/notes/sessionNotes';
import { sessionNotePersister } from '../../services/notes/drafts/SessionNotePersister';
import { NdtAutoPopulationService } from '../../services/notes/NdtAutoPopulationService';
import { isTarget } from '../../services/observations/TargetListItem';
import type { Session } from '../../services/sessions/list/Session';
import { syncService } from '../../services/sync/syncService';
import { sleep } from '../../shared/time/waiting';
import { useAuthStore } from '../../stores/auth/useAuthStore';
import { useDataCollectionStore } from '../../stores/observations/useDataCollectionStore';
import { useSessionsStore } from '../../stores/sessions/useSessionsStore';
import { SessionNoteTab } from './SessionNoteTab';
import type { SessionNoteTabProps } from './SessionNoteTabProps';

const clinical = setUpClinicalDb();
installHostBridges({ database: false });
const METRICS = {
  frame: { x: 0, y: 0, width: 480, height: 800 },
  insets: { top: 0, left: 0, right: 0, bottom: 0 },
};

// Puts each test on the same footing. The two spies keep a saved note from starting a push or
// marking the session, and the drafts are cleared because text typed in one test would otherwise
// turn up in the next review of the same session.
beforeEach(async () => {
  vi.spyOn(syncService, 'pushAfterMutation').mockReturnValue();
  vi.spyOn(useSessionsStore.getState(), 'markReadyToSubmit').mockReturnValue();
  await clinical.reset();
  await sessionNotePersister.clearAllDrafts();
  useAuthStore.setState({ userId: clinical.id('clinician') });
});
// Unmounts first, while the spies and a possibly faked clock are still in place, and then gives
// both back.
afterEach(() => {
  cleanup();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** As if its note was never written. */
async function unwrittenSession(name: string): Promise<Session> {
  // The observations go before the session is fetched, so the session that the test receives is
  // read without them.
  await clinical.rows('DELETE FROM msemr_observation WHERE kvt_encounterservice_id = ?', clinical.id(name));
  const session = await useSessionsStore.getState().fetchSessionById(clinical.id(name));
  if (!session) throw new Error(`There is no session "${name}"`);
  return session;
}

/**
 * The extra props are spread last, so a test can add to the defaults or override them.
 */
const tab = (session: Session, props: Partial<SessionNoteTabProps> = {}) => (
  <SafeAreaProvider initialMetrics={METRICS}>
    <SessionNoteTab encounterAssignmentId={session.id} session={session} {...props} />
  </SafeAreaProvider>
);

function switchOn(wanted: FeatureFlag): void {
  // The original is bound before the spy takes its place. Looking it up inside the mock would find
  // the mock itself and recurse without end. Flags other than the wanted one keep their real
  // value.
  const isEnabled = featureFlagService.isEnabled.bind(featureFlagService);
  vi.spyOn(featureFlagService, 'isEnabled').mockImplementation((flag) => flag === wanted || isEnabled(flag));
}

/** Of a screen that other ones can cover. */
function fakeNavigation() {
  // The event name is ignored, so a turn calls the listeners for focus and for blur alike. The
  // flag changes before they run, because a listener may ask isFocused to learn which of the two
  // has happened.
  let isFocused = true;
  const listeners = new Set<() => void>();
  const navigation = {
    isFocused: () => isFocused,
    addListener(_event: string, listener: () => void) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
  const turn = (isInFront: boolean) =>
    act(() => {
      isFocused = isInFront;
      for (const listener of listeners) listener();
    });
  // The cast is needed because just the two members used here are imitated, not a whole navigation
  // object.
  return { navigation: navigation as never, turn };
}

type Tab = ReturnType<typeof within>;

/**
 * Throws when no element has the label, or more than one. Since the labels include "selected" or
 * "not selected", a press also checks the state before it.
 */
const press = (label: string) => fireEvent.click(screen.getByLabelText(label));
const type = (label: string, text: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value: text } });

it('turns what was ticked into a narrative, and shows it once it is saved', async () => {
  const session = await unwrittenSession('session-supervision');
  const editNarrativeRef = { current: null };
  const onNarrativeSaved = vi.fn();
  render(tab(session, { editNarrativeRef, onNarrativeSaved }));
  await screen.findByTestId('session-note-ndt-scroll');
  // These labels end in "not selected", so the test also proves that the form starts unticked.
  press('Trained behavior technician, not selected');
  press('Modeled intervention techniques, not selected');
  press('No barriers identified');
  press('Review Session Note');

  const text = await screen.findByLabelText<HTMLTextAreaElement>('Session narrative text');
  // Each kind of answer becomes a paragraph of its own, with an empty line between them.
  expect(text.value).toBe(
    [
      'Session Participants: BCBA and Learner.',
      'Trained behavior technician: modeled intervention techniques.',
      "No barriers to treatment were identified during today's session.",
    ].join('\n\n'),
  );
  // The generated text is merely a proposal: what is typed over it is what gets saved and shown.
  type('Session narrative text', 'All went well.');
  press('Save Session Note');
  await waitFor(() => expect(onNarrativeSaved).toHaveBeenCalledTimes(1));
  screen.getByText('All went well.');
  // With a saved narrative the tab has put its edit function into the ref, through which its
  // parent can open the editor.
  expect(editNarrativeRef.current).toBeInstanceOf(Function);
  expect(screen.queryByTestId('narrative-modal-sheet')).toBeNull();
});

// The form is rendered with the behaviors first, and their rows are deleted afterwards. The
// narrative must follow the stored data and not what the form has shown.
it('tells nothing in the narrative that a sync has taken out of the session right before its review', async () => {
  const id = clinical.id('session-ready');
  await clinical.rows('DELETE FROM msemr_observation WHERE id = ?', clinical.id('session-ready-note'));
  const session = await useSessionsStore.getState().fetchSessionById(id);
  if (!session) throw new Error('The session is missing');
  await useDataCollectionStore.getState().loadTargetsForSession(id);
  render(tab(session, { hasCollectedObservations: true }));
  await screen.findAllByText('Throwing things');
  const behaviors = useDataCollectionStore
    .getState()
    .listItems.filter(isTarget)
    .filter(({ type }) => type === 'behavior');
  // Removes the observations of each behavior target and leaves those of the skill targets, so the
  // review still has something to tell.
  for (const { id: behaviorId } of behaviors) {
    await clinical.rows('DELETE FROM msemr_observation WHERE kvt_target_id = ?', behaviorId);
  }
  // The reload isn't awaited: Review is pressed while it may still be under way, which is the
  // moment this test is about.
  act(() => void useDataCollectionStore.getState().loadTargetsForSession(id, null, 'sync_refresh'));
  press('Review Session Note');
  const text = await screen.findByLabelText<HTMLTextAreaElement>('Session narrative text');
  // Shows that a narrative was really generated. Without this, an empty text would pass the next
  // check as well.
  expect(text.value).toContain('skill acquisition targets were addressed');
  expect(text.value).not.toContain('Throwing things');
});

it('tells what a review lacks, and leaves the form where it is', async () => {
  const alerts = catchAlerts();
  switchOn('enableSessionNotesFromTemplates');
  render(tab(await unwrittenSession('session-supervision')));
  const review = await screen.findByLabelText('Review Session Note');
  // fireEvent.click doesn't move the focus as a real click would, so the button is focused by
  // hand. The check after the alert needs it there.
  review.focus();
  fireEvent.click(review);
  expect(alerts.last()).toMatchObject({ title: 'Complete required fields', buttons: ['OK'] });
  await alerts.press('OK');
  expect(document.activeElement).toBe(review);
  expect(screen.queryByTestId('narrative-modal-sheet')).toBeNull();
});

it('offers the note of tomorrow’s session as soon as it is tomorrow', async () => {
  // The clock starts at 22:00 on 11 March, as months count from zero. Just Date and the intervals
  // are faked; setTimeout stays real, so that waiting in the test still works.
  vi.useFakeTimers({ toFake: ['Date', 'setInterval', 'clearInterval'], now: new Date(2026, 2, 11, 22) });
  // Built from local time like the clock, so the session is at 10:00 on the next local day in
  // whatever time zone the test runs.
  const startDate = new Date(2026, 2, 12, 10).toISOString();
  render(tab({ ...(await unwrittenSession('session-supervision')), startDate }));
  await screen.findByText('Session notes cannot be completed until the day of the session.');
  // Three hours on it is 01:00 on 12 March. The session itself is still nine hours away: the day
  // counts, not the hour.
  act(() => void vi.advanceTimersByTime(3 * 3_600_000));
  await screen.findByTestId('session-note-ndt-scroll');
});

it('lists what happened elsewhere on the day when people come back to the note', async () => {
  const session = await unwrittenSession('session-supervision');
  // The real answer is the base of the mocked ones, so they have the full shape and differ in the
  // created targets alone.
  const none = await NdtAutoPopulationService.loadAutoPopulatedItems(session.id);
  const read = vi
    .spyOn(NdtAutoPopulationService, 'loadAutoPopulatedItems')
    .mockResolvedValue({ ...none, createdSkillTargets: [] });
  const { navigation, turn } = fakeNavigation();
  render(<NavigationContext.Provider value={navigation}>{tab(session)}</NavigationContext.Provider>);
  await screen.findByTestId('session-note-ndt-scroll');
  // Ticked while there are no created targets, which gives the free detail field. The target that
  // turns up later must still be listed.
  press("Created targets in Mia's care plan, not selected");
  screen.getByLabelText("Created targets in Mia's care plan detail");
  turn(false);
  const created = { id: 'new', label: 'Names animals', checked: false } as const;
  // Changed while the screen is covered. The new answer can therefore only show through a read
  // that follows the return.
  read.mockResolvedValue({ ...none, createdSkillTargets: [created] });
  turn(true);
  // Waits for the row to appear and then presses it by its own label, which ticks it.
  press((await screen.findByLabelText('Names animals, not selected')).ariaLabel ?? '');
  // Leaves and returns once more. The mock still answers with checked false, so the row stays
  // ticked only if the new read doesn't overwrite the choice.
  turn(false);
  turn(true);
  // Gives a read started by the return a chance to settle. Without it, the next line could pass
  // before the answer has had any effect.
  await act(() => sleep(0));
  screen.getByLabelText('Names animals, selected');
});

it('asks before typed text is discarded, and finds it in the next review', async () => {
  const alerts = catchAlerts();
  const session = await unwrittenSession('session-supervision');
  const { unmount } = render(tab(session));
  fireEvent.click(await screen.findByLabelText('Review Session Note'));
  await screen.findByLabelText('Session narrative text');
  type('Session narrative text', 'Half a sentence');
  press('Cancel');
  // Neither button is pressed. The tab is unmounted with the question open, so the text was not
  // given up and must come back from the draft.
  expect(alerts.last()).toMatchObject({ title: 'Discard Changes?', buttons: ['Keep Editing', 'Discard'] });
  unmount();

  render(tab(session));
  fireEvent.click(await screen.findByLabelText('Review Session Note'));
  // Looks for the value in the field: a newly generated narrative would fail here.
  await screen.findByDisplayValue('Half a sentence');
});

it('keeps the row for another activity open while the form scrolls to it', async () => {
  render(tab(await unwrittenSession('session-supervision')));
  const form = await screen.findByTestId('session-note-ndt-scroll');
  press('Additional activity');
  // The scroll comes while the row is open and still empty. If it closed the row, the typing below
  // would find no input.
  fireEvent.scroll(form);
  type('Additional activity input', 'Called the school');
  // Leaving the field is what turns the text into a ticked row.
  act(() => screen.getByLabelText('Additional activity input').blur());
  await screen.findByLabelText('Called the school, selected');
});

it('finds what was typed over a saved narrative again', async () => {
  const session = await useSessionsStore.getState().fetchSessionById(clinical.id('session-supervision'));
  if (!session) throw new Error('The session is missing');
  const editNarrativeRef: { current: (() => void) | null } = { current: null };
  // The tab fills the ref by itself some time after rendering, so it is awaited before the editor
  // is opened.
  const openEdit = async () => {
    await waitFor(() => expect(editNarrativeRef.current).not.toBeNull());
    editNarrativeRef.current?.();
    return screen.findByLabelText<HTMLTextAreaElement>('Session narrative text');
  };
  const { unmount } = render(tab(session, { editNarrativeRef }));
  // Without a draft, the editor starts from the saved text.
  expect((await openEdit()).value).toBe(session.narrativeText);
  type('Session narrative text', 'Half a sentence');
  unmount();
  render(tab(session, { editNarrativeRef }));
  expect((await openEdit()).value).toBe('Half a sentence');
  cleanup();
  // The same session with another saved text: the draft was typed over the older one, so it must
  // give way to the newer narrative.
  render(tab({ ...session, narrativeText: 'Saved elsewhere.' }, { editNarrativeRef }));
  expect((await openEdit()).value).toBe('Saved elsewhere.');
});

it('asks before an edit takes the place of what another device has saved, and keeps what is typed', async () => {
  const alerts = catchAlerts();
  const session = await useSessionsStore.getState().fetchSessionById(clinical.id('session-supervision'));
  if (!session) throw new Error('The session is missing');
  const editNarrativeRef: { current: (() => void) | null } = { current: null };
  const onNarrativeSaved = vi.fn();
  render(tab(session, { editNarrativeRef, onNarrativeSaved }));
  // Goes through a whole edit as the parent would start it. It doesn't wait for the save, because
  // one of the cases below is stopped by a question.
  const saveEdited = async (text: string) => {
    await waitFor(() => expect(editNarrativeRef.current).not.toBeNull());
    editNarrativeRef.current?.();
    await screen.findByLabelText('Session narrative text');
    type('Session narrative text', text);
    press('Save Session Note');
  };
  // Two edits in a row. The second replaces what this tab has just saved itself, which must not be
  // taken for a change from another device. The call count shows that the first is done before the
  // second begins.
  for (const [index, text] of ['Went well.', 'Went very well.'].entries()) {
    await saveEdited(text);
    await waitFor(() => expect(onNarrativeSaved).toHaveBeenCalledTimes(index + 1));
  }
  expect(alerts.count()).toBe(0);

  // Writes through the query, past the tab, so the store holds a text that the open editor has
  // never seen.
  await saveSessionNarrativeObservation(session.id, 'From elsewhere.', null, null);
  await saveEdited('Went badly.');
  await alerts.press('Keep Editing');
  // The button has to be enabled again before it is pressed a second time; a press on a disabled
  // one would do nothing.
  await waitFor(() => expect(screen.getByLabelText('Save Session Note')).toHaveProperty('disabled', false));
  screen.getByDisplayValue('Went badly.');
  press('Save Session Note');
  await alerts.press('Replace');
  // Two saves came from the loop, and the third is the confirmed one. The attempt that ended with
  // Keep Editing must not have counted.
  await waitFor(() => expect(onNarrativeSaved).toHaveBeenCalledTimes(3));
  screen.getByText('Went badly.');
});

it('edits a long note, of whose outline only the titles could be stored, part by part', async () => {
  switchOn('enableBrevanNoteTemplates');
  const session = await useSessionsStore.getState().fetchSessionById(clinical.id('session-supervision'));
  if (!session) throw new Error('The session is missing');
  // The parts are separated by empty lines, and each begins with its title and a colon. The editor
  // has to cut the text at these titles: "People:\nAda" becomes the field "People" with "Ada".
  const narrativeText = 'People:\nAda\n\nSession Summary:\nWent well.\n\nPlan:\nShapes';
  const titles = ['People', 'Session Summary', 'Plan'];
  // The fields are empty, so the outline gives the titles and their order while the words must
  // come from the narrative text.
  const outline = titles.map((title) => ({ i: title, title, fields: [] }));
  const editNarrativeRef: { current: (() => void) | null } = { current: null };
  render(
    tab({ ...session, narrativeText, narrativeJson: JSON.stringify({ outline }) }, { editNarrativeRef }),
  );
  await waitFor(() => expect(editNarrativeRef.current).not.toBeNull());
  editNarrativeRef.current?.();
  await screen.findByLabelText('Plan narrative text');
  const texts = titles.map((title) => screen.getByLabelText<HTMLTextAreaElement>(`${title} narrative text`));
  expect(texts.map(({ value }) => value)).toEqual(['Ada', 'Went well.', 'Shapes']);
});

it('shows what was written here before another note took its place under that one', async () => {
  const session = await useSessionsStore.getState().fetchSessionById(clinical.id('session-supervision'));
  if (!session) throw new Error('The session is missing');
  // Awaited one after the other, so the order in which the notes are kept is certain: the tablet's
  // first, then the phone's.
  for (const text of ['Written on the tablet.', 'Written on the phone.']) {
    await keepReplacedNote(databaseService, session.id, text);
  }
  render(tab(session));
  await screen.findByText('Written on the phone.');
  // The pattern picks the headings and the kept notes in document order. Both notes must be there,
  // oldest first, each under its own heading.
  expect(screen.getAllByText(/^Written on|^What You Wrote/).map(({ textContent }) => textContent)).toEqual([
    'What You Wrote on This Device',
    'Written on the tablet.',
    'What You Wrote on This Device',
    'Written on the phone.',
  ]);
  const saved = screen.getByText(session.narrativeText ?? 'the saved note');
  // The result is a set of bits, so it is tested with a mask. The bit for "following" is set when
  // the kept note comes after the saved one in the document.
  const isUnder = saved.compareDocumentPosition(screen.getByText('Written on the tablet.'));
  expect(isUnder & Node.DOCUMENT_POSITION_FOLLOWING).toBeTruthy();
  // Empties this table at the end, so that nothing left in it can reach a later test.
  await clinical.rows('DELETE FROM AppLocalVariable');
});

it('is the same note in every tab that shows its session', async () => {
  const session = await unwrittenSession('session-supervision');
  const onNarrativeSaved = vi.fn();
  // Two separate renders, so the tabs share no React tree. What one shows of the other's typing
  // has to come from state outside the components. Each is searched within its own container,
  // since the same labels exist twice on the page.
  const [first, second] = [
    render(tab(session, { onNarrativeSaved })),
    render(tab(session, { onNarrativeSaved })),
  ].map(({ container }) => within(container)) as [Tab, Tab];
  // Appends to what the box holds at that moment. If a tab were behind, its text would lack the
  // other's words and the final sentence would not come out whole.
  const typeIn = async (shown: Tab, text: string) => {
    const box = await shown.findByLabelText('Barriers to treatment details');
    fireEvent.change(box, { target: { value: (box as HTMLTextAreaElement).value + text } });
  };
  fireEvent.click(await first.findByLabelText('Yes, barriers identified'));
  await typeIn(first, 'First words.');
  await typeIn(second, ' And much more.');
  await typeIn(first, ' Bye.');
  await second.findByDisplayValue('First words. And much more. Bye.');

  fireEvent.click(second.getByLabelText('Review Session Note'));
  // Found through the whole screen, which fails on more than one match: the review must open one
  // sheet, not one for each tab.
  await screen.findByTestId('narrative-modal-sheet');
  press('Save Session Note');
  await first.findByText(/First words. And much more. Bye./);
  await second.findByText(/First words. And much more. Bye./);
  await waitFor(() => expect(screen.queryByTestId('narrative-modal-sheet')).toBeNull());
  // Both tabs were given the same callback, so one call means that a save is announced once and
  // not by each tab that shows the note.
  expect(onNarrativeSaved).toHaveBeenCalledTimes(1);
});

it('turns to another session without taking anything along', async () => {
  const supervision = await unwrittenSession('session-supervision');
  const treatment = await unwrittenSession('session-today-1300');
  const onNoteFormActiveChange = vi.fn();
  // The same mounted tab is given another session through rerender. Anything it keeps by itself
  // would survive the change, unlike with a fresh mount.
  const { rerender } = render(tab(supervision, { onNoteFormActiveChange }));
  await screen.findByTestId('session-note-ndt-scroll');
  press('Yes, barriers identified');
  type('Barriers to treatment details', 'Noise');

  rerender(tab(treatment, { onNoteFormActiveChange }));
  await screen.findByText(
    'This session note will be available after you finish collecting data on your session.',
  );
  // The form was open for the first session. The second shows a message in its place, so the
  // parent must have been told that no form is active.
  expect(onNoteFormActiveChange).toHaveBeenLastCalledWith(false);
  rerender(tab(supervision, { onNoteFormActiveChange }));
  // Back at the first session the typed detail is there again: it was kept for that session, not
  // lost in the change.
  await screen.findByDisplayValue('Noise');
});
