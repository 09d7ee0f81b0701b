// @vitest-environment jsdom
import { createNavigationContainerRef, NavigationContainer } from '@react-navigation/native';
import { createStackNavigator } from '@react-navigation/stack';
import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react';
import { Alert, type AlertButton, Text } from 'react-native';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, beforeEach, describe, expect, it, type MockInstance, vi } from 'vitest';
import { setUpCollectionSession } from '../../../tests/support/collectionSession';
import { catchSyncs } from '../../../tests/support/screens/catchSyncs';
import { setWindowWidth, stubResizeObserver } from '../../../tests/support/window/pageLayout';
import { ToastProvider } from '../../components/toasts/ToastProvider';
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import {
  GOALTARGET_MEASURE_PROMPT_AUTOFADE,
  GOALTARGET_MEASURE_PROMPT_FADING,
  GOALTARGET_MEASURE_PROMPT_SCORE,
  GOALTARGET_MEASURE_PROMPT_SESSIONS,
} from '../../config/measures';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { generateId } from '../../ground/ids/ids';
import { useDesktopEditLockStore } from '../../ground/platform/useDesktopEditLockStore';
import * as observations from '../../queries/observations/observations';
import { savePromptingWorkflow } from '../../queries/targets/promptingWorkflow';
import { saveTargetSettings } from '../../queries/targets/saveTargetSettings';
import { listUnreadBcbaNotes } from '../../queries/targets/targetComments';
import { changeTargetPhase } from '../../queries/targets/targetPhases';
import type { DataCollectionParams } from '../../routes/routes';
import { PROMPT_FADING_ACROSS_SESSIONS_ID } from '../../shared/targets/promptLevels';
import { DataCollectionRoute } from './DataCollectionRoute';

/**
 * Set up once for all tests below. `store` and `sessionId` are functions, so each call reads the
 * value of that moment; a result kept in a variable may be out of date after the next action.
 */
const session = setUpCollectionSession();
const { clinical, store, sessionId, settle, entries, summary } = session;
const Stack = createStackNavigator();
/**
 * Lets a test navigate from outside the rendered tree. Its type knows only SessionDetails, the one
 * screen the tests go to by name.
 */
const navigation = createNavigationContainerRef<{ SessionDetails: undefined }>();
let alert: MockInstance<typeof Alert.alert>;

beforeEach(() => {
  // The list of targets stands beside the open one only in a wide window.
  setWindowWidth(1280);
  // No dialog opens. The calls are recorded instead, and answerAlert presses a button out of the
  // last one.
  alert = vi.spyOn(Alert, 'alert').mockReturnValue();
  vi.spyOn(featureFlagService, 'isEnabled').mockImplementation((flag) => flag === 'enableTargetComments');
});
// Queries on `screen` search the whole document, so what one test rendered must be gone before the
// next.
afterEach(cleanup);

stubResizeObserver();
/**
 * jsdom does no layout, and SafeAreaProvider holds its children back until it knows the insets.
 * Fixed metrics let the screen render at once.
 */
const METRICS = {
  frame: { x: 0, y: 0, width: 1280, height: 900 },
  insets: { top: 0, left: 0, right: 0, bottom: 0 },
};

/** `isOpenTwice`: as when another tab shows the target too. */
async function open(target: string, params: Partial<DataCollectionParams> = {}, isOpenTwice = false) {
  // `params` is spread last, so a test can replace any default, as AFTER_SESSION does with the
  // status.
  const route: DataCollectionParams = {
    encounterAssignmentId: sessionId(),
    targetId: clinical.id(target),
    sessionStatus: 'in-progress',
    startDate: new Date().toISOString(),
    isSessionOwner: true,
    ...params,
  };
  // SessionDetails lies beneath, so that going back has somewhere to lead. Opened twice, the same
  // route stands on the stack two times with the same params.
  const shown = { name: 'DataCollection', params: route };
  render(
    <SafeAreaProvider initialMetrics={METRICS}>
      <ToastProvider>
        <NavigationContainer
          ref={navigation}
          initialState={{ routes: [{ name: 'SessionDetails' }, ...(isOpenTwice ? [shown, shown] : [shown])] }}
        >
          <Stack.Navigator screenOptions={{ headerShown: false, animation: 'none' }}>
            <Stack.Screen name="SessionDetails">
              {({ route: { params: passed } }) => <Text>{`session ${JSON.stringify(passed)}`}</Text>}
            </Stack.Screen>
            <Stack.Screen name="DataCollection" component={DataCollectionRoute} />
          </Stack.Navigator>
        </NavigationContainer>
      </ToastProvider>
    </SafeAreaProvider>,
  );
  // The target becomes current before its details are there. Without the second wait a test could
  // press buttons on a screen that is still loading.
  await waitFor(() => expect(store().currentTarget?.id).toBe(route.targetId));
  await waitFor(() => expect(store()).toMatchObject({ isTargetDetailLoading: false, taSettings: 'ready' }));
}

/**
 * Spread over the defaults of open(), this shows the same target read-only, so changes have to go
 * through the edit mode.
 */
const AFTER_SESSION = { sessionStatus: 'ready-to-submit', readOnly: true } as const;
/**
 * Looks at once and throws when the button is missing, whereas `press` waits for it to appear. Use
 * `press` where the button comes only after some loading.
 */
const button = (name: string | RegExp) => screen.getByRole('button', { name });
const press = async (name: string | RegExp) => fireEvent.click(await screen.findByRole('button', { name }));
const answerAlert = (text: string) => {
  // The buttons are the third argument of Alert.alert. A text that matches none of them presses
  // nothing, so the expectation after it has to notice. `act` is needed because the handler is
  // called directly and not through fireEvent.
  const buttons = alert.mock.lastCall?.[2] as AlertButton[];
  act(() => buttons.find((choice) => choice.text === text)?.onPress?.());
};

describe('while the session runs', () => {
  it('counts with every press, however fast, and takes the last one back', async () => {
    await open('mia-count');
    const count = button('Add count');
    // Nothing is awaited between the presses, so none of them waits for the one before to be
    // saved.
    for (let presses = 0; presses < 4; presses += 1) fireEvent.click(count);
    expect(screen.getByText('Count 4')).toBeTruthy();
    fireEvent.click(button('Undo Last Count'));
    expect(screen.queryByText('Count 4')).toBeNull();
    await settle();
    // Four presses less the one undone. The stored entries are read only after settle(), since the
    // screen shows a count before the test has waited for storage.
    expect(await entries('mia-count')).toHaveLength(3);
  });

  it('scores discrete trials', async () => {
    await open('mia-trials');
    fireEvent.click(button('Record correct trial'));
    fireEvent.click(button('Record incorrect trial'));
    await settle();
    // One correct trial out of two answered.
    expect(await summary('mia-trials')).toMatchObject({
      msemr_valuerationumeratorvalue: 1,
      msemr_valueratiodenominatorvalue: 2,
    });
  });

  // Each row holds a target, the buttons to press in turn, and what is announced after each press.
  // An empty string means that the press must stay silent: the steps of a task analysis are
  // announced only when the last one completes the trial.
  it.each([
    [
      'mia-trials',
      ['Record correct trial', 'Record incorrect trial', 'Undo Last Trial'],
      ['Recorded: Trial 1, Yes', 'Recorded: Trial 2, No', 'Undone: Trial 2, No'],
    ],
    ['mia-steps', ['Step 1 Yes', 'Step 2 No', 'Step 3 Yes'], ['', '', 'Recorded: Trial 1']],
    [
      'mia-rate',
      ['Start observation period', 'Add count', 'Add count'],
      ['Timer started', 'Count 1', 'Count 2'],
    ],
    [
      'mia-total-duration',
      ['Start timer', 'Pause timer', 'Resume timer'],
      ['Timer started', 'Timer paused', 'Timer resumed'],
    ],
  ])(
    'tells those who can not see it what a press has recorded or taken back: %s',
    async (target, presses, heard) => {
      const speech = () => document.querySelector('[role="status"][aria-live]');
      await open(target);
      const spoken: string[] = [];
      for (const name of presses) {
        // Emptied before each press, so an announcement left from the last one can't pass for a
        // new one. Only this makes the silent presses testable.
        speech()?.replaceChildren();
        // Waits for each button because the names change on the way: "Pause timer" comes only
        // after "Start timer".
        await press(name);
        spoken.push(speech()?.textContent ?? '');
      }
      expect(spoken).toEqual(heard);
    },
  );

  it('goes from trial to trial of a task analysis', async () => {
    await open('mia-steps');
    await press('Step 1 Yes');
    await press('Step 2 No');
    await press('Step 3 Yes');
    // Two of three steps are Yes, which rounds to 67%. Completing the trial also opens the next
    // one, in which the following press lands.
    expect(button('Trial 1, completed').textContent).toContain('67%');
    await press('Step 1 N/A');
    expect(button('Trial 2, in-progress')).toBeTruthy();
    // Taking back its only answer makes the trial empty again, although the answer was N/A.
    await press('Undo step 1');
    await waitFor(() => expect(button('Trial 2, empty')).toBeTruthy());
  });

  it('begins one new trial, also while another tab shows the same target', async () => {
    await open('mia-steps', {}, true);
    // Kept from before the first step, so all three answers go to the same trial even after the
    // third has completed it.
    const [trial] = store().currentTrials;
    for (const step of [1, 2, 3]) {
      act(() => store().collectTaskAnalysisStep(clinical.id('mia-steps'), trial?.id ?? '', step, true));
    }
    // The newest trial stands first. Two screens show the target here, and a second new trial
    // would make this list three long.
    expect(store().currentTrials.map(({ status }) => status)).toEqual(['in-progress', 'completed']);
  });

  it('asks before a trial in work is left by going back', async () => {
    // In the narrow window the way out is a button named "Close"; the test that leaves from the
    // wide one presses "Go back".
    setWindowWidth(600);
    await open('mia-steps');
    await press('Step 1 Yes');
    fireEvent.click(button('Close'));
    expect(alert.mock.lastCall?.[0]).toBe('Exit Target');
    answerAlert('Resume Trial');
    // Resuming must leave the trial as it was, so the second attempt to close asks again.
    expect(store().currentTrials[0]?.status).toBe('in-progress');

    fireEvent.click(button('Close'));
    answerAlert('Exit Target');
    await screen.findByText(/^session/);
    await settle();
    // The broken-off trial is kept and stored as incomplete, not thrown away.
    expect(await entries('mia-steps')).toMatchObject([{ statuscode: 'Incomplete' }]);
  });

  it('opens another target of the list at once, and marks the trial incomplete', async () => {
    await open('mia-steps');
    await press('Step 1 Yes');
    const pane = within(screen.getByTestId('session-observations-pane'));
    const objectives = pane.getAllByRole('button', { name: /^Open Throwing things/ });
    // Several rows open with the same name, so each needs a description of its own for a screen
    // reader to tell them apart. The set is as large as the list only if no two are alike.
    expect(new Set(objectives.map((row) => row.getAttribute('aria-description'))).size).toBe(
      objectives.length,
    );
    fireEvent.click(pane.getByRole('button', { name: /^Open Names colors/ }));
    await screen.findByRole('button', { name: 'Record correct trial' });
    // Unlike going back, a change of target within the list asks nothing, yet the trial in work
    // ends up incomplete just the same.
    expect(alert).not.toHaveBeenCalled();
    await settle();
    expect(await entries('mia-steps')).toMatchObject([{ statuscode: 'Incomplete' }]);
  });

  it('saves the comment that was being typed when the screen is left', async () => {
    await open('mia-trials');
    fireEvent.change(screen.getByLabelText('Target comment'), { target: { value: 'Tired today' } });
    // Else the first press on another tab does nothing.
    expect(useDesktopEditLockStore.getState().lockedBy.size).toBe(0);
    fireEvent.click(button('Go back'));
    // The toast host stands above the navigator, so the message can still appear after the screen
    // itself has gone.
    await screen.findByText('Note Saved');
    expect((await summary('mia-trials'))?.kvtemr_valuetext).toContain('Tired today');
  });

  it('saves a comment quietly with what is recorded while it is being typed', async () => {
    await open('mia-trials');
    const comment = screen.getByLabelText<HTMLTextAreaElement>('Target comment');
    const stored = async () => (await summary('mia-trials'))?.kvtemr_valuetext;
    fireEvent.change(comment, { target: { value: 'Tired ' } });
    fireEvent.click(button('Record correct trial'));
    // Typed between two recorded trials, so the second one has to carry the longer text into
    // storage.
    fireEvent.change(comment, { target: { value: 'Tired today ' } });
    fireEvent.click(button('Record correct trial'));
    // The stored comment is trimmed, while the box keeps the blank at its end.
    await waitFor(async () => expect(await stored()).toBe('Tired today'));
    await act(settle);
    // Following the stored note must not put the trimmed text back into the box: the blank before
    // the next word would vanish while somebody types.
    await act(() => store().followStoredNote());
    expect(comment).toMatchObject({ value: 'Tired today ', readOnly: false });
    expect(screen.queryByText('Note Saved')).toBeNull();
  });

  it('keeps both comments when the screen is left over one that a colleague has written meanwhile', async () => {
    await open('mia-trials');
    fireEvent.change(screen.getByLabelText('Target comment'), { target: { value: 'Tired today' } });
    // Written straight to the database under the id of this target's summary, so the open screen
    // hears nothing of it before it saves.
    await clinical.put('msemr_observation', {
      id: session.summaryId('mia-trials'),
      kvt_target_id: clinical.id('mia-trials'),
      kvtemr_valuetext: 'Nurse called',
    });
    act(() => navigation.navigate('SessionDetails'));
    // The colleague's text comes first and the typed one follows on its own line. Neither may
    // overwrite the other.
    await waitFor(async () =>
      expect((await summary('mia-trials'))?.kvtemr_valuetext).toBe('Nurse called\nTired today'),
    );
  });

  describe('shows the comment of a BCBA', () => {
    // Writes a fresh comment by the supervisor on mia-count. It must be called before the point at
    // which the screen is expected to find it.
    const comment = () =>
      clinical.put('msemr_observation', {
        id: generateId(),
        kvt_target_id: clinical.id('mia-count'),
        msemr_code_id: OBSERVATION_CODE_IDS.SessionNarrative,
        kvt_performer_id: clinical.id('supervisor'),
        kvtemr_valuetext: 'Count whole greetings only',
        msemr_effectivetypedatetime: '2026-03-02T10:00:00Z',
        statecode: 'Active',
      });
    // Asks on behalf of the clinician, since a comment is read or unread for one person.
    const unread = () => listUnreadBcbaNotes(clinical.id('mia-count'), clinical.id('clinician'));

    it('that is unread once', async () => {
      await comment();
      await open('mia-count');
      await screen.findByText('Your BCBA left a comment on this target.');
      // Here the comment counts as read only once it is confirmed; the next test has no such
      // press.
      fireEvent.click(button('Got it'));
      await waitFor(async () => expect(await unread()).toEqual([]));
    });

    it('that a sync brings beside the open instructions', async () => {
      // Called before the screen opens. The test then decides when the sync lands, which has to be
      // after the comment is written.
      const landSync = catchSyncs();
      await open('mia-count');
      fireEvent.click(screen.getByRole('tab', { name: 'Instructions tab' }));
      await comment();
      landSync();
      await screen.findByText('Count whole greetings only');
      // The instructions are already open, so the comment is read by being shown there.
      await waitFor(async () => expect(await unread()).toEqual([]));
    });
  });

  it('shows the instructions as a sync or another tab has changed them', async () => {
    // Changes the table directly and tells the store nothing, as a sync or another tab would.
    const instruct = (text: string) =>
      clinical.rows(
        'UPDATE msemr_goal SET kvt_instructions = ? WHERE id = ?',
        text,
        clinical.id('mia-trials'),
      );
    await open('mia-trials');
    fireEvent.click(screen.getByRole('tab', { name: 'Instructions tab' }));
    // The first change is made while the session screen is in front, and coming back has to pick
    // it up. The second is made with the instructions open, and arrives with the refresh.
    act(() => navigation.navigate('SessionDetails'));
    await instruct('Point first');
    act(() => navigation.goBack());
    await screen.findByText('Point first');
    await instruct('Point last');
    await act(() => store().loadTargetsForSession(sessionId(), 'in-progress', 'sync_refresh'));
    await screen.findByText('Point last');
  });

  it('names the prompt level in force only while prompts fade across sessions', async () => {
    const targetId = clinical.id('mia-prompted');
    await clinical.put('kvt_promptlifecycleactivity', {
      id: 'from before',
      kvt_target_id: targetId,
      kvt_promptlevel_id: clinical.id('prompt-gesture'),
      kvt_changedon: '2099-01-01 10:00:00',
    });
    await store().loadTargetsForSession(sessionId(), 'in-progress');
    await open('mia-prompted');
    fireEvent.click(screen.getByRole('tab', { name: 'Instructions tab' }));
    await screen.findByText('Prompt fading');
    // A level is stored for the target by now, but it must not be named while the fading isn't set
    // to run across sessions.
    expect(screen.queryByText('Active prompt')).toBeNull();
    // Nothing but the kind of fading changes here, so the label that appears afterwards is due to
    // that alone.
    await savePromptingWorkflow(targetId, { changes: { fadingId: PROMPT_FADING_ACROSS_SESSIONS_ID } });
    await act(() => store().loadTargetsForSession(sessionId(), 'in-progress', 'sync_refresh'));
    await screen.findByText('Active prompt');
  });

  it('goes on with the name and the number of trials that a sync brings', async () => {
    await open('mia-trials');
    await press('Record correct trial');
    await clinical.rows(
      "UPDATE msemr_goal SET msemr_name = 'Names bright colors', kvt_expectedtrials = 9 WHERE id = ?",
      clinical.id('mia-trials'),
    );
    await act(() => store().loadTargetsForSession(sessionId(), 'in-progress', 'sync_refresh'));
    // getBy queries throw when nothing matches, so this line and the next are checks in
    // themselves.
    screen.getByRole('heading', { name: 'Names bright colors' });
    screen.getByText(/Trial 1 \/ 9/);
    // The refresh brings a new name and trial count without losing or doubling the recorded trial.
    expect(await entries('mia-trials')).toHaveLength(1);
  });

  it('takes data as before when a supervisor measures its target in another way, or puts it on hold', async () => {
    // Stands for a sync that arrives while the session runs.
    const readAgain = () =>
      act(() => store().loadTargetsForSession(sessionId(), 'in-progress', 'sync_refresh'));
    await open('mia-count');
    fireEvent.click(button('Add count'));
    await settle();
    const owner = { kind: 'target', id: clinical.id('mia-count') } as const;
    await saveTargetSettings(owner, { formOfMeasure: 'DTT' }, new Date().toISOString());
    await readAgain();
    await changeTargetPhase(owner.id, 'OnHold');
    await readAgain();
    // The button must still be there after both changes, and its press has to be stored beside the
    // first one.
    fireEvent.click(button('Add count'));
    await settle();
    expect(await entries('mia-count')).toHaveLength(2);
  });

  it('tells when the data of the next target can not be read, and never shows it as empty', async () => {
    await open('mia-count');
    // Set up after the first target has opened, so only the reading of the next one fails.
    const read = vi.spyOn(observations, 'getObservationsForTarget').mockRejectedValue(new Error('busy'));
    await press(/^Open Names colors/);
    await screen.findByText('Failed to load target.');
    // Trial buttons on an unread target would invite new data on top of data that nobody can see.
    expect(screen.queryByRole('button', { name: 'Record correct trial' })).toBeNull();
    read.mockRestore();
  });

  it('keeps the list beside it, and takes what is recorded, while another session makes way again', async () => {
    await open('mia-count');
    // Puts another session into the shared store while this screen stays open on its own.
    await act(() => store().loadTargetsForSession(clinical.id('session-incomplete'), 'incomplete'));
    const names = () => within(screen.getByTestId('session-observations-pane')).getAllByRole('button').length;
    expect(names()).toBeGreaterThan(10);
    // The promise is kept and not awaited, so that the list and the press below are tried while
    // the session is still loading.
    let isBack = Promise.resolve();
    act(() => {
      isBack = store().loadTargetsForSession(sessionId(), 'in-progress');
    });
    expect(names()).toBeGreaterThan(10);
    await press('Add count');
    // Only now is the loading allowed to finish. The count pressed in the meantime must survive
    // it, and the list must still open other targets.
    await act(() => isBack);
    await settle();
    expect(await entries('mia-count')).toHaveLength(1);
    await press(/^Open Names colors/);
    await screen.findByRole('button', { name: 'Record correct trial' });
  });

  it('loads a session that the store does not hold yet', async () => {
    // Empties what the setup has loaded, so the screen has to load the session by itself.
    store().reset();
    await open('mia-count');
    await screen.findByRole('button', { name: 'Add count' });
    expect(screen.queryByText('Failed to load target.')).toBeNull();
  });
});

describe('after the session', () => {
  it('lets trials be added, and saves them once each is answered', async () => {
    await open('mia-trials', AFTER_SESSION);
    expect(screen.queryByRole('button', { name: 'Record correct trial' })).toBeNull();
    fireEvent.click(button('Edit observations'));
    const ok = button('Save edits');
    // Nothing has been changed yet, so there is nothing to save.
    expect(ok.getAttribute('aria-disabled')).toBe('true');
    fireEvent.click(button('Add Trial'));
    // An added trial has no answer at first, and saving stays blocked, with the reason shown,
    // until it gets one.
    expect(screen.getByText('Mark every trial Yes or No to enable OK.')).toBeTruthy();
    fireEvent.click(button('Trial 1 Yes'));
    fireEvent.click(ok);
    await waitFor(() => expect(store().isEditMode).toBe(false));
    expect(screen.getByText('Correct Trials', { exact: false }).textContent).toBe('Correct Trials 1');
    expect(await entries('mia-trials')).toHaveLength(1);
  });

  it('takes a trial without any answer for no data', async () => {
    await open('mia-steps', AFTER_SESSION);
    // The session was still running here when another device ended it.
    act(() => store().startNewTrial(clinical.id('mia-steps')));
    // The empty trial must neither be listed nor be offered for editing, or it would look like
    // recorded data.
    expect(screen.getByText('No data')).toBeTruthy();
    expect(screen.queryByRole('button', { name: /^Trial 1/ })).toBeNull();
    fireEvent.click(button('Edit observations'));
    expect(store().editTrials).toEqual([]);
  });

  it('corrects a prompted trial also beside those from before prompting began', async () => {
    const id = clinical.id('mia-trials');
    await open('mia-trials');
    fireEvent.click(button('Record correct trial'));
    fireEvent.click(button('Record incorrect trial'));
    await settle();
    // Prompting is switched on only after two trials were recorded, so those two carry no prompt
    // level.
    await clinical.put('kvtemr_goaltarget', {
      id: 'fading',
      kvtemr_goalid_id: id,
      kvtemr_measure_id: GOALTARGET_MEASURE_PROMPT_FADING,
      kvtemr_detailcode_id: PROMPT_FADING_ACROSS_SESSIONS_ID,
    });
    await store().loadTargetsForSession(sessionId());
    // Takes the running screen away before the same target is opened again; otherwise queries
    // would find both.
    cleanup();

    await open('mia-trials', AFTER_SESSION);
    fireEvent.click(button('Edit observations'));
    // A trial without a prompt level is still shown by its plain answer.
    expect(screen.getByText('Yes')).toBeTruthy();
    // Removes one of the two, so saving has to accept the other although it has no level.
    act(() => store().removeEditComponent(store().editComponents[1]?.id ?? ''));
    fireEvent.click(button('Save edits'));
    await waitFor(() => expect(store().isEditMode).toBe(false));
    expect(await entries('mia-trials')).toHaveLength(1);
  });

  it.each([
    ['that was broken off', 'Incomplete'],
    ['in whose midst the window was closed', 'InProgress'],
  ])('scores and corrects a trial of a task analysis also beside one %s', async (_case, statuscode) => {
    const id = clinical.id('mia-steps');
    await open('mia-steps');
    // Taken from the store, so the test doesn't depend on how many steps the target has.
    const numbers = store().currentTrials[0]?.steps.map(({ stepNumber }) => stepNumber) ?? [];
    const answer = (stepNumber: number, isCorrect: boolean) =>
      store().collectTaskAnalysisStep(id, store().currentTrials[0]?.id ?? '', stepNumber, isCorrect);
    act(() => {
      for (const number of numbers) answer(number, true);
    });
    // Answering every step completes the first trial, and the store opens a second one by itself.
    await waitFor(() => expect(store().currentTrials).toHaveLength(2));
    act(() => answer(1, false));
    const [last] = store().currentTrials;
    // The other case leaves the trial as it is, which is how a closed window would leave it.
    if (statuscode === 'Incomplete') act(() => store().markTrialIncomplete(last?.id ?? ''));
    await settle();
    cleanup();

    await open('mia-steps', AFTER_SESSION);
    // All steps of the completed trial and the one step of the broken-off trial count: with three
    // steps, 3 + 1 = 4.
    expect(screen.getByText(/^Scored steps/).textContent).toBe(`Scored steps ${numbers.length + 1}`);
    fireEvent.click(button('Edit observations'));
    // Both trials can have a button of this name, so the last one is taken.
    fireEvent.click(screen.getAllByRole('button', { name: 'Step 2 No' }).at(-1) as HTMLElement);
    fireEvent.click(button('Save edits'));
    await waitFor(() => expect(store().isEditMode).toBe(false));
    // Sorted, because the order in storage doesn't matter here. The correction must not turn the
    // unfinished trial into a completed one.
    expect((await entries('mia-steps')).map((trial) => trial.statuscode).sort()).toEqual([
      'Completed',
      statuscode,
    ]);
  });

  it.each([
    ['mia-count', 'Add Count', 'Count 2'],
    ['mia-steps', 'Add trial', 'Trial 2'],
  ])('tells those who can not see it what was added by hand: %s', async (target, add, heard) => {
    await open(target, AFTER_SESSION);
    fireEvent.click(button('Edit observations'));
    for (let press = 0; press < 2; press += 1) fireEvent.click(button(add));
    // After two additions only the last announcement stands in the live region.
    expect(document.querySelector('[role="status"][aria-live]')?.textContent).toBe(heard);
  });

  it('lets an observation period without any event be added', async () => {
    await open('mia-rate', AFTER_SESSION);
    fireEvent.click(button('Edit observations'));
    fireEvent.click(button('Add Occurrence'));
    fireEvent.click(screen.getByText('Select'));
    // The value is read from the option labelled 0 and not assumed, as it may differ from the
    // label.
    const none = within(screen.getByLabelText('Count')).getByRole('option', { name: '0' });
    fireEvent.change(screen.getByLabelText('Count'), { target: { value: none.getAttribute('value') } });
    fireEvent.click(button('Save edits'));
    await waitFor(() => expect(store().isEditMode).toBe(false));
    // A period with a count of 0 is data too, and has to be stored as an entry.
    expect(await entries('mia-rate')).toHaveLength(1);
  });

  it('fades prompts only when the target is set to do so by itself', async () => {
    const id = clinical.id('mia-prompted');
    const target = { kvt_target_id: id, statecode: 'Active' };
    await clinical.put('kvt_promptlevel', { id: 'full', kvt_name: 'Full', kvt_sequence: 1, ...target });
    await clinical.put('kvt_promptlevel', { id: 'partial', kvt_name: 'Partial', kvt_sequence: 2, ...target });
    const change = { kvt_promptlevel_id: 'full', kvt_changedon: '2020-01-01 10:00:00', ...target };
    await clinical.rows('DELETE FROM kvt_promptlifecycleactivity');
    await clinical.put('kvt_promptlifecycleactivity', { id: 'change', ...change });
    // With one trial enough, a score of 90 and a single session, one correct trial is all it takes
    // to reach the next level.
    await clinical.rows('UPDATE msemr_goal SET kvt_minimumtrials = 1 WHERE id = ?', id);
    // Removes the measure's row before writing the new one, so that repeated calls leave just one.
    // The id is compared in lower case, so a stored one in capitals is found as well.
    const configure = async (measure: string, detail: object) => {
      await clinical.rows(
        'DELETE FROM kvtemr_goaltarget WHERE kvtemr_goalid_id = ? AND lower(kvtemr_measure_id) = ?',
        id,
        measure,
      );
      const row = { id: measure, kvtemr_goalid_id: id, kvtemr_measure_id: measure, ...detail };
      await clinical.put('kvtemr_goaltarget', row);
    };
    await configure(GOALTARGET_MEASURE_PROMPT_FADING, {
      kvtemr_detailcode_id: PROMPT_FADING_ACROSS_SESSIONS_ID,
    });
    await configure(GOALTARGET_MEASURE_PROMPT_SCORE, { kvtemr_detailinteger: 90 });
    await configure(GOALTARGET_MEASURE_PROMPT_SESSIONS, { kvtemr_detailinteger: 1 });
    await store().loadTargetsForSession(sessionId());
    await open('mia-prompted', AFTER_SESSION);
    // The same correct trial is saved twice, first with automatic fading off and then with it on.
    for (const isAutomatic of [0, 1]) {
      await configure(GOALTARGET_MEASURE_PROMPT_AUTOFADE, { kvtemr_detailboolean: isAutomatic });
      fireEvent.click(button('Edit observations'));
      act(() => {
        store().addEditPromptComponent();
        // The trial is entered at the level "Full" and marked correct.
        store().updateEditPromptLevel(store().editComponents.at(-1)?.id ?? '', 'full', 'Full', true);
      });
      // The save before this one may still look at the scores.
      await waitFor(() => expect(button('Save edits').textContent).toBe('OK'));
      fireEvent.click(button('Save edits'));
      await screen.findByRole('button', { name: 'Edit observations' });
    }
    await waitFor(() => expect(alert).toHaveBeenCalled());
    // The whole list of alerts is compared, so the pass with fading off must have raised none.
    expect(alert.mock.calls).toEqual([
      ['Prompt Level Advanced', expect.stringContaining('from "Full" to "Partial"')],
    ]);

    // What was recorded before keeps its level, and can be corrected.
    await store().loadTargetsForSession(sessionId());
    cleanup();
    await open('mia-prompted', AFTER_SESSION);
    // The level in force has moved on to "Partial", yet both earlier trials still show the level
    // they were recorded at.
    expect(screen.getAllByText('Full')).toHaveLength(2);
    fireEvent.click(button('Edit observations'));
    act(() => store().removeEditComponent(store().editComponents[0]?.id ?? ''));
    // One trial is gone and the other keeps its older level, which must not block saving.
    expect(button('Save edits').getAttribute('aria-disabled')).not.toBe('true');
    fireEvent.click(button('Change prompt level for trial 1'));
    const levels = within(screen.getByLabelText('Prompt Level')).getAllByRole('option');
    // The older level has to stay on offer, or a trial recorded at it could not be corrected.
    expect(levels.map(({ textContent }) => textContent)).toEqual(expect.arrayContaining(['Full', 'Partial']));
  });

  it('leaves a comment alone that is typed on another screen', async () => {
    await open('mia-trials', AFTER_SESSION);
    // The store now holds another target than the one this screen shows, so the draft typed next
    // belongs to that other one.
    await act(() => store().loadTargetDetail(clinical.id('mia-count')));
    const save = vi.spyOn(store(), 'saveCurrentTargetNote');
    await act(async () => store().setCurrentNoteDraft('T'));
    expect(save).not.toHaveBeenCalled();
  });

  it('asks before edits are dropped', async () => {
    await open('mia-count', AFTER_SESSION);
    fireEvent.click(button('Edit observations'));
    // Without a change the editing ends at once and no question is asked.
    fireEvent.click(button('Cancel editing'));
    expect(store().isEditMode).toBe(false);

    fireEvent.click(button('Edit observations'));
    fireEvent.click(button('Add Count'));
    fireEvent.click(button('Cancel editing'));
    expect(store().isEditMode).toBe(true);
    // The edit lock is held as long as the question is open, and is released only with "Discard".
    expect(useDesktopEditLockStore.getState().lockedBy.size).toBe(1);
    answerAlert('Discard');
    expect(store().isEditMode).toBe(false);
    expect(useDesktopEditLockStore.getState().lockedBy.size).toBe(0);
  });

  // The two rows fail in different places: in one the save itself is rejected, in the other the
  // target's row is missing when the save runs. The message must tell them apart, since trying
  // again helps only with the first.
  it.each<[string, () => unknown, string]>([
    [
      'the disk is full',
      () => vi.spyOn(store(), 'saveEdits').mockRejectedValueOnce(new Error('disk full')),
      'Please try saving your changes again.',
    ],
    [
      'a colleague has removed the target',
      () => clinical.rows('DELETE FROM msemr_goal WHERE id = ?', clinical.id('mia-count')),
      'This target was removed in the meantime.',
    ],
  ])('keeps the edits, and says why, when %s', async (_, happen, message) => {
    await open('mia-count', AFTER_SESSION);
    fireEvent.click(button('Edit observations'));
    fireEvent.click(button('Add Count'));
    // Runs after the edit was made and before it is saved, so there is something to lose.
    await happen();
    fireEvent.click(button('Save edits'));
    await waitFor(() => expect(alert.mock.lastCall?.[1]).toBe(message));
    // The live region announces "Count 1" as well. It is left out, so that only the count still
    // standing in the edits can match.
    expect(screen.getByText('Count 1', { ignore: '[aria-live] *' })).toBeTruthy();
  });
});
