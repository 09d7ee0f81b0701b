// Who records looks at the learner and presses on where the finger rests. Less may be stored than was pressed, never
// something else: no other answer, no other target, no timer that nobody started.
import { setTimeout as sleep } from 'node:timers/promises';
import type { Locator } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startPracticeServer } from '../../practice-server/startPracticeServer';
import { leaveFor, signInWithPin } from '../support/practiceUser';
import { type DesktopApp, launchDesktopApp } from '../support/window/desktopApp';
import { Hand } from '../support/window/hand';
import { PUBLIC_PORT } from '../support/window/journey';
import {
  backToList,
  named,
  openTarget,
  openTargetScreen,
  recordedSince,
  targetList,
} from '../support/window/recordingScreens';

/**
 * Does the same on three devices at once, two window widths and a touch screen, each with its own
 * session on one server. `pressOnAndOn` finds a control, lets the device's hand press there
 * repeatedly, stops the timers and gives what was stored and what was running; most tests compare
 * that with `onAll`. The sessions last through all tests, so each looks at entries after its own
 * `start`, and targets may already have data from earlier ones.
 */
const server = await startPracticeServer({ port: 0, publicUrl: `https://localhost:${PUBLIC_PORT}` });
const { control, ids } = server;
/**
 * Filled as soon as an application is launched, so those that run are closed even if a later step
 * of the setup fails.
 */
const apps: DesktopApp[] = [];

/** Each with a session of its own; all do the same at the same time. */
interface Device {
  /**
   * The first text of each result, so a failed comparison tells on which device it happened.
   */
  readonly name: string;
  readonly hand: Hand;
  /**
   * Tells the entries of this device from those of the others, as all sign in as the same user.
   */
  readonly sessionId: string;
}
/**
 * Empty until `beforeAll` has run, so it can be read inside the tests but not in their tables.
 */
const devices: Device[] = [];

const DEVICES = [
  { name: 'wide window', width: 1280, hasTouch: false, session: 'session-today-1300' },
  { name: 'narrow window', width: 900, hasTouch: false, session: 'session-today-1500' },
  { name: 'touch', width: 1280, hasTouch: true, session: 'session-next-week' },
] as const;

beforeAll(async () => {
  // The place in `DEVICES` decides the hour, here and again in `openSession`, which finds the card
  // by it.
  for (const [index, { session }] of DEVICES.entries()) {
    const start = startOf(index);
    control.changeRow('north', 'kvt_encounterassignment', ids[session] ?? '', {
      kvt_periodstart: start.toISOString(),
      kvt_periodend: new Date(start.getTime() + 3_600_000).toISOString(),
    });
  }
  // Ends by itself while somebody counts.
  control.changeRow('north', 'kvtemr_goaltarget', ids['mia-rate-Observation-Period'] ?? '', {
    kvtemr_detailinteger: 5,
  });
  // On hold until now; nobody has recorded anything on it.
  control.changeRow('north', 'msemr_goal', ids['mia-on-hold'] ?? '', { kvtemr_lifecyclestatus: 'Active' });
  // The state is set in the goal and in its phase, so that the two agree.
  control.changeRow('north', 'kvt_goallifecycleactivity', ids['mia-on-hold-phase-3'] ?? '', {
    kvt_lifecyclestatus: 'Active',
  });
  // `Promise.all` keeps the order of `DEVICES` whichever window is ready first; results can
  // therefore be compared by position.
  devices.push(...(await Promise.all(DEVICES.map(openSession))));
  // At once: a device that has heard of another session in progress asks about it first.
  await Promise.all(devices.map(startSession));
});
afterAll(async () => {
  // The windows close before the problems are read, so what they send at the end is included.
  await Promise.all(apps.map((app) => app.close()));
  expect(control.problems()).toEqual([]);
  await server.stop();
});

/** Today, but not now: ending a session early asks a question of its own. */
function startOf(index: number): Date {
  const now = new Date();
  // At 14:30 this gives 19:10, 23:10 and 3:10 of the same day. The starts are 5, 9 and 13 hours
  // on, the last of them wrapping past midnight here, so no session of one hour covers the present
  // and no two share a time.
  return new Date(now.setHours((now.getHours() + 5 + 4 * index) % 24, 10, 0, 0));
}

async function openSession(
  { name, width, hasTouch, session }: (typeof DEVICES)[number],
  index: number,
): Promise<Device> {
  const hour = startOf(index).getHours();
  // The hour as the card shows it: 0 becomes `12:10 AM`, 12 becomes `12:10 PM` and 19 becomes
  // `7:10 PM`.
  const time = `${hour % 12 || 12}:10 ${hour < 12 ? 'AM' : 'PM'}`;
  const app = await launchDesktopApp({ practiceServer: server });
  apps.push(app);
  const { page } = app;
  const hand = hasTouch ? await Hand.withFinger(page) : Hand.withMouse(page);
  await page.setViewportSize({ width, height: 820 });
  await signInWithPin(app, 'Ada Moss');
  await page.getByTestId('tab-sessions').click();
  await page.getByTestId('session-card').filter({ hasText: time }).filter({ hasText: 'Mia' }).click();
  await page.getByRole('button', { name: 'Start Session' }).waitFor();
  return { name, hand, sessionId: ids[session] ?? '' };
}

async function startSession({ hand: { page } }: Device): Promise<void> {
  await page.getByRole('button', { name: 'Start Session' }).click();
  // A target may have come up there.
  await page.mouse.move(0, 0);
  await targetList(page).waitFor();
}

/** At this part of the window's height, as far as the list can be scrolled. */
async function scrollTo(control: Locator, part: number): Promise<void> {
  // Scrolls by the distance between where the control is and where it should be: with its top at
  // 500 and a wanted 0.33 of 820, that is 500 less 270.6, so 229.4. Near an end the list moves as
  // far as it can.
  await control.evaluate((element, wanted) => {
    const { top } = element.getBoundingClientRect();
    element.closest('[data-testid$="-scroll"]')?.scrollBy(0, top - wanted * innerHeight);
  }, part);
}

const storedSince = ({ sessionId }: Device, start: number) => recordedSince(server, sessionId, start);

/** Stops the timers that run and gives their targets. */
async function stopTimers({ hand: { page } }: Device): Promise<string[]> {
  // The names are collected before the first click, since a stopped timer's button no longer
  // matches and the rest would move up. Giving the names back shows timers that nobody meant to
  // start, and stopping them leaves none for the next test.
  await backToList(page);
  await sleep(500);
  const timers = named(targetList(page), /^Stop timer for /);
  const names = await timers.evaluateAll((elements) => elements.map(({ ariaLabel }) => String(ariaLabel)));
  for (const name of names) await named(targetList(page), name).first().click();
  return names.map((name) => name.replace('Stop timer for ', ''));
}

interface Series {
  /** Gives the control on which the finger comes to rest. */
  readonly find: (device: Device) => Promise<Locator>;
  /** Where on its height. */
  readonly part?: number;
  /**
   * The most entries that may be stored, 12 if left out. With 0 no entry is awaited either.
   */
  readonly atMost?: number;
  readonly devices?: readonly Device[];
  /** What happens meanwhile. */
  readonly meanwhile?: (device: Device) => Promise<void>;
}

/** For each device what was stored, each once, and the timers that run. */
async function pressOnAndOn({ find, part, atMost = 12, meanwhile, ...series }: Series) {
  // The devices run side by side, so a series takes as long as its slowest one.
  const found = (series.devices ?? devices).map(async (device) => {
    const control = await find(device);
    const start = Date.now();
    // Runs three seconds into the pressing and isn't awaited, so the hand doesn't pause for it.
    setTimeout(() => void meanwhile?.(device), 3_000);
    await device.hand.pressOnAndOn(control, part);
    // Comes before the entries are read, because stopping a timer can store one that belongs in
    // the result.
    const timers = await stopTimers(device);
    // First waits for one entry to arrive, then a moment longer for late ones that may be wrong.
    // Where none is expected the fixed wait has to do.
    if (atMost > 0) await expect.poll(() => storedSince(device, start).length).toBeGreaterThan(0);
    await sleep(1_500);
    const stored = storedSince(device, start);
    const isTooMuch = stored.length > atMost;
    // Repeats of one entry collapse, as fewer than were pressed is fine. Thirteen correct answers
    // and a timer left running on another target would give the device's name, one `DTT-Yes`, `13
    // entries` and that target.
    return [device.name, ...new Set(stored), ...(isTooMuch ? [`${stored.length} entries`] : []), ...timers];
  });
  return Promise.all(found);
}

/** With a mouse a row shows its buttons once the target has data. */
async function begin(device: Device, target: string, ...names: string[]): Promise<void> {
  await openTarget(device.hand.page, target);
  // Clicked in the order given, so a period can be started and stopped by one call.
  for (const name of names) await named(openTargetScreen(device.hand.page), name).click();
  await backToList(device.hand.page);
}

/**
 * Without arguments it stands for nothing stored and no timer running: each device's name alone.
 */
const onAll = (...stored: string[]) => DEVICES.map(({ name }) => [name, ...stored]);

test.each([
  ['Names shapes', 'Yes', 0.33, 'DTT-Yes'],
  ['Names foods', 'No', 0.8, 'DTT-No'],
  ['Names colors', 'Yes', 0.33, 'DTT-Yes'],
  ['Answers questions', 'Add count', 0.5, 'entry'],
])('in the list, "%s": %s at %f of the height', async (target, answer, part, stored) => {
  const found = await pressOnAndOn({
    find: async (device) => {
      // Made before the row has its buttons; a locator is resolved at its use, which is after
      // `begin`.
      const answerButton = named(targetList(device.hand.page), `${answer} for ${target}`);
      // The trial recorded here is a correct one even where the finger will rest on `No`. It lies
      // before `start`, so it doesn't mix with the answers looked for.
      await begin(device, target, stored === 'entry' ? answer : 'Record correct trial');
      await scrollTo(answerButton, part);
      return answerButton;
    },
  });
  expect(found).toEqual(onAll(`${target}: ${stored}`));
});

test.each([
  ['Names animals', 'Record Gesture prompt', 'prompt-gesture', 12],
  ['Washes hands', 'Step 1 Yes', 'TA-Yes', 12],
  ['Answers questions', 'Add count', 'entry', 12],
  ['Reduce Frequency', 'Add count', 'entry', 12],
  ['Reduce Rate', 'Add Occurrence', 'entry', 12],
  // Its period ends by itself.
  ['Asks questions', 'Add count', 'entry', 1],
])('on the target "%s": %s', async (target, name, stored, atMost) => {
  const found = await pressOnAndOn({
    atMost,
    find: async (device) => {
      const screen = openTargetScreen(device.hand.page);
      await openTarget(device.hand.page, target);
      // The limit of 1 marks the target that counts within a period: its presses end up in one
      // entry, and without a running period there would be nothing to count in.
      if (atMost === 1) await named(screen, 'Start observation period').click();
      return named(screen, name);
    },
  });
  expect(found).toEqual(onAll(`${target}: ${stored}`));
});

test('a stopwatch that is started and stopped at one place times its target alone', async () => {
  const target = 'Plays with others';
  const found = await pressOnAndOn({
    atMost: 0,
    find: async (device) => {
      await openTarget(device.hand.page, target);
      return named(openTargetScreen(device.hand.page), 'Start timer');
    },
  });
  // How many times were stored, and whether the timer was running at the end, depends on the
  // number of presses. Both are left out, so that what remains beside the device's name would be
  // another target.
  const isOther = (text: string) => !text.startsWith(target) && !text.endsWith(' entries');
  expect(found.map((texts) => texts.filter(isOther))).toEqual(onAll());
});

test.each([
  ['on the target', 'Stop and record', 'Start observation period'],
  ['in the list', 'Stop timer for Asks questions', 'Start timer for Asks questions'],
])('%s "Stop" starts no period when the one before has just ended by itself', async (place, stop, start) => {
  const timers = devices.map(async (device) => {
    const { hand } = device;
    await openTarget(device.hand.page, 'Asks questions');
    await named(hand.page, 'Start observation period').click();
    if (place === 'in the list') await backToList(hand.page);
    // The place is taken while `Stop` is there. The press follows as soon as the start button has
    // come back, when the period has run out by itself.
    const finger = await hand.find(named(hand.page, stop));
    await named(hand.page, start).waitFor();
    await hand.press(finger);
    return stopTimers(device);
  });
  // An empty list for each device: the late press has started no timer.
  expect(await Promise.all(timers)).toEqual(devices.map(() => []));
});

test('each press counts once while the thumb that holds the device touches the screen', async () => {
  const device = devices.find(({ name }) => name === 'touch') as Device;
  const { hand } = device;
  await openTarget(hand.page, 'Names shapes');
  const start = Date.now();
  // Different numbers for the two answers, so that mixing them up would show.
  for (const [name, presses] of Object.entries({ 'Record correct trial': 3, 'Record incorrect trial': 2 })) {
    const place = await hand.find(named(openTargetScreen(hand.page), name));
    for (let press = 0; press < presses; press += 1) await hand.pressBesideThumb(place, { x: 20, y: 700 });
  }
  const stored = () => storedSince(device, start).sort();
  const [yes, no] = ['Names shapes: DTT-Yes', 'Names shapes: DTT-No'];
  // Sorted by text, `DTT-No` stands before `DTT-Yes`. Five presses give five entries: the resting
  // thumb neither swallows one nor adds any.
  await expect.poll(stored).toEqual([no, no, yes, yes, yes]);
});

test('"Undo" takes back, and records nothing', async () => {
  const found = await pressOnAndOn({
    atMost: 0,
    part: 0.15,
    find: async (device) => {
      const screen = openTargetScreen(device.hand.page);
      // A pattern, because the rest of the label isn't the same for each kind of target: for
      // trials it is `Undo Last Trial`.
      const undo = named(screen, /^Undo Last /);
      await openTarget(device.hand.page, 'Greets others');
      // Several entries are needed, or the button would have nothing left to take back after the
      // first press.
      for (let count = 0; count < 9; count += 1) await named(screen, 'Add count').click();
      // To its end: with every entry less the page gets shorter.
      await screen.evaluate((element) => {
        element.scrollTop = element.scrollHeight;
      });
      return undo;
    },
  });
  expect(found).toEqual(onAll());
});

test('counts in the list go to their target while a sync brings another one above it', async () => {
  const found = await pressOnAndOn({
    find: async (device) => {
      // Both targets get data first, so their rows have buttons with a mouse too. The second is
      // the one pressed on.
      await begin(device, 'Asks questions', 'Start observation period', 'Stop and record');
      await begin(device, 'Greets others', 'Add count');
      return named(targetList(device.hand.page), 'Add count for Greets others');
    },
    meanwhile: async ({ hand }) => {
      // The new name moves this target above the pressed row, which pushes that row down under the
      // finger. Each device does it with the same value, so the repeats change nothing more.
      control.changeRow('north', 'msemr_goal', ids['mia-prompted'] ?? '', { msemr_name: 'All animals' });
      await leaveFor(hand.page, 0);
    },
  });
  expect(found).toEqual(onAll('Greets others: entry'));
});

test.each([
  ['Names letters', 'Start'],
  ['Greets others', 'Undo'],
])('nothing is recorded by who swipes the row of "%s" and presses "%s" on and on', async (target, action) => {
  const found = await pressOnAndOn({
    devices: devices.filter(({ name }) => name === 'touch'),
    atMost: 0,
    find: async (device) => {
      const { hand } = device;
      // A count has to be there to be taken back; it was made before `start` and isn't among the
      // entries looked for.
      if (action === 'Undo') await begin(device, target, 'Add count');
      await hand.swipeLeft(named(targetList(hand.page), target));
      // The revealed button is named by its action alone, and the target stands in its
      // description.
      return targetList(hand.page).getByRole('button', { name: action, description: target });
    },
  });
  // No entry, no count of entries and no timer beside the name.
  expect(found).toEqual([['touch']]);
});

test.each([
  ['Names shapes', 'Record correct trial'],
  ['Greets others', 'Add count'],
])('who records on "%s" in the middle of a comment types on', async (target, name) => {
  const found = devices.map(async (device) => {
    const { page } = device.hand;
    await openTarget(device.hand.page, target);
    const comment = page.getByRole('textbox', { name: 'Target comment' }).filter({ visible: true });
    const start = Date.now();
    await comment.click();
    await page.keyboard.type('Needed help', { delay: 20 });
    // The recording button is pressed between two halves of a sentence, and the field isn't
    // clicked again. The second half arrives in it if the focus has stayed there or come back.
    await device.hand.press(await device.hand.find(named(openTargetScreen(page), name)));
    await page.keyboard.type(' with the last one', { delay: 20 });
    await expect.poll(() => storedSince(device, start).length).toBeGreaterThan(0);
    await sleep(1_500);
    // Read after the wait, so a second entry from the same press would be seen.
    return [await comment.inputValue(), storedSince(device, start).length];
  });
  expect(await Promise.all(found)).toEqual(devices.map(() => ['Needed help with the last one', 1]));
});

test('who presses "End Session" twice confirms no behavior scores', async () => {
  const found = devices.map(async ({ name, hand }) => {
    await backToList(hand.page);
    // A narrow window has the button there.
    await hand.page.getByRole('tab', { name: 'General' }).filter({ visible: true }).last().click();
    // The place is kept because the second press goes to the same spot, whatever the first one has
    // brought up there.
    const place = await hand.find(named(hand.page, 'End Session').last());
    await hand.press(place);
    await sleep(1_000);
    await hand.press(place);
    await sleep(1_000);
    // `isVisible` answers at once without waiting, hence the second of sleep before it. The scores
    // must still be on the screen: had the second press confirmed them, they would be gone. The
    // question stays open, so this test comes last.
    return [name, await hand.page.getByText('Behavior Scores').filter({ visible: true }).first().isVisible()];
  });
  expect(await Promise.all(found)).toEqual(DEVICES.map(({ name }) => [name, true]));
});
