// The edits of a form that follows its record while somebody works in it. Each edited field remembers what it was made
// from: what others change meanwhile shows up in every other field, and in a list beside the person's own changes.
import { changedFields } from './mergeEdit';

export interface FormEdits<Values> {
  readonly edited: Partial<Values>;
  /** What the edited fields showed before. */
  readonly shown: Partial<Values>;
}

/** How an edit of a field is brought into what is stored by now. A field without a merge is edited as a whole. */
export type FieldMerges<Values> = {
  readonly [Name in keyof Values]?: (
    shown: Values[Name],
    edited: Values[Name],
    stored: Values[Name],
  ) => Values[Name];
};

export const NO_FORM_EDITS = { edited: {}, shown: {} } as const;

const namesOf = <Values>(part: Partial<Values>) => Object.keys(part) as (keyof Values)[];

/** With a further edit, made in a form over `stored`. */
export function withEdits<Values extends object>(
  { edited, shown }: FormEdits<Values>,
  part: Partial<Values>,
  stored: Values,
  merges: FieldMerges<Values>,
): FormEdits<Values> {
  const before = { ...shown };
  for (const name of namesOf(part)) {
    // A merged field has shown what is stored by now.
    if (merges[name] || !(name in edited)) before[name] = stored[name];
  }
  return { edited: { ...edited, ...part }, shown: before };
}

/** The edited fields as they read over what is stored by now; one that was put back follows the record again. */
export function editsOver<Values extends object>(
  { edited, shown }: FormEdits<Values>,
  stored: Values,
  merges: FieldMerges<Values>,
): Partial<Values> {
  const changed = changedFields(shown, edited);
  const read = <Name extends keyof Values>(name: Name): Values[Name] => {
    if (!(name in changed)) return stored[name];
    const [before, after] = [shown[name], edited[name]] as [Values[Name], Values[Name]];
    const merge = merges[name];
    return merge ? merge(before, after, stored[name]) : after;
  };
  return Object.fromEntries(namesOf(edited).map((name) => [name, read(name)])) as Partial<Values>;
}

/** What was edited while `saved` was stored; it was made from that. */
export function editsSince<Values extends object>(
  current: FormEdits<Values>,
  saved: FormEdits<Values>,
): FormEdits<Values> {
  const later = namesOf(current.edited).filter((name) => current.edited[name] !== saved.edited[name]);
  const partOf = (values: Partial<Values>) =>
    Object.fromEntries(later.map((name) => [name, values[name]])) as Partial<Values>;
  return { edited: partOf(current.edited), shown: partOf({ ...current.shown, ...saved.edited }) };
}
