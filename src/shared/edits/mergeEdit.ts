// A form is filled once and saved later; the record may have changed in between. So an edit carries what it was made
// from, and its writer merges three states inside the transaction that reads the stored row: what was shown, what the
// person made of it, and what is stored by now. Only what the person changed is written.

/** A text was changed here and elsewhere; only the person can say which one counts. Nothing was written. */
export class ChangedMeanwhileError extends Error {
  override readonly name = 'ChangedMeanwhileError';
  /** The text that is stored by now. */
  readonly stored: string;
  /** Which one it is of several texts that are saved together. */
  readonly field: string;

  constructor(stored: string, field = '') {
    super('The text was changed meanwhile');
    this.stored = stored;
    this.field = field;
  }
}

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

/**
 * As `mergeEditedIds` for a list whose order counts. The order is the person's when they have moved something, else the stored
 * one; what the other side added stands at the end or behind what it was put behind there.
 */
export function mergeEditedOrder(
  shown: readonly string[],
  edited: readonly string[],
  stored: readonly string[],
): string[] {
  const known = new Set(shown);
  const kept = shown.filter((id) => edited.includes(id));
  const hasMoved = edited.filter((id) => known.has(id)).join() !== kept.join();
  const [base, other] = hasMoved ? [edited, stored] : [stored, edited];
  const merged = base.filter((id) => !known.has(id) || other.includes(id));
  const lastKnown = other.findLastIndex((id) => known.has(id));
  for (const [index, id] of other.entries()) {
    if (known.has(id) || merged.includes(id)) continue;
    const before = other.slice(0, index).findLast((earlier) => merged.includes(earlier));
    const place = index > lastKnown ? merged.length : before === undefined ? 0 : merged.indexOf(before) + 1;
    merged.splice(place, 0, id);
  }
  return merged;
}

/** The text to store. Throws `ChangedMeanwhileError` when somebody else has changed it in another way. */
export function mergeEditedText(
  shown: string | null | undefined,
  edited: string | null | undefined,
  stored: string | null | undefined,
  field?: string,
): string {
  const [before, after, now] = [shown, edited, stored].map((text) => text ?? '') as [string, string, string];
  // A new line alone is a change, too.
  if (before === after) return now;
  if (!isSameText(now, before) && !isSameText(now, after)) throw new ChangedMeanwhileError(now, field);
  return after;
}

/** The server may keep white space in another form. */
const isSameText = (one: string, other: string) =>
  one.replace(/\s+/g, ' ').trim() === other.replace(/\s+/g, ' ').trim();

const isSame = (one: unknown, other: unknown) =>
  one === other ||
  (typeof one === 'object' && typeof other === 'object' && JSON.stringify(one) === JSON.stringify(other));
