/*
 * Plays two windows of one device and checks what one learns of the other's removals, freezes and
 * notices. Each window is its own load of the modules, with its own module state, while both share
 * the page's globals and storage. What crosses over must therefore have gone through those, and
 * background work is polled for.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { page } from '../../../../tests/support/installedBrowserGlobals';

const ACCOUNT = 'north~jane-practice-example';
const OTHER = 'south~jane-practice-example';
const JANE = 'jane@practice.example';

type Window = Awaited<ReturnType<typeof openWindow>>;
let first: Window;
let second: Window;

/** One more window of the same device. */
async function openWindow() {
  // Forgetting the loaded modules gives the imports below fresh counters and sets. Imports of one
  // call still share instances, so a window's functions agree among themselves.
  vi.resetModules();
  return {
    marks: await import('./accountMarks'),
    ...(await import('../markAccountRemoved')),
    ...(await import('../readmitAccounts')),
    freeze: await import('./frozenAccounts'),
    notices: await import('./removedAccessNotices'),
    gate: await import('../../../ground/platform/commandGate'),
    preferences: (await import('../../../ground/storage/preferencesStorage')).preferencesStorage,
  };
}

beforeEach(async () => {
  page.reset();
  first = await openWindow();
  second = await openWindow();
});

describe('a removed account', () => {
  it('is removed in every window, and what began before stays stopped after a readmission', async () => {
    // Taken before the wipe, as a queued operation would do, so that it can be compared after the
    // readmission.
    const before = second.marks.currentWipeGeneration();
    await first.markAccountRemoved(ACCOUNT);
    expect([first, second].map(({ marks }) => marks.isAccountRemoved(ACCOUNT))).toEqual([true, true]);
    expect(second.marks.isAccountRemoved(OTHER)).toBe(false);

    second.readmitAccounts([ACCOUNT]);
    expect([first, second].map(({ marks }) => marks.isAccountRemoved(ACCOUNT))).toEqual([false, false]);
    // Readmission clears the removed mark but leaves the wipe's generation in storage, which is
    // still higher than the one taken before. A generation taken now equals the highest mark and
    // is not below it, so new work may run.
    expect([first, second].map(({ marks }) => marks.wipedSince(ACCOUNT, before))).toEqual([true, true]);
    expect(second.marks.wipedSince(ACCOUNT, second.marks.currentWipeGeneration())).toBe(false);
    // The marks are gone when readmitAccounts returns, but the stored list changes in the
    // background, so this has to be polled.
    await vi.waitFor(async () => expect(await first.wasRemovedByWipe(ACCOUNT)).toBe(false));
  });

  it('is known to the window that removed it when marks cannot be shared', async () => {
    // With no storage a mark counts as written, and each window falls back on its own set of
    // removed accounts; the second window's set is empty.
    Object.defineProperty(globalThis, 'localStorage', { value: undefined, configurable: true });
    await first.markAccountRemoved(ACCOUNT).catch(() => undefined);
    expect([first, second].map(({ marks }) => marks.isAccountRemoved(ACCOUNT))).toEqual([true, false]);
  });

  it('refuses to go on where other windows could not be told', async () => {
    // Storage that is present but refuses the write is a failure, unlike storage that is absent.
    vi.spyOn(page.localStorage, 'setItem').mockImplementation(() => {
      throw new Error('quota exceeded');
    });
    await expect(first.markAccountRemoved(ACCOUNT)).rejects.toThrow(
      'the removed-account mark could not be recorded for other windows',
    );
  });
});

describe('a frozen account', () => {
  it('lets saves under way finish in other windows before it is frozen', async () => {
    let finishSave: () => void = () => undefined;
    // The save stays open until finishSave is called, which does nothing before the gate has run
    // this work.
    const save = second.gate.runCarePlanCommand(
      () =>
        new Promise<void>((resolve) => {
          finishSave = resolve;
        }),
    );
    await Promise.resolve();
    const token = second.freeze.freezeToken(ACCOUNT);
    const freezing = first.freeze.freezeAccount(ACCOUNT);
    // Only after the other window is seen closing may the save end; otherwise the test would not
    // show that the freeze waited for it.
    await vi.waitFor(() => expect(second.freeze.freezeState(ACCOUNT)).toBe('closing'));
    finishSave();
    await save;
    await freezing;
    expect(second.freeze.freezeState(ACCOUNT)).toBe('frozen');
    // The token changes with the freeze, so work that kept an earlier one can tell that something
    // happened in between.
    expect(second.freeze.freezeToken(ACCOUNT)).not.toBe(token);
    expect(second.freeze.freezeState(OTHER)).toBeNull();

    await second.freeze.unfreezeAccounts([ACCOUNT]);
    expect(first.freeze.freezeState(ACCOUNT)).toBeNull();
  });
});

describe('the notice of a removed access', () => {
  const messageFor = async ({ notices }: Window, email?: string) =>
    (await notices.getRemovedAccessNotice(email)).message;

  it('is shown to the person it concerns, in every window, until it is dismissed', async () => {
    const changes = vi.fn();
    second.notices.onRemovedAccessNoticesChanged(changes);
    await first.notices.recordRemovedAccessNotice(ACCOUNT, { identity: JANE, revoked: false });
    await vi.waitFor(() => expect(changes).toHaveBeenCalled());
    // Spaces and capitals in the e-mail do not hide the notice from its person.
    expect(await messageFor(second, ' Jane@Practice.Example ')).toBe(
      'An account was removed from this device by your organization.',
    );
    expect(await messageFor(second, 'sam@practice.example')).toBeNull();

    // Both notices now concern Jane, and the message for revoked access is the one shown.
    await first.notices.recordRemovedAccessNotice(OTHER, { identity: JANE, revoked: true });
    const shown = await second.notices.getRemovedAccessNotice(JANE);
    expect(shown.message).toBe('Your organization has removed your Vima access.');
    await second.notices.dismissRemovedAccessNotices(shown.who, 'sam@practice.example');
    expect(await messageFor(first, JANE)).not.toBeNull();
    await second.notices.dismissRemovedAccessNotices(shown.who, JANE);
    expect(await messageFor(first, JANE)).toBeNull();
  });

  it('of an older version is everybody’s', async () => {
    // Bare values name no person, so there is no identity to compare with Jane's.
    await first.preferences.setStringAsync('removed_access_notices', JSON.stringify(['an id', 7]));
    expect(await messageFor(second, JANE)).toBe('Your organization has removed your Vima access.');
  });
});
