// What the review of a behaviour says about its observations.
import { MEDIUM_DATE_FORMAT } from '../../../../config/constants';
import { formatDate, formatTime } from '../../../../ground/dates/formatDates';
import type { AbcHistoryEntry } from '../../../../services/behaviors/abcObservations';
import { EMPTY_VALUE_PLACEHOLDER } from '../../../../services/observations/abcDisplay';
import { countLabels } from '../../../../services/observations/abcMeasureRules';
import { ABC_SECTION_LETTERS } from '../../../../shared/observations/abcObservationEntry';

type Observations = readonly AbcHistoryEntry[];
type ChargedKind = keyof typeof ABC_SECTION_LETTERS;

/**
 * The order here is the order of the chips and of the detail lines.
 */
const KINDS: readonly ChargedKind[] = ['antecedent', 'consequence'];
const KIND_WORDS = { antecedent: 'Antecedent', consequence: 'Consequence' } as const;

/**
 * Names are listed once each, in the order they first appear, and missing ones are dropped: A, B,
 * A, C gives "Recorded by A, B and C during sessions." Without any name the sentence leaves the
 * people out. The plural follows the number of observations, so two from one session also read
 * "sessions".
 */
export function recordedByText(observations: Observations): string {
  const names = [...new Set(observations.map(({ performerName }) => performerName).filter(Boolean))];
  const when = observations.length > 1 ? 'during sessions' : 'during a session';
  if (names.length === 0) return `Recorded ${when}.`;
  const last = names.at(-1);
  const people = names.length === 1 ? last : `${names.slice(0, -1).join(', ')} and ${last}`;
  return `Recorded by ${people} ${when}.`;
}

export function topOption(finished: Observations, kind: ChargedKind): string {
  // Takes the first pair of label and count, so it relies on countLabels putting the leading one
  // first. A label counted 3 times reads "label (3)"; no selection of this kind gives the
  // placeholder.
  const [top] = countLabels(
    finished.flatMap(({ selections }) => selections),
    kind,
  );
  return top ? `${top[0]} (${top[1]})` : EMPTY_VALUE_PLACEHOLDER;
}

export function observedAtText({ effectiveAtIso, isManualEntry }: AbcHistoryEntry): string {
  if (!effectiveAtIso) return 'Date not recorded';
  const date = formatDate(effectiveAtIso, MEDIUM_DATE_FORMAT);
  // A manual entry shows its date only, without a time of day.
  return isManualEntry ? date : `${date} · ${formatTime(effectiveAtIso)}`;
}

/** Antecedents first, then consequences, then context. */
export function selectionChips({ selections }: AbcHistoryEntry): string[] {
  // Only these two kinds carry a section letter; context labels follow as they are.
  const lettered = KINDS.flatMap((kind) =>
    selections
      .filter((selection) => selection.kind === kind)
      .map(({ label }) => `${ABC_SECTION_LETTERS[kind]} · ${label}`),
  );
  const context = selections.filter(({ kind }) => kind === 'context').map(({ label }) => label);
  return [...lettered, ...context];
}

/**
 * Selections without a detail are skipped, so the result may be empty.
 */
export function detailLines({ selections }: AbcHistoryEntry): string[] {
  return KINDS.flatMap((kind) =>
    selections
      .filter((selection) => selection.kind === kind && selection.detail)
      .map(({ detail }) => `${ABC_SECTION_LETTERS[kind]}: ${detail}`),
  );
}

/**
 * Selections are spoken in their stored order, not regrouped as the chips are. An unfinished
 * observation says only that, after its date and performer. Missing parts and empty strings are
 * dropped before joining, so no pause is left for them.
 */
export function spokenObservation(observation: AbcHistoryEntry): string {
  const { performerName, finished, selections, comment } = observation;
  const spoken = selections.map(({ kind, sectionTitle, label }) =>
    kind === 'context' ? `${sectionTitle} ${label}` : `${KIND_WORDS[kind]} ${label}`,
  );
  const parts = finished
    ? [spoken.join(', '), ...detailLines(observation), comment?.trim() && `Comment. ${comment.trim()}`]
    : ['Unfinished'];
  return [observedAtText(observation), performerName, ...parts].filter(Boolean).join('. ');
}
