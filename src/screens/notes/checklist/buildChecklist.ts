// Builds the checklist of a note: the items of its kind, narrowed to what a configured template lists, with the day's
// activity under them.
import type { AutoPopulatedItems } from '../../../services/notes/NdtAutoPopulationService';
import { fillLearnerToken, tokenizeLearnerName } from '../../../services/notes/narrative/learnerToken';
import { MISSING_SECTION_PLACEHOLDERS } from '../../../services/notes/narrative/missingSectionPlaceholders';
import type { NoteChecklistItem } from '../../../services/notes/narrative/noteFormTypes';
import type { NoteTemplateType } from '../../../services/notes/template/noteTemplateType';
import { AUTO_POPULATED_ITEM_KEYS, BUILT_IN_ITEMS, type BuiltInItem } from './checklistTables';

export interface ChecklistSources {
  /**
   * Picks the built-in list. A type that has none in BUILT_IN_ITEMS gives an empty checklist.
   */
  readonly templateType: NoteTemplateType;
  /** As notes name the learner. */
  readonly learnerName: string;
  /**
   * Decides whether "{trainee}" reads "player" or "behavior technician".
   */
  readonly isDirClient: boolean;
  /** The labels that a configured template lists. */
  readonly options: readonly string[] | null;
}

export function buildChecklist(sources: ChecklistSources): NoteChecklistItem[] {
  const { templateType, learnerName, isDirClient, options } = sources;
  const trainee = isDirClient ? 'player' : 'behavior technician';
  // `replace` with a string changes the first match alone, so a text may hold "{trainee}" once.
  const fill = (text: string) => fillLearnerToken(text, learnerName).replace('{trainee}', trainee);
  const items = (BUILT_IN_ITEMS[templateType] ?? []).map((item) => toChecklistItem(item, fill));
  // With null or an empty list of options the built-in items stay whole. Options do not make a
  // checklist by themselves: if the type has no built-in items, the result is empty whatever the
  // template lists.
  return options?.length && items.length > 0 ? narrowChecklist(items, options, learnerName) : items;
}

/** A list that could not be read shows in the item's placeholder. */
export function attachDayActivity(
  items: readonly NoteChecklistItem[],
  activity: AutoPopulatedItems,
): NoteChecklistItem[] {
  return items.map((item) => {
    const section = AUTO_POPULATED_ITEM_KEYS[item.id];
    // Children are visited before the item's own section is looked at, because an item without
    // one, such as 'sup-3', can hold one that has it, such as 'sup-4'. Spreading undefined adds no
    // key.
    const children = item.children && { children: attachDayActivity(item.children, activity) };
    if (!section) return { ...item, ...children };
    if (activity[section].length > 0) {
      return { ...item, ...children, autoPopulatedChildren: activity[section] };
    }
    // Reached with an empty list, which means either that nothing happened that day or that
    // reading failed. In the first case the built-in placeholder stands, as it already says that
    // nothing was found.
    const isMissing = activity.failedSections.includes(section);
    return {
      ...item,
      ...children,
      ...(isMissing && { textInputPlaceholder: MISSING_SECTION_PLACEHOLDERS[section] }),
    };
  });
}

/**
 * Optional keys are set just when the table has them. `configLabel` is copied unfilled, since it
 * is compared with the template and not shown.
 */
function toChecklistItem(item: BuiltInItem, fill: (text: string) => string): NoteChecklistItem {
  const { id, label, narrativeLabel, configLabel, other, detail, children } = item;
  return {
    id,
    label: fill(label),
    checked: false,
    ...(narrativeLabel && { narrativeLabel: fill(narrativeLabel) }),
    ...(configLabel && { configLabel }),
    ...(other && { hasOtherButton: true, otherButtonPlaceholder: other }),
    ...(detail && { hasTextInput: true, textInputPlaceholder: detail }),
    ...(item.childrenInSentence && { childrenNarrativeStyle: 'sentence' }),
    ...(item.preserveChildCase && { preserveChildCase: true }),
    ...(children && { children: children.map((child) => toChecklistItem(child, fill)) }),
  };
}

function narrowChecklist(
  items: readonly NoteChecklistItem[],
  options: readonly string[],
  learnerName: string,
): NoteChecklistItem[] {
  // Labels already carry the learner's name, while options are written with the token, so the name
  // is turned back: "Created targets in Mia's care plan" is compared as "Created targets in
  // {learner}'s care plan". `configLabel` goes first, which lets "Trained player" match "Trained
  // behavior technician".
  const keyOf = ({ configLabel, label }: NoteChecklistItem) =>
    tokenizeLearnerName(configLabel ?? label, learnerName);
  // A child needs its parent to be listed too. A listed parent with no listed child keeps an empty
  // `children`.
  const keepListed = (candidates: readonly NoteChecklistItem[]): NoteChecklistItem[] =>
    candidates
      .filter((item) => options.includes(keyOf(item)))
      .map((item) => (item.children ? { ...item, children: keepListed(item.children) } : item));
  const keysOf = (candidates: readonly NoteChecklistItem[]): string[] =>
    candidates.flatMap((item) => [keyOf(item), ...keysOf(item.children ?? [])]);

  // Taken from all levels before anything is dropped, so an option that names a child of an
  // unlisted parent is not added as an item of its own.
  const builtIn = new Set(keysOf(items));
  const added = options
    .filter((label) => !builtIn.has(label))
    .map((label) => ({
      id: `configured:${label}`,
      label: fillLearnerToken(label, learnerName),
      checked: false,
    }));
  // Built-in items keep the order of the table; the added ones follow in the order of the
  // template.
  return [...keepListed(items), ...added];
}
