/*
 * Pins what scrubbing removes from texts, nested values, errors and whole events, and what it must
 * leave alone. Several checks use `toBe`, because an untouched value has to come back as the same
 * object. The last test covers the field names that count as patient data.
 */
import { expect, test } from 'vitest';
import { isPhiFieldName } from './isPhiFieldName';
import { scrubEvent } from './scrubEvent';
import { scrubText, scrubValue } from './scrubValue';

// An identifier is replaced only when something stands directly before the tilde, at least two
// groups are joined after it, and one of them has a letter. So "~b12", "~12-34" and a tilde after
// a space stay.
test.each([
  ['mail to jane.doe+x@mail.example.org now', 'mail to <email> now'],
  ['production~jane-doe-example-org opened', 'production~<id> opened'],
  ['a~b-c~d-e', 'a~<id>~<id>'],
  ['a~b12 x~12-34 ~a-b', 'a~b12 x~12-34 ~a-b'],
  ['nothing here', 'nothing here'],
])('%s → %s', (text, scrubbed) => {
  expect(scrubText(text)).toBe(scrubbed);
});

test('copies only what changes, keys included, down to eight levels', () => {
  const clean = { list: [1, 'x'], date: new Date(0) };
  expect(scrubValue(clean)).toBe(clean);
  const dirty = { 'a@b.org': { deep: ['to c@d.org', clean] } };
  expect(scrubValue(dirty)).toEqual({ '<email>': { deep: ['to <email>', clean] } });

  const nest = (levels: number): unknown => (levels === 0 ? 'a@b.org' : { in: nest(levels - 1) });
  // Strings are scrubbed before the depth limit is checked, so a text at depth 8 is still cleaned.
  // With nine levels the object at depth 8 comes back unopened, and the address inside it stays.
  expect(JSON.stringify(scrubValue(nest(8)))).toContain('<email>');
  expect(JSON.stringify(scrubValue(nest(9)))).toContain('a@b.org');
});

test('a scrubbed error keeps its type, its fields and a clean cause', () => {
  class SaveError extends TypeError {
    readonly code = 'E7';
  }
  const clean = new SaveError('plain');
  expect(scrubValue(clean)).toBe(clean);

  const error = new SaveError('for a@b.org', { cause: new Error('c@d.org') });
  const scrubbed = scrubValue(error);
  expect(scrubbed).toBeInstanceOf(SaveError);
  // The class sets no name of its own, so it inherits "TypeError", and the copy must report the
  // same.
  expect(scrubbed).toMatchObject({ message: 'for <email>', code: 'E7', name: 'TypeError' });
  expect(scrubbed.stack).not.toContain('a@b.org');
  expect((scrubbed.cause as Error).message).toBe('<email>');
  // Message, stack and cause must stay non-enumerable on the copy, as they are on an ordinary
  // error; only the class's own field is listed.
  expect(Object.keys(scrubbed)).toEqual(['code']);

  // A DOMException answers name, message and code through getters on its prototype, so a copy has
  // to be made to answer them too.
  const quota = scrubValue(new DOMException('a@b.org', 'QuotaExceededError'));
  expect(quota).toMatchObject({ name: 'QuotaExceededError', message: '<email>', code: 22 });
});

test('an event keeps its user and its support session', () => {
  // The same address stands in the user and in another context: it survives in the first and is
  // replaced in the second.
  const event = scrubEvent({
    message: 'from a@b.org',
    user: { email: 'a@b.org' },
    contexts: { support_session: { engineer_email: 'c@d.org' }, app: { owner: 'a@b.org' } },
  });
  expect(event).toEqual({
    message: 'from <email>',
    user: { email: 'a@b.org' },
    contexts: { support_session: { engineer_email: 'c@d.org' }, app: { owner: '<email>' } },
  });
});

test('recognises names of patient data in every spelling', () => {
  expect(['patient_note', 'First Name', 'date-of.birth', 'DOB', 'learnerName'].every(isPhiFieldName)).toBe(
    true,
  );
  expect(['name', 'emailCount', 'table', 'inpatient'].some(isPhiFieldName)).toBe(false);
});
