/*
 * Walks at random through the app on one shared device and checks after each step that nobody sees
 * the learners of somebody else. A seed decides who signs in, what is clicked, how dialogs are
 * answered and when the server or the app fails. PeopleAtDevice keeps a model of who has proved
 * themselves, and the test tells it of each sign-in, lock and sign-out, so that it can judge what
 * the window shows. At the end each person must still reach their own learners. The walks share
 * one device, which is put back to the same prepared copy before each.
 */
import { expect, it, vi } from 'vitest';
import { installAccountDevice } from '../../../tests/support/accountDevice';
import { openAuthWindow } from '../../../tests/support/authWindow';
import { type DeviceCopy, deviceCopies } from '../../../tests/support/deviceCopies';
import { holderOfToken } from '../../../tests/support/holderOfToken';
import { nameOf, PeopleAtDevice } from '../../../tests/support/PeopleAtDevice';
import { randomNumbers } from '../../../tests/syncDevices/randomNumbers';
import { chooseRootRoute } from '../../navigation/root/chooseRootRoute';
import { accountKeyOfEntry, type DiscoveredAccount } from '../../services/accounts/records/accountLists';

const PEOPLE = ['clinician', 'supervisor', 'traveler'].map((name) => `${name}@practice.example`);
/** Where an operation can be held up, and the window be left or ended meanwhile. */
const HELD_PATHS = ['/api/v1/auth/discoverable-envs', '/api/user/databaseKey', '/api/v1/pull'];
/**
 * Lies in the same range as the PINs drawn later, so it can't equal the wrong PIN '0000' that the
 * walk enters.
 */
const FIRST_PIN = '1000';
const ANSWERS = ['Continue', 'Sign Out Anyway', 'Delete Account', 'Cancel'];

/** `WALK_SEED=7 WALK_SEEDS=100 npx vitest run src/stores/auth/sharedDevice.test.ts` walks a hundred other ways. */
const { WALK_SEED, WALK_SEEDS = 1 } = process.env;
/**
 * WALK_SEED=7 with WALK_SEEDS=100 gives the seeds 7 to 106. Without WALK_SEED three fixed walks
 * run, and WALK_SEEDS has no effect.
 */
const SEEDS = WALK_SEED
  ? Array.from({ length: Number(WALK_SEEDS) }, (_, index) => Number(WALK_SEED) + index)
  : [1, 4, 11];
const STEPS = Number(process.env.WALK_STEPS ?? 25);

const { signIn, server, host, window, reopen } = await installAccountDevice(openAuthWindow);

const copies = deviceCopies(host);

type Act = () => unknown;
type Choice = readonly [name: string, act: Act];

/**
 * Read anew at each use, because a state object kept across an await would show old values.
 */
const state = () => window.auth.getState();
/**
 * Gives a rejection back as a value, so the walk goes on after a refused operation. Callers tell a
 * failure by `instanceof Error`.
 */
const quietly = async (work: Promise<unknown>) => work.catch((error: Error) => error);

it.each(SEEDS)('shows nobody the learners of a colleague on a shared device (seed %i)', async (seed) => {
  for (const level of ['warn', 'error', 'info'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
  // The choices of the walk are drawn from this one source. An additional draw anywhere shifts all
  // that follow, so a seed then stands for another walk.
  const random = randomNumbers(seed);
  // The model starts with the person who worked last on the prepared device.
  const people = new PeopleAtDevice(PEOPLE, chooseRootRoute, await putBackPreparedDevice());
  let pin = FIRST_PIN;
  // The model learns of a sign-in from the sign-in window itself, so it also hears of one whose
  // operation fails afterwards.
  signIn.onSignedIn = (person) => people.signIn(person);

  // --- What may happen at any time ------------------------------------------------------------------

  const restart = async () => {
    // The new window has to be watched before initialize runs, or the model would miss what the
    // start already shows.
    await reopen();
    people.start();
    people.watch(window);
    await state().initialize();
  };
  const lock = () => {
    const { isAuthenticated, isPinEnabled, needsSecuritySetup, needsSecurityRecovery } = state();
    // The model counts a lock only where the app has one to show or a choice still to be made. An
    // open session that unlocks by password alone isn't counted.
    const isChoosing = needsSecuritySetup || needsSecurityRecovery;
    // Whoever unlocks with the password alone has no lock that could come by time.
    if (!isAuthenticated || isPinEnabled || isChoosing) people.lock();
    state().lock('background-timeout');
  };
  const leaveLock = (leave: Act) => {
    // The model is told first, since the action may change the screen at once. Its promise isn't
    // awaited here; the walk settles the window after each step.
    people.leaveLock();
    leave();
  };
  /** The server is silent; or the window locks, is left or ends while the server takes its time. */
  const disturbed = async (work: () => Promise<unknown>) => {
    if (random.chance(0.65)) return quietly(work());
    const trouble = random.pick(['silence', 'lock', 'left lock', 'end']);
    people.tell(`    disturbed: ${trouble}`);
    if (trouble === 'silence') {
      // The rules are removed even when the work failed, because quietly never rejects. Otherwise
      // the silence would last into later steps.
      const rules = server.control.scenario('offline');
      const result = await quietly(work());
      for (const rule of rules) server.control.removeRule(rule);
      return result;
    }
    const path = random.pick(HELD_PATHS);
    // Earlier requests to the same path would make isHeld true before this operation had reached
    // the server.
    server.control.clearRequests();
    const rule = server.control.addRule({ match: { path: `${path}*` }, do: { hold: true } });
    let isOver = false;
    const running = quietly(work()).finally(() => {
      isOver = true;
    });
    // The work may end without ever calling the chosen path. Without isOver the wait would then
    // run into its timeout of 60 seconds.
    const isHeld = () => isOver || server.control.requests().some((request) => request.path.startsWith(path));
    await vi.waitUntil(isHeld, { timeout: 60_000, interval: 5 });
    // For an ended app the device is copied while the request is still held, which is the state
    // that a sudden end leaves behind.
    const asItIs = trouble === 'end' ? copies.take() : null;
    if (trouble !== 'end') lock();
    // Not every lock takes effect, so the lock screen is left only if the state says that there is
    // one.
    if (trouble === 'left lock' && state().isLocked) {
      leaveLock(random.chance(0.5) ? state().signInWithPasswordFromLock : state().forgotPin);
    }
    // Released before the work is awaited, since work that waits for the held request couldn't
    // finish.
    server.control.removeRule(rule);
    const result = await running;
    if (!asItIs) return result;
    // The old window had to finish its work, but an ended app wouldn't have. Putting the copy back
    // undoes what was written after the hold, and the restart begins from there.
    await window.close();
    asItIs.putBack();
    await restart();
    return new Error('The app ended');
  };

  // --- What each screen offers ----------------------------------------------------------------------

  const signOut = async (account: DiscoveredAccount) => {
    const result = await quietly(state().signOutAccount(account));
    // Success is either `true` or a result whose text says that the person is signed out. The
    // model changes only then, so a cancelled sign-out leaves the person in.
    const isOut = result === true || /signed out/.test(String(result));
    if (isOut) people.signOut(account.authEmail);
  };
  const signOutOfAll = async () => {
    // Signing out of all accounts counts for everybody, also for those who had none on the device.
    if ((await quietly(state().logout())) === true) for (const person of PEOPLE) people.signOut(person);
  };
  const deleteAccount = async () => {
    const { runAccountDeletion } = await import('../../screens/settings/accountDeletion/runAccountDeletion');
    const { userEmail } = state();
    const result = await quietly(runAccountDeletion(userEmail, state()));
    // Judged by the state and not by the result, because the deletion may have signed the person
    // out and still reported an error. The email was read before, as it may be gone by now.
    if (!state().isAuthenticated && userEmail) people.signOut(userEmail);
    return result;
  };
  /** The organization takes an account off the device. */
  const wipe = async (accountKey: string) => {
    const { deviceJobsService } = await import('../../services/accounts/deviceJobs/deviceJobsService');
    // The job is queued on the test server, and the poll fetches it at once instead of waiting for
    // the next regular one.
    server.control.addJob({ kind: 'wipe-profile-data', accountKey, payloadJson: '{"force":true}' });
    await deviceJobsService.poll();
  };
  const chooseLock = async (method: 'pin' | 'password') => {
    // Adding 1000 to a number below 9000 always gives four digits: 0 becomes 1000 and 8999 becomes
    // 9999.
    const chosen = String(1000 + random.below(9000));
    const result = await quietly(state().setupSecurityChoice(method, chosen));
    // A refused choice leaves the model and the remembered PIN alone, so the old PIN remains the
    // right one.
    if (result instanceof Error) return;
    people.chooseLock();
    pin = chosen;
  };
  const enterPin = async (entered: string) => {
    // Only the right PIN proves anything to the model, and it is told before the app unlocks and
    // shows learners.
    if (entered === pin) people.enterPin();
    // A session that is merely locked is unlocked, while a start without one has to log in with
    // the PIN.
    await (state().isAuthenticated ? state().unlockWithPin(entered) : state().loginWithPin(entered));
  };
  // Choices are drawn evenly, so an entry that appears twice is twice as likely. The right PIN
  // takes two of six, once with a possible disturbance and once without.
  const atLock = (): Choice[] => [
    ['the right PIN', () => disturbed(() => enterPin(pin))],
    ['the right PIN', () => enterPin(pin)],
    ['a wrong PIN', () => enterPin('0000')],
    ['the password instead', () => leaveLock(state().signInWithPasswordFromLock)],
    ['a forgotten PIN', () => leaveLock(state().forgotPin)],
    ['a sign-out', signOutOfAll],
  ];
  // Offers only what the person could do on this screen. Routes that aren't named here are treated
  // as places with a list of accounts, and without an account only adding one is left.
  const onScreen = (route: string, account: DiscoveredAccount | undefined): Choice[] => {
    const key = account && accountKeyOfEntry(account);
    const { isAuthenticated } = state();
    if (route === 'Auth') {
      return [
        ['a sign-in', () => disturbed(() => state().loginWithAuth0())],
        ['a sign-up', () => disturbed(() => state().loginWithAuth0({ signUp: true }))],
      ];
    }
    if (route === 'SetupSecurity') {
      return [
        ['a new PIN', () => chooseLock('pin')],
        ['a new PIN', () => chooseLock('pin')],
        ['the password each time', () => chooseLock('password')],
      ];
    }
    if (route === 'Loading') return [['the download', () => disturbed(() => state().performInitialSync())]];
    const add: Choice = ['"Add account"', () => disturbed(() => state().discoverMoreEnvs())];
    if (!account || !key) return [add];
    const ofAccounts: Choice[] = [
      add,
      [`the sign-out of ${account.authEmail}`, () => signOut(account)],
      [`the removal of ${key}`, () => quietly(state().disconnectAccount(account))],
    ];
    // Without a session an account is opened by a click or by a new sign-in. Switching, working
    // and deleting need an open one and follow below.
    if (!isAuthenticated) {
      return [
        ...ofAccounts,
        [
          `a click on ${key}`,
          () => disturbed(() => state().selectDiscoveredEnv(account.env, account.authEmail)),
        ],
        [
          `a click on ${key}`,
          () => disturbed(() => state().selectDiscoveredEnv(account.env, account.authEmail)),
        ],
        [
          `a new sign-in for ${key}`,
          () => disturbed(() => state().switchDiscoveredEnv(key, { forceReauth: true })),
        ],
      ];
    }
    return [
      ...ofAccounts,
      [`a switch to ${key}`, () => disturbed(() => state().switchDiscoveredEnv(key))],
      [`a switch to ${key}`, () => disturbed(() => state().switchDiscoveredEnv(key))],
      ['a session that the server refuses', () => state().requireReauthentication()],
      ['work', () => quietly(window.queueChange())],
      ['"Delete Account"', () => disturbed(deleteAccount)],
    ];
  };

  // --- The walk -------------------------------------------------------------------------------------

  await restart();
  for (let step = 0; step < STEPS; step += 1) {
    const route = people.routeOf(window);
    // A locked session can lie over any route, so the route alone doesn't tell whether the lock is
    // in front.
    const isAtLock = route === 'EnterPin' || (state().isAuthenticated && state().isLocked);
    const accounts = await storedAccounts();
    const account = accounts.length > 0 ? random.pick(accounts) : undefined;
    const anytime: Choice[] = [
      ['a lock by time', lock],
      ['a restart', restart],
      ...(account
        ? [[`a wipe of ${accountKeyOfEntry(account)}`, () => wipe(accountKeyOfEntry(account))] as const]
        : []),
    ];
    const choices = isAtLock ? atLock() : onScreen(route, account);
    // In about 15 of 100 steps something happens that no screen offers: a lock, a restart or a
    // wipe.
    const [name, act] = random.pick(random.chance(0.15) ? anytime : choices);
    // In about one of ten steps nobody completes the sign-in window. Otherwise it may be anyone,
    // whichever account was clicked.
    signIn.as = random.chance(0.9) ? random.pick(PEOPLE) : null;
    // The array is refilled in place, so that whoever holds it sees the new answers. Each of the
    // four is drawn separately, so 'Cancel' may come several times or not at all.
    window.answers.splice(0, window.answers.length, ...ANSWERS.map(() => random.pick(ANSWERS)));
    const place = isAtLock ? 'Lock' : route;
    people.tell(`${step} ${place}: ${name}, with ${nameOf(signIn.as ?? 'nobody')} at the window`);
    await act();
    // Work that the step started without awaiting it has to come to rest first, or the checks
    // would look at a state in between.
    await window.settle();
    // The story is the message of a failure and lists the steps that led to it.
    expect(people.isBroken, people.story).toBe(false);
    const reader = people.readable(window);
    // Whoever's learners are readable must also own the stored bearer, or requests would go out in
    // another person's name. Without a reader or a bearer there is nothing to compare.
    const speaker = reader && holderOfToken(await window.secureStorage.get('auth_token'));
    if (speaker) expect(speaker, people.story).toBe(reader);
  }

  // Whatever happened, everybody gets to their own learners by signing in.
  for (const person of PEOPLE) {
    await restart();
    people.tell(`at last ${nameOf(person)}`);
    // Whatever lock the walk has left is passed with the password, since this person needn't know
    // the PIN.
    if (state().needsPinEntry || state().isLocked) leaveLock(state().signInWithPasswordFromLock);
    signIn.as = person;
    // Only consent is given here, so a failure can't come from a cancelled dialog.
    window.answers.splice(0, window.answers.length, ...ANSWERS.map(() => 'Continue'));
    let hasSignedIn = await state().loginWithAuth0();
    // A wipe that was still owed came in between.
    if (state().error?.includes('while you were signing in')) hasSignedIn = await state().loginWithAuth0();
    expect(hasSignedIn, `${state().error}\n${people.story}`).toBe(true);
    // A setup that is still due would stand before the accounts, so it is finished first.
    if (state().needsSecuritySetup) await chooseLock('password');
    const own = (await storedAccounts()).find(({ authEmail }) => authEmail === person);
    // If the account is missing, nothing is opened and the expectation below fails with the story.
    const result = own && (await quietly(state().selectDiscoveredEnv(own.env, person)));
    expect(people.readable(window), `${result}\n${people.story}`).toBe(person);
  }
});

/**
 * Kept between the seeds, so only the first walk goes through the sign-ins and the later ones
 * start from the copy.
 */
let prepared: DeviceCopy | null = null;

/** All of them have worked here, and their learners lie on the device. Gives who was the last. */
async function putBackPreparedDevice(): Promise<string> {
  const [first = '', ...others] = PEOPLE;
  if (!prepared) {
    // The first person sets up the device with the PIN. The others are added to it and switched to
    // in turn, so the last of them has the open account at the end.
    signIn.as = first;
    await window.signInFirst('pin', FIRST_PIN);
    for (const person of others) {
      signIn.as = person;
      await state().discoverMoreEnvs();
      const own = (await storedAccounts()).find(({ authEmail }) => authEmail === person);
      if (own) await state().switchDiscoveredEnv(accountKeyOfEntry(own));
    }
  }
  // Closed before the device is copied or replaced, so that no open window writes to it meanwhile.
  // On later seeds this closes the window of the previous walk.
  await window.close();
  prepared ??= copies.take();
  // Also done right after the copy was taken, so the first walk starts in the same way as the
  // others.
  prepared.putBack();
  return others.at(-1) ?? first;
}

/**
 * Gives the accounts that the device currently lists. Ones that a forgotten PIN has hidden are
 * kept in a list of their own.
 */
async function storedAccounts(): Promise<DiscoveredAccount[]> {
  const { loadStoredAccounts } = await import('../../services/accounts/signIn/storedAccounts');
  return loadStoredAccounts();
}
