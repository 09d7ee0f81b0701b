// One ticked item of the session's checklist with everything ticked beneath it, as the narrative tells it.
import type { NoteTemplateType } from '../template/noteTemplateType';
import {
  hasListChildren,
  isChecked,
  itemFreeText,
  labelledSentence,
  listedItemSentence,
  listUnder,
  narrativeName,
  typedText,
} from './checklistSentences';
import type { NoteChecklistItem } from './noteFormTypes';
import {
  CARE_PLAN_ANALYSIS_ID,
  carePlanAnalysisNarrative,
  DIRECT_OBSERVATION_ID,
  directObservationNarrative,
} from './supervisionNarrative';
import { joinWithAnd, withFinalPeriod } from './textRules';

const TECHNICIAN_TRAINING_ID = 'sup-10';

/** Several lines for some items. */
export function checklistItemNarrative(item: NoteChecklistItem, templateType: NoteTemplateType): string {
  // These two ids have narratives of their own and must be tested first, or they would be told by
  // the general rules below.
  if (item.id === CARE_PLAN_ANALYSIS_ID) return carePlanAnalysisNarrative(item);
  if (item.id === DIRECT_OBSERVATION_ID) return directObservationNarrative(item);
  // Supervision puts list entries on lines of their own; other sessions join them within the
  // sentence.
  const isInline = templateType !== 'supervision';
  return item.children?.length
    ? parentNarrative(item, item.children, isInline)
    : listedItemSentence(narrativeName(item), item, isInline);
}

function parentNarrative(
  item: NoteChecklistItem,
  children: readonly NoteChecklistItem[],
  isInline: boolean,
): string {
  const name = narrativeName(item);
  // Not itemFreeText, which gives nothing for an item with user-added children and would lose what
  // was typed under such a parent.
  const text = typedText(item);
  // Added children come after the fixed ones, and from here on they are treated alike.
  const selected: NoteChecklistItem[] = [...children, ...(item.userAddedChildren ?? [])].filter(isChecked);
  if (selected.length === 0) return labelledSentence(name, text);
  // Typed text makes a sentence of its own that can't stand inside a joined list, so a single
  // child with text puts every ticked child on its own line. This goes before the 'sentence'
  // style.
  if (selected.some((child) => itemFreeText(child))) {
    const lines = selected.map((child) => childLine(child, isInline));
    return [labelledSentence(name, text), ...lines].join('\n');
  }
  if (item.childrenNarrativeStyle === 'sentence') {
    return `${name}: ${childrenSentence(item, selected, isInline)}`;
  }
  // Without a typed text the heading ends in a colon, because labelledSentence would close it with
  // a period above the list.
  const heading = text ? labelledSentence(name, text) : `${name}:`;
  return listUnder(heading, selected.map(narrativeName));
}

function childLine(child: NoteChecklistItem, isInline: boolean): string {
  const name = narrativeName(child);
  // Tested first because itemFreeText is empty for a child that has a list.
  if (hasListChildren(child)) return listedItemSentence(name, child, isInline);
  const text = itemFreeText(child);
  return text ? labelledSentence(name, text) : withFinalPeriod(name);
}

function childrenSentence(
  item: NoteChecklistItem,
  selected: readonly NoteChecklistItem[],
  isInline: boolean,
): string {
  const texts = selected.map((child) => {
    // Only the child's name is lowercased; entries from its own list keep their case.
    const name = item.preserveChildCase ? narrativeName(child) : narrativeName(child).toLowerCase();
    // The period goes, since this text becomes part of a longer sentence that is closed below.
    return hasListChildren(child) ? listedItemSentence(name, child, isInline).replace(/\.$/, '') : name;
  });
  // What was typed in for a training is told in sentences of its own.
  const isOnlyTyped = item.id === TECHNICIAN_TRAINING_ID && !item.children?.some(isChecked);
  return isOnlyTyped ? texts.map(withFinalPeriod).join(' ') : withFinalPeriod(joinWithAnd(texts, true));
}
