/*
 * Checks the in-memory copy of the preferences against the page's local storage: which side wins
 * at hydration, how stored text becomes typed values, and what callers learn when the store fails.
 * Ordinary getters answer from memory and the early ones from the store, so the tests compare both
 * to see where a value lives. Failures are observed through the mocked console.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installBrowserGlobals } from '../../../tests/support/browserGlobals';
import { PreferencesStorage } from './preferencesStorage';

const page = installBrowserGlobals();
/**
 * Writes behind the back of the instance under test, as an earlier run or another window would.
 */
const store = (key: string, value: string) => page.localStorage.setItem(`@brevanvima:${key}`, value);
let preferences: PreferencesStorage;

beforeEach(() => {
  page.reset();
  preferences = new PreferencesStorage();
  for (const channel of ['log', 'warn'] as const) vi.spyOn(console, channel).mockReturnValue();
});
afterEach(() => vi.restoreAllMocks());

test('what this run wrote or removed wins over what the store held', async () => {
  store('kept', 'old');
  store('written', 'old');
  store('removed', 'old');
  page.localStorage.setItem('other', 'x');
  preferences.setString('written', 'new');
  preferences.remove('removed');
  await Promise.all([preferences.init(), preferences.init()]);
  expect(preferences.getAllKeys().sort()).toEqual(['kept', 'written']);
  expect(preferences.getString('written')).toBe('new');

  // Hydration happens once, so the second init reads nothing and memory keeps 'old'; only the
  // early getter sees the new value.
  store('kept', 'from another window');
  await preferences.init();
  expect(preferences.getString('kept')).toBe('old');
  expect(await preferences.earlyGetString('kept')).toBe('from another window');
  expect(await new PreferencesStorage().earlyGetString('removed')).toBeNull();
});

test('a failed init is tried again by the next caller', async () => {
  store('a', '1');
  // Fails the first key lookup only. The error is caught inside init, which warns and stays
  // unhydrated, so the next call reads again.
  const key = vi.spyOn(page.localStorage, 'key').mockImplementationOnce(() => {
    throw new Error('disk');
  });
  await preferences.init();
  expect(preferences.getString('a')).toBeUndefined();
  expect(console.warn).toHaveBeenCalledOnce();
  key.mockRestore();
  await preferences.init();
  expect(preferences.getString('a')).toBe('1');
});

test('reads typed values', () => {
  for (const [key, value] of [
    ['t', 'true'],
    ['T', 'TRUE'],
    ['n', '4.5'],
    ['abc', 'abc'],
    ['empty', ''],
  ] as const) {
    preferences.setString(key, value);
  }
  expect([preferences.getBoolean('t'), preferences.getBoolean('T')]).toEqual([true, false]);
  // Number('') is 0, so an empty string reads as 0, while 'abc' gives NaN and therefore undefined.
  expect(['n', 'abc', 'empty', 'none'].map((key) => preferences.getNumber(key))).toEqual([
    4.5,
    undefined,
    0,
    undefined,
  ]);
  // Empty text returns before JSON.parse and causes no warning; 'abc' reaches the parser and does.
  expect(preferences.getObject('empty')).toBeUndefined();
  expect(console.warn).not.toHaveBeenCalled();
  expect(preferences.getObject('abc')).toBeUndefined();
  expect(console.warn).toHaveBeenCalledOnce();
});

test('a write that the store refuses stays readable, and only awaited writes tell', async () => {
  page.localStorage.failWith(new Error('No space left on device'));
  preferences.setObject('list', [1]);
  await vi.waitFor(() => expect(console.log).toHaveBeenCalledOnce()); // expected: a full disk
  // Only setObject treats a full disk as expected, so the same error from setNumber becomes a
  // warning.
  preferences.setNumber('n', 1);
  await vi.waitFor(() => expect(console.warn).toHaveBeenCalledOnce());
  expect(preferences.getObject('list')).toEqual([1]);
  await expect(preferences.setStringAsync('a', 'b')).rejects.toThrow('No space left');
});

test('many pairs are stored together or not at all', async () => {
  store('a', 'old');
  const setItem = page.localStorage.setItem;
  vi.spyOn(page.localStorage, 'setItem').mockImplementation((key, value) => {
    // 'a' is already overwritten when 'b' fails, so this exercises the rollback. The result is
    // read from the store because memory holds 'new' by then.
    if (key.endsWith('b')) throw new Error('full');
    setItem(key, value);
  });
  await expect(
    preferences.setManyStringsAsync([
      ['a', 'new'],
      ['b', 'new'],
    ]),
  ).rejects.toThrow('full');
  expect(await preferences.earlyGetString('a')).toBe('old');
});

test('clearing removes what this window knows, and nothing else', async () => {
  store('unknown', 'x');
  preferences.setString('known', 'x');
  // 'unknown' was never hydrated, so it is not among the keys that are cleared.
  preferences.clearAll();
  expect(await preferences.earlyGetAllKeys()).toEqual(['unknown']);
  expect(await preferences.isFreshInstall()).toBe(false);
  page.localStorage.clear();
  expect(await preferences.isFreshInstall()).toBe(true);
});
