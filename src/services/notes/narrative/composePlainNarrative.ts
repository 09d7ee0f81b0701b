// The narrative of a note without a configured template: the session's sentences one after another, with what the
// clinician answered beside them.
import { SESSION_DATA_ITEMS } from '../../../config/sessionCodes';
import type { NoteTemplateType } from '../template/noteTemplateType';
import type { BarriersAnswer } from './noteFormTypes';
import type { SessionDataSentences } from './sessionDataSentences';
import { withFinalPeriod } from './textRules';

/**
 * The first two are told only in a direct treatment, the barrier fields only in other sessions.
 */
export interface PlainNarrativeAnswers {
  readonly settingEvents: string;
  readonly preferences: string;
  readonly barriersAnswer: BarriersAnswer;
  readonly barriersText: string;
}

/**
 * Fixes the order of the sentences itself; items of byCode that neither list names are not
 * printed.
 */
export function composePlainNarrative(
  templateType: NoteTemplateType,
  { byCode, separator }: SessionDataSentences,
  answers: PlainNarrativeAnswers,
): string {
  // Trimmed first, so that an answer of spaces counts as none and its introductory words below are
  // left out with it.
  const settingEvents = withFinalPeriod(answers.settingEvents.trim());
  const preferences = withFinalPeriod(answers.preferences.trim());
  const texts =
    templateType === 'directTreatment'
      ? [
          byCode[SESSION_DATA_ITEMS.participantRoles],
          byCode[SESSION_DATA_ITEMS.skillTargetCount],
          byCode[SESSION_DATA_ITEMS.skillAreas],
          byCode[SESSION_DATA_ITEMS.interventionTechniques],
          byCode[SESSION_DATA_ITEMS.problemBehaviors],
          settingEvents && `Setting events that posed as barriers to treatment included: ${settingEvents}`,
          preferences && `Preferences and reinforcers included: ${preferences}`,
          byCode[SESSION_DATA_ITEMS.targetComments],
        ]
      : [
          byCode[SESSION_DATA_ITEMS.participantRoles],
          byCode[SESSION_DATA_ITEMS.sessionSummaryChecklist],
          barriersSentence(answers),
        ];
  // Codes without a text give undefined and unanswered questions an empty text. They have to go
  // before the join, or the separator would appear twice in a row.
  return texts.filter(Boolean).join(separator).trim();
}

function barriersSentence({ barriersAnswer, barriersText }: PlainNarrativeAnswers): string {
  // Null means that the question wasn't answered, which is not the same as 'no': nothing is said
  // about barriers.
  if (barriersAnswer === null) return '';
  if (barriersAnswer === 'no') return "No barriers to treatment were identified during today's session.";
  const details = withFinalPeriod(barriersText.trim());
  // Barriers that were confirmed without details are still mentioned, in a general sentence.
  return details
    ? `Barriers to treatment: ${details}`
    : 'Barriers to treatment were identified during this session.';
}
