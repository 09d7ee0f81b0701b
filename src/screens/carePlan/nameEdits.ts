// The new names of an edit mode, by item. A name that is as it was shown again is no edit: there is nothing to save or to
// discard then, and the item follows what others call it.
export interface NameEdit {
  readonly name: string;
  /** The name that the new one was made from. */
  readonly shown: string;
}

/** With one more name; `shown` is that of the first edit of the item. */
export function withNameEdit<Edit extends NameEdit>(
  edits: ReadonlyMap<string, Edit>,
  id: string,
  edit: Edit,
): ReadonlyMap<string, Edit> {
  const shown = edits.get(id)?.shown ?? edit.shown;
  const changed = new Map(edits);
  if (edit.name === shown) changed.delete(id);
  else changed.set(id, { ...edit, shown });
  return changed;
}

/** The name to save; null for an emptied one, and for the shown one with blanks around it. */
export function nameToSave({ name, shown }: NameEdit): string | null {
  const trimmed = name.trim();
  return trimmed === '' || trimmed === shown.trim() ? null : trimmed;
}
