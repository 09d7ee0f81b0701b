// Rules for names of people, which come both as "First Last" and as "Last, First".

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

const wordsOf = (name: string | null | undefined): string[] =>
  (name ?? '')
    .toLowerCase()
    .split(/[\s,]+/)
    .filter(Boolean);

const startsWith = (words: readonly string[], start: readonly string[]): boolean =>
  start.every((word, index) => words[index] === word);
