// Who looks at the screen and presses what is there is heard, however quick: what was pressed is what the server has.
import { setTimeout as sleep } from 'node:timers/promises';
import type { Locator, Page } from 'playwright-core';
import { beforeAll, expect, test } from 'vitest';
import { Hand, type Place } from '../support/window/hand';
import { startJourney } from '../support/window/journey';
import {
  backToList,
  named,
  openTarget,
  openTargetScreen,
  recordedSince,
  targetList,
  targetRow,
} from '../support/window/recordingScreens';

/**
 * Presses at a person's pace and compares the entries on the server with what was pressed.
 * `beforeAll` shapes the data and opens one session for all tests, so each notes its own `start`
 * and counts from there. `press` hits a control where it is at that moment and gives the place,
 * `pressAgain` goes on at that place whatever has come up there, and `expectRecorded` holds the
 * result against the list.
 */
const { server, openAs } = await startJourney();
const { control, ids } = server;
let page: Page;
let hand: Hand;

/** At which people count. */
const PAUSE_MS = 400;
/** More than the window shows at once. */
const STEPS = 12;

// The rows are changed before the window opens, so the application starts with them and no test
// has to wait for a later sync.
beforeAll(async () => {
  const change = (table: string, row: string, values: object) =>
    control.changeRow('north', table, ids[row] ?? '', { ...values });
  // Already in progress, so the card leads straight to the list of targets.
  change('kvt_encounterassignment', 'session-today-1300', { statuscode: 'InProgress' });
  // Short, because a test below waits until such a period has run out.
  change('kvtemr_goaltarget', 'mia-rate-Observation-Period', { kvtemr_detailinteger: 4 });
  // The steps of the task analysis are answered with prompt levels.
  control.setFlags('north', { 'feature:brevan-push': true, 'feature:ta-prompting-step-rules': true });
  const prompting = { 'Prompt-Fading': 'Fading-Within-Trials', 'Prompt-Strategy': 'Most-To-Least' };
  for (const [measure, concept] of Object.entries(prompting)) {
    // A new id makes this add a row instead of changing one; each turn ties one measure of the
    // task to its concept.
    control.changeRow('north', 'kvtemr_goaltarget', crypto.randomUUID(), {
      kvtemr_goalid_id: ids['mia-steps'],
      kvtemr_measure_id: ids[measure],
      kvtemr_detailcode_id: ids[concept],
    });
  }
  // Adds nine steps, numbered 4 to 12, to those the task has.
  for (let step = 4; step <= STEPS; step += 1) {
    control.changeRow('north', 'kvtemr_goaltarget', crypto.randomUUID(), {
      kvtemr_goalid_id: ids['mia-steps'],
      kvtemr_measure_id: ids.STEP,
      kvtemr_detailtext: 'Dries a finger',
      kvt_sequence: step,
    });
  }
  // Gives three targets a note to read; the first test answers one with `Got it` on each of its
  // targets.
  for (const target of ['count', 'session-rate', 'trials']) {
    control.changeRow('north', 'msemr_observation', crypto.randomUUID(), {
      msemr_code_id: ids['Obs-SessionNarrative'],
      kvt_target_id: ids[`mia-${target}`],
      msemr_subjecttypepatient_id: ids.mia,
      kvt_performer_id: ids.supervisor,
      kvtemr_valuetext: 'Please wait for five seconds before you help.',
      msemr_effectivetypedatetime: new Date().toISOString(),
    });
  }
  page = await openAs('Ada Moss');
  hand = Hand.withMouse(page);
  await page.getByTestId('tab-sessions').click();
  await page.getByTestId('session-card').filter({ hasText: '1:00 PM' }).filter({ hasText: 'Mia' }).click();
  await targetList(page).waitFor();
});

/**
 * The same name can stand in the list and on the open target, so a lookup is bound to one of the
 * two.
 */
const onTarget = (name: string | RegExp) => named(openTargetScreen(page), name);
const inList = (name: string) => named(targetList(page), name);

/** Without waiting until it stands still; gives the place. */
async function press(control: Locator): Promise<Place> {
  // This waits until the control is visible, not until it has come to rest as Playwright's own
  // click would. The box is read once, and its middle is pressed: x 100 with a width of 40 gives
  // 120.
  await control.waitFor();
  const { x, y, width, height } = (await control.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  const place = { x: x + width / 2, y: y + height / 2 };
  await hand.press(place);
  return place;
}

/**
 * The pause comes before each press, so it also parts the first one from the press that gave the
 * place.
 */
async function pressAgain(place: Place, times: number): Promise<void> {
  for (let count = 0; count < times; count += 1) {
    await sleep(PAUSE_MS);
    await hand.press(place);
  }
}

async function expectRecorded(start: number, expected: readonly string[]): Promise<void> {
  const recorded = () => recordedSince(server, ids['session-today-1300'], start);
  // The number is awaited first, then the contents are compared in sorted order, as entries may
  // arrive in another order than they were pressed. A lost or an extra entry keeps the length
  // wrong until the time is up.
  await expect.poll(recorded, { timeout: 10_000 }).toHaveLength(expected.length);
  expect(recorded().sort()).toEqual([...expected].sort());
}

test.each([
  ['Greets others', 'entry'],
  ['Answers questions', 'entry'],
  ['Names colors', 'DTT-No'],
])('on "%s", five presses at the place where "Got it" was', async (target, entry) => {
  await openTarget(page, target);
  const start = Date.now();
  const place = await hand.find(named(page, 'Got it'));
  // This press is for `Got it` and must store nothing. The five after it belong to whatever lies
  // at that place once the note is gone.
  await hand.press(place);
  await pressAgain(place, 5);
  await expectRecorded(start, Array(5).fill(`${target}: ${entry}`));
});

test.each(['Greets others', 'Answers questions', 'Reduce Frequency'])(
  'five counts from the moment in which "%s" is open',
  async (target) => {
    await backToList(page);
    await targetRow(page, target).scrollIntoViewIfNeeded();
    const start = Date.now();
    await press(targetRow(page, target));
    // One press as soon as the button is visible and four more at its place make the five.
    await pressAgain(await press(onTarget('Add count')), 4);
    await expectRecorded(start, Array(5).fill(`${target}: entry`));
  },
);

test('observation periods, each a second after the one before has ended by itself', async () => {
  const start = Date.now();
  await openTarget(page, 'Asks questions');
  for (let period = 0; period < 3; period += 1) {
    await press(onTarget('Start observation period'));
    await pressAgain(await press(onTarget('Add count')), 2);
    // The start button is back when the period has ended by itself; nobody presses stop in this
    // loop.
    await onTarget('Start observation period').waitFor();
    await sleep(1_000);
  }
  await openTarget(page, 'Names colors');
  await openTarget(page, 'Asks questions');
  await press(onTarget('Start observation period'));
  await sleep(1_000);
  await press(onTarget('Stop and record'));
  // Three periods that ran out and one that was stopped: each is one entry, however many counts it
  // holds.
  await expectRecorded(start, Array(4).fill('Asks questions: entry'));
});

test('a stopwatch that was stopped on its target starts again in the list', async () => {
  const target = 'Plays with others';
  const start = Date.now();
  await openTarget(page, target);
  await press(onTarget('Start timer'));
  // Each round stops the timer on the target and starts the next one from the list. The four stops
  // here and the one in the list after the loop make five entries.
  for (let time = 0; time < 4; time += 1) {
    await openTarget(page, target);
    await sleep(1_000);
    await press(onTarget('Stop and record'));
    await press(named(page, /^(Go back|Close)$/).last());
    await sleep(700);
    await press(inList(`Start timer for ${target}`));
  }
  await sleep(1_000);
  await press(inList(`Stop timer for ${target}`));
  await expectRecorded(start, Array(5).fill(`${target}: entry`));
});

/** In a column: the next step's comes up a little lower, and the button above lies nearly where the last press was. */
const LEVELS_UPWARDS = [
  ['Full Physical', 'prompt-full'],
  ['Partial Physical', 'prompt-partial'],
  ['Gesture', 'prompt-gesture'],
] as const;

test('a task of many steps, with one level above the other and then with Enter alone, without scrolling', async () => {
  await page.setViewportSize({ width: 1093, height: 820 });
  await openTarget(page, 'Washes hands');
  const start = Date.now();
  const expected: string[] = [];
  // Two answers more than there are steps: answer 11 is step 12, answer 12 is step 1 again. Twelve
  // is a multiple of three, so step 1 gets `Full Physical` both times.
  for (let answer = 0; answer < STEPS + 2; answer += 1) {
    const [level, stored] = LEVELS_UPWARDS[answer % LEVELS_UPWARDS.length] ?? [];
    await press(onTarget(`Step ${(answer % STEPS) + 1} ${level}`));
    expected.push(`Washes hands: ${stored}`);
    await sleep(PAUSE_MS);
  }
  // Half of a screen.
  await page.setViewportSize({ width: 683, height: 768 });
  // The fourteen answers ended with step 2, so step 3 is the next one. From here on Enter is the
  // only key, and the focus has to reach each following button by itself.
  await onTarget('Step 3 Independent').focus();
  expect(await onTarget(/^Step 3 /).evaluateAll(cutTexts)).toEqual([]);
  for (let answer = 0; answer < STEPS; answer += 1) {
    await page.keyboard.press('Enter');
    expected.push('Washes hands: prompt-independent');
    await sleep(PAUSE_MS);
  }
  await expectRecorded(start, expected);
});

/** Runs in the page. */
function cutTexts(buttons: Element[]): (string | null)[] {
  // The function is sent to the page as source and can use nothing from this module. A child whose
  // content is wider than its box counts as cut, for example 130 in 120.
  const texts = buttons.flatMap((button) => [...button.children]);
  return texts
    .filter(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth)
    .map(({ textContent }) => textContent);
}
