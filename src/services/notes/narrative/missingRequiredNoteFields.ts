// What a clinician still has to answer before the built-in form of a note can be reviewed.
import type { NoteTemplateType } from '../template/noteTemplateType';
import { hasListChildren, isChecked } from './checklistSentences';
import type {
  AdditionalActivity,
  BarriersAnswer,
  NoteChecklistItem,
  ParticipantEntry,
} from './noteFormTypes';

export interface NoteFormAnswers {
  readonly templateType: NoteTemplateType;
  readonly participants: readonly ParticipantEntry[];
  readonly checklistItems: readonly NoteChecklistItem[];
  readonly barriersAnswer: BarriersAnswer;
  readonly barriersText: string;
  readonly hasConfiguredTemplate?: boolean;
}

/** The names of the unanswered parts, each once. A configured template has required fields of its own. */
export function missingRequiredNoteFields(answers: NoteFormAnswers): string[] {
  const { templateType, participants, checklistItems, barriersAnswer, barriersText } = answers;
  if (answers.hasConfiguredTemplate || templateType === 'directTreatment' || templateType === 'noTemplate') {
    return [];
  }
  const missing: string[] = [];
  if (!participants.some(({ checked, name }) => checked && name.trim())) missing.push('Participants');
  if (!checklistItems.some(isChecked)) missing.push('Session Summary');
  missing.push(...checklistItems.flatMap(collectUnansweredItems));
  if (barriersAnswer === null) missing.push('Barriers to Treatment');
  if (barriersAnswer === 'yes' && !barriersText.trim()) missing.push('Barriers to Treatment details');
  return [...new Set(missing)];
}

/** Above 0 the session summary counts as answered. */
export const countCheckedSummaryItems = (
  checklistItems: readonly NoteChecklistItem[],
  additionalActivities: readonly AdditionalActivity[],
): number => [...checklistItems, ...additionalActivities].filter(isChecked).length;

/** A ticked item that offers a choice needs one. */
function collectUnansweredItems(item: NoteChecklistItem): string[] {
  if (!item.checked) return [];
  const { children = [], autoPopulatedChildren = [], userAddedChildren = [] } = item;
  const offersChoice = children.length > 0 || hasListChildren(item);
  const hasChosen = [...children, ...autoPopulatedChildren, ...userAddedChildren].some(isChecked);
  return [...(offersChoice && !hasChosen ? [item.label] : []), ...children.flatMap(collectUnansweredItems)];
}
