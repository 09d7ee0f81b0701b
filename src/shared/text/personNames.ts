// Rules for names of people, which come both as "First Last" and as "Last, First".
import { containsText } from './displayText';

export function givenNameFromDisplayName(name: string | null | undefined): string {
  const trimmed = name?.trim() ?? '';
  const given = trimmed.slice(trimmed.indexOf(',') + 1).trim();
  const firstWord = given.split(/\s+/)[0] ?? '';
  return firstWord.replace(/^,+|,+$/g, '').trim();
}

/** Whether the full name is made of these names in either order; middle names may stand between. */
export function nameMatches(
  fullName: string | null | undefined,
  firstName: string | null | undefined,
  lastName: string | null | undefined,
): boolean {
  const full = wordsOf(fullName);
  const first = wordsOf(firstName);
  const last = wordsOf(lastName);
  if (first.length === 0 || last.length === 0 || full.length < first.length + last.length) return false;
  return (
    (startsWith(full, first) && startsWith(full.slice(-last.length), last)) ||
    startsWith(full, [...last, ...first])
  );
}

/** Whether a search finds who has these names. Typed words may stand apart in them: "Ana Ruiz" finds "Ana María López Ruiz". */
export function isNamedLike(names: readonly (string | null | undefined)[], wanted: string): boolean {
  if (names.some((name) => containsText(name, wanted))) return true;
  const words = wordsOf(wanted);
  return words.length > 1 && words.every((word) => containsText(names.join(' '), word));
}

export interface SplitName {
  readonly first: string;
  readonly last: string | null;
}

/** A credential such as "BCBA" or "M.A.", or a suffix such as "Jr.". */
const isNameSuffix = (part: string): boolean => /^[A-Z][A-Z.-]+$/.test(part) || /^\S*\.\S*$/.test(part);

/** "Ada Moss", also of "Moss, Ada" and of "Ada Moss, BCBA". Behind a last name alone stands the first one: "Moss, TJ". */
export function spokenName(name: string | null | undefined): string {
  const [surname = '', ...others] = (name ?? '')
    .split(',')
    .map((part) => part.trim())
    .filter(Boolean);
  const given = others.find((part) => !isNameSuffix(part)) ?? (/\s/.test(surname) ? undefined : others[0]);
  return given === undefined ? surname : `${given} ${surname}`;
}

/** First and last name of a display name; of more than two words those between are left out, as are suffixes. */
export function splitDisplayName(name: string | null | undefined): SplitName {
  const words = spokenName(name).split(/\s+/);
  return { first: words[0] ?? '', last: words.length > 1 ? (words.at(-1) ?? null) : null };
}

/** "Ada M." */
export function shortProviderName(name: string): string {
  const { first, last } = splitDisplayName(name);
  return last ? `${first} ${last[0]}.` : first;
}

const wordsOf = (name: string | null | undefined): string[] =>
  (name ?? '')
    .toLowerCase()
    .split(/[\s,]+/)
    .filter(Boolean);

const startsWith = (words: readonly string[], start: readonly string[]): boolean =>
  start.every((word, index) => words[index] === word);
