// What the narrative says about one item of the session's checklist, whatever the item is.
import type { CheckedEntry, NoteChecklistItem } from './noteFormTypes';
import { joinWithAnd, withFinalPeriod } from './textRules';

export const narrativeName = ({ narrativeLabel, label }: NoteChecklistItem): string =>
  narrativeLabel ?? label;

export const isChecked = ({ checked }: CheckedEntry): boolean => checked;

/** Whether entries stand in the item's lists, ticked or not. */
export const hasListChildren = (item: NoteChecklistItem): boolean =>
  Boolean(item.autoPopulatedChildren?.length || item.userAddedChildren?.length);

export const checkedListEntries = (item: NoteChecklistItem | undefined): string[] =>
  [...(item?.autoPopulatedChildren ?? []), ...(item?.userAddedChildren ?? [])]
    .filter(isChecked)
    .map(({ label }) => label);

/** The text typed under an item that has no list. */
export const itemFreeText = (item: NoteChecklistItem | undefined): string =>
  !item || hasListChildren(item) ? '' : typedText(item);

export const typedText = (item: NoteChecklistItem | undefined): string => item?.textValue?.trim() ?? '';

/** "label: text.", or "label." without a text. */
export const labelledSentence = (label: string, text: string): string =>
  text ? `${label}: ${withFinalPeriod(text)}` : `${label}.`;

/** A heading line over one line for each entry. */
export const listUnder = (heading: string, entries: readonly string[]): string =>
  [heading, ...entries.map((entry) => `- ${entry}`)].join('\n');

export function listedItemSentence(
  label: string,
  item: NoteChecklistItem | undefined,
  isInline = false,
): string {
  const entries = checkedListEntries(item);
  if (entries.length === 0) return labelledSentence(label, itemFreeText(item));
  return isInline ? labelledSentence(label, joinWithAnd(entries, true)) : listUnder(`${label}:`, entries);
}
