/*
 * Checks how stored account lists are read, merged and matched. Each stored form goes through the
 * lenient and the strict reading, which agree on sound lists and part on damaged ones.
 */
import { expect, it } from 'vitest';
import {
  CorruptAccountListError,
  type DiscoveredAccount,
  dedupeAccountEntries,
  findSoleOwnerMatch,
  parseAccountList,
  parseAccountListStrict,
} from './accountLists';

const NORTH = {
  name: 'North',
  environmentUrl: 'https://north.example',
  ostrelUrl: 'https://records.example',
  initialSyncUrl: 'https://records.example/sync',
};
const accountOf = (authEmail: string, env = NORTH): DiscoveredAccount => ({ env, authEmail });

it.each([
  ['nothing', null, [], []],
  ['a bare environment of an older version', [NORTH], [accountOf('')], [accountOf('')]],
  ['an account', [accountOf('jane@x.example')], [accountOf('jane@x.example')], [accountOf('jane@x.example')]],
  ['an object', { env: NORTH }, [], CorruptAccountListError],
  [
    'an entry that is none',
    [null, accountOf('jane@x.example')],
    [accountOf('jane@x.example')],
    CorruptAccountListError,
  ],
  ['an empty environment', [{}], [{ env: {}, authEmail: '' }], CorruptAccountListError],
])('reads %s', (_case, stored, lenient, strict) => {
  // Null stays null here: as the text "null" it would parse to something that is no list, and the
  // strict reading would throw instead of giving an empty list.
  const text = stored && JSON.stringify(stored);
  expect(parseAccountList(text)).toEqual(lenient);
  if (Array.isArray(strict)) expect(parseAccountListStrict(text, 'a list')).toEqual(strict);
  else expect(() => parseAccountListStrict(text, 'a list')).toThrow(strict);
});

it('keeps one entry for each environment and person, and prefers the one that names the person', () => {
  // Without an authEmail the owner is this e-mail in lower case, so unnamed and named share one
  // key. Replacing a map value keeps its place, hence named comes before other.
  const unnamed = accountOf('', { ...NORTH, ostrelEmail: 'Jane@x.example' } as typeof NORTH);
  const named = accountOf('jane@x.example');
  const other = accountOf('sam@x.example');
  expect(dedupeAccountEntries([unnamed, other, named])).toEqual([named, other]);
});

it('matches a person on a server only when there is one match', () => {
  // The empty environment URL does not prevent a match, which compares only host and owner.
  const legacy = accountOf('jane@x.example', { ...NORTH, environmentUrl: '' });
  const south = accountOf('jane@x.example', { ...NORTH, name: 'South' });
  expect(findSoleOwnerMatch(legacy, [south, accountOf('sam@x.example')])).toBe(south);
  expect(findSoleOwnerMatch(legacy, [south, accountOf('jane@x.example')])).toBeNull();
});
