// Changes of a note's checklist. An item is found by its id at any depth.
import type {
  AdditionalActivity,
  CheckedEntry,
  NoteChecklistItem,
} from '../../../services/notes/narrative/noteFormTypes';

/**
 * Every edit of an item goes through here. It builds new arrays and leaves the given ones
 * untouched. An id that is not found changes no content and raises no error.
 */
function changeItem(
  items: readonly NoteChecklistItem[],
  id: string,
  change: (item: NoteChecklistItem) => NoteChecklistItem,
): readonly NoteChecklistItem[] {
  return items.map((item) => {
    // The search does not go below a match, so `change` has to carry the item's children over, as
    // the callers do by spreading the item.
    if (item.id === id) return change(item);
    return item.children ? { ...item, children: changeItem(item.children, id, change) } : item;
  });
}

/**
 * An entry with another id is returned as the same object.
 */
const toggled = <Entry extends CheckedEntry>(entry: Entry, id: string): Entry =>
  entry.id === id ? { ...entry, checked: !entry.checked } : entry;

/**
 * Children and entries keep their own ticks when their parent is toggled.
 */
export const toggleItem = (items: readonly NoteChecklistItem[], id: string): readonly NoteChecklistItem[] =>
  changeItem(items, id, (item) => ({ ...item, checked: !item.checked }));

/** An entry that was filled in or added. */
export const toggleListEntry = (
  items: readonly NoteChecklistItem[],
  itemId: string,
  entryId: string,
): readonly NoteChecklistItem[] =>
  changeItem(items, itemId, (item) => ({
    ...item,
    ...(item.autoPopulatedChildren && {
      autoPopulatedChildren: item.autoPopulatedChildren.map((entry) => toggled(entry, entryId)),
    }),
    ...(item.userAddedChildren && {
      userAddedChildren: item.userAddedChildren.map((entry) => toggled(entry, entryId)),
    }),
  }));

/**
 * Filters the added entries alone, so the id of an automatic entry removes nothing.
 */
export const removeListEntry = (
  items: readonly NoteChecklistItem[],
  itemId: string,
  entryId: string,
): readonly NoteChecklistItem[] =>
  changeItem(items, itemId, (item) => ({
    ...item,
    userAddedChildren: item.userAddedChildren?.filter(({ id }) => id !== entryId),
  }));

/**
 * Stores the text as typed, without trimming, so spaces at the end survive while someone is still
 * writing.
 */
export const typeItemDetail = (
  items: readonly NoteChecklistItem[],
  id: string,
  textValue: string,
): readonly NoteChecklistItem[] => changeItem(items, id, (item) => ({ ...item, textValue }));

export const toggleActivity = (
  activities: readonly AdditionalActivity[],
  id: string,
): readonly AdditionalActivity[] => activities.map((activity) => toggled(activity, id));

// --- Entries that are typed in ---------------------------------------------------------------------

export const ADDITIONAL_ACTIVITY = 'additionalActivity';

/** What is being typed into an open row of the checklist. */
export interface InlineEntry {
  /** The item it will stand under, or `ADDITIONAL_ACTIVITY`. */
  readonly parentId: string;
  /**
   * Untrimmed; addInlineEntry trims it when the entry is added.
   */
  readonly text: string;
}

export interface Checklist {
  readonly checklistItems: readonly NoteChecklistItem[];
  readonly additionalActivities: readonly AdditionalActivity[];
}

/** A blank entry adds nothing. */
export function addInlineEntry(checklist: Checklist, { parentId, text }: InlineEntry): Partial<Checklist> {
  // " Reads " becomes "Reads", and a text of mere spaces becomes empty and ends in the line below.
  const label = text.trim();
  if (!label) return {};
  const { checklistItems, additionalActivities } = checklist;
  // Checked before the items are searched, as this id belongs to none of them. The result holds
  // just the list that changed, so the caller has to merge it into the checklist.
  if (parentId === ADDITIONAL_ACTIVITY) {
    const activity = { id: `addl-${Date.now()}`, label, checked: true };
    return { additionalActivities: [...additionalActivities, activity] };
  }
  // Starts ticked, since typing it in says that it was done. The id joins parent and time, as in
  // 'sup-8-other-1700000000000'. The tick of the parent is not touched.
  const entry = { id: `${parentId}-other-${Date.now()}`, label, checked: true };
  return {
    checklistItems: changeItem(checklistItems, parentId, (item) => ({
      ...item,
      userAddedChildren: [...(item.userAddedChildren ?? []), entry],
    })),
  };
}
