// A form is filled once and saved later; the record may have changed in between. So an edit carries what it was made
// from, and only what the person changed is written.

/** The fields that the person changed, with their new values. Lists and objects are compared by their content. */
export function changedFields<T extends object>(shown: T, edited: T): Partial<T> {
  const names = Object.keys(edited) as (keyof T)[];
  return Object.fromEntries(
    names.filter((name) => !isSame(shown[name], edited[name])).map((name) => [name, edited[name]]),
  ) as Partial<T>;
}

/**
 * The stored list with what the person added and without what they took out. What others added stays, and what they
 * took out stays out. Ids are compared in any letter case.
 */
export function mergeEditedIds(
  shown: readonly string[],
  edited: readonly string[],
  stored: readonly string[],
): string[] {
  const without = (ids: readonly string[], others: readonly string[]) => {
    const known = new Set(others.map((id) => id.toLowerCase()));
    return ids.filter((id) => !known.has(id.toLowerCase()));
  };
  const removed = without(shown, edited);
  const kept = without(stored, removed);
  return [...kept, ...without(without(edited, shown), kept)];
}

/** The comment to store. What others have written meanwhile stays beside a changed one. */
export function mergeEditedComment(
  shown: string | null | undefined,
  edited: string | null | undefined,
  stored: string | null | undefined,
): string {
  const [before, after, now] = [shown, edited, stored].map((text) => text ?? '') as [string, string, string];
  // A new line alone is a change, too.
  if (before === after) return now;
  if (isSameText(now, before) || isSameText(now, after)) return after;
  return [now, after].filter((text) => text.trim() !== '').join('\n');
}

/** The server may keep white space in another form. */
const isSameText = (one: string, other: string) =>
  one.replace(/\s+/g, ' ').trim() === other.replace(/\s+/g, ' ').trim();

const isSame = (one: unknown, other: unknown) =>
  one === other ||
  (typeof one === 'object' && typeof other === 'object' && JSON.stringify(one) === JSON.stringify(other));
