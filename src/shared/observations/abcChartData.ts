// Turns the ABC observations of one behaviour objective into its report and its history for a range of
// days. The reporting panel and the printed report use the same result, so that they always agree.
// Every count is of distinct observations.

import { ABC_ANTECEDENT_URL, ABC_CONSEQUENCE_URL } from '../../config/codeSystems';
import { localDayStartMs, parseDateMs } from '../time/dates';

/** One chosen option of an observation; an observation without one yields one row without section. */
export interface AbcReportingRow {
  /**
   * Rows with the same id are one observation; both the report and the history group by it.
   */
  observationId: string;
  effectiveAtIso: string | null;
  performerName: string;
  /** Recorded outside a session. */
  isManualEntry: boolean;
  comment: string | null;
  sectionId: string | null;
  sectionUrl: string | null;
  sectionTitle: string;
  optionId: string | null;
  optionLabel: string;
  detail: string | null;
}

export type AbcSectionKind = 'antecedent' | 'consequence' | 'context';

export interface AbcSlice {
  optionId: string;
  label: string;
  count: number;
  /**
   * Rounded to a whole number. An observation can have several options of a section, so the shares
   * of one section may add up to more than 100.
   */
  percent: number;
}

export interface AbcChartSection {
  id: string;
  kind: AbcSectionKind;
  title: string;
  /**
   * How many observations have at least one choice in this section, however many options each
   * chose.
   */
  recordedCount: number;
  slices: AbcSlice[];
}

export interface AbcReport {
  observationCount: number;
  sections: AbcChartSection[];
  mostCommonAntecedent: string | null;
  mostCommonConsequence: string | null;
}

export interface AbcSelection {
  optionId: string;
  label: string;
  detail: string | null;
}

export interface AbcContextGroup {
  sectionId: string;
  title: string;
  selections: AbcSelection[];
}

export interface AbcHistoryEntry {
  observationId: string;
  effectiveAtIso: string | null;
  performerName: string;
  isManualEntry: boolean;
  comment: string | null;
  antecedents: AbcSelection[];
  consequences: AbcSelection[];
  context: AbcContextGroup[];
}

type ChosenRow = AbcReportingRow & { sectionId: string; optionId: string };

/**
 * Sets of observation ids instead of counters: a repeated row adds nothing to a set, which keeps
 * every count one of distinct observations.
 */
interface SectionTally {
  id: string;
  url: string;
  title: string;
  observations: Set<string>;
  options: Map<string, { label: string; observations: Set<string> }>;
}

/**
 * Ranks for sorting only: the report lists antecedents first, then consequences, then context.
 */
export const KIND_ORDER: Readonly<Record<AbcSectionKind, number>> = {
  antecedent: 0,
  consequence: 1,
  context: 2,
};

/** `days` counts back from today, today included; null means all time. Later dates are always in range. */
export function buildAbcChartData(
  rows: readonly AbcReportingRow[],
  options: { days: number | null; nowMs: number },
): { report: AbcReport; history: AbcHistoryEntry[] } {
  // The range is applied once, before the split, so that the report counts exactly the
  // observations which the history lists.
  const inRange = rowsInRange(rows, options.days, options.nowMs);
  return { report: buildReport(inRange), history: buildHistory(inRange) };
}

/**
 * Only an exact match makes an antecedent or a consequence; null, undefined and any other URL fall
 * to context.
 */
export function abcSectionKind(sectionUrl: string | null | undefined): AbcSectionKind {
  if (sectionUrl === ABC_ANTECEDENT_URL) return 'antecedent';
  return sectionUrl === ABC_CONSEQUENCE_URL ? 'consequence' : 'context';
}

/** Null for all time. */
export function firstDayOfRange(days: number | null, nowMs: number): Date | null {
  const now = new Date(nowMs);
  // Today is one of the days, hence `days - 1`: 7 days on 10 March start on the 4th. Day numbers
  // below 1 roll back into the month before, so 7 days on 3 March 2025 start on 25 February.
  // Calendar parts are used because a day with a clock change isn't 24 hours long.
  return days === null ? null : new Date(now.getFullYear(), now.getMonth(), now.getDate() - (days - 1));
}

function rowsInRange(
  rows: readonly AbcReportingRow[],
  days: number | null,
  nowMs: number,
): readonly AbcReportingRow[] {
  const firstDay = firstDayOfRange(days, nowMs);
  if (!firstDay) return rows;
  // An unreadable date compares false and so belongs to all time only.
  return rows.filter((row) => localDayStartMs(row.effectiveAtIso) >= firstDay.getTime());
}

/**
 * Empty ids are refused like null ones. A refused row adds nothing to a section, but its
 * observation is still counted and listed.
 */
const isChosen = (row: AbcReportingRow): row is ChosenRow => Boolean(row.sectionId && row.optionId);

function buildReport(rows: readonly AbcReportingRow[]): AbcReport {
  // Counted before the rows without a choice are dropped, since an observation without options
  // belongs to the whole as well.
  const observationCount = new Set(rows.map((row) => row.observationId)).size;
  const sections = tallySections(rows.filter(isChosen))
    .sort(
      (first, second) =>
        KIND_ORDER[abcSectionKind(first.url)] - KIND_ORDER[abcSectionKind(second.url)] ||
        first.url.localeCompare(second.url),
    )
    .map((tally) => chartSection(tally, observationCount));
  // Relies on the slices being sorted already: the first one is the most common. Null when the
  // range has no section of that kind.
  const mostCommon = (kind: AbcSectionKind): string | null =>
    sections.find((section) => section.kind === kind)?.slices[0]?.label ?? null;
  return {
    observationCount,
    sections,
    mostCommonAntecedent: mostCommon('antecedent'),
    mostCommonConsequence: mostCommon('consequence'),
  };
}

/**
 * Sections are told apart by id. Title, URL and label come from the first row that has them in
 * hand; later rows only add their observation.
 */
function tallySections(rows: readonly ChosenRow[]): SectionTally[] {
  const sections = new Map<string, SectionTally>();
  for (const row of rows) {
    const section = getOrAdd(sections, row.sectionId, () => ({
      id: row.sectionId,
      url: row.sectionUrl ?? '',
      title: row.sectionTitle,
      observations: new Set<string>(),
      options: new Map(),
    }));
    section.observations.add(row.observationId);
    getOrAdd(section.options, row.optionId, () => ({
      label: row.optionLabel,
      observations: new Set<string>(),
    })).observations.add(row.observationId);
  }
  return [...sections.values()];
}

function chartSection(tally: SectionTally, observationCount: number): AbcChartSection {
  const kind = abcSectionKind(tally.url);
  // The size of a set, so an observation with three options in this section adds 1 here, though it
  // adds 1 to each of the three slices.
  const recordedCount = tally.observations.size;
  // Context is not asked for every time, so its shares are of the observations that have it.
  const whole = kind === 'context' ? recordedCount : observationCount;
  const slices = [...tally.options].map(([optionId, { label, observations }]) => ({
    optionId,
    label,
    count: observations.size,
    percent: whole > 0 ? Math.round((observations.size / whole) * 100) : 0,
  }));
  // Most frequent first, ties by label. `buildReport` takes the first slice as the most common
  // one, so this order decides more than the display.
  slices.sort((first, second) => second.count - first.count || first.label.localeCompare(second.label));
  return { id: tally.id, kind, title: tally.title, recordedCount, slices };
}

function buildHistory(rows: readonly AbcReportingRow[]): AbcHistoryEntry[] {
  const entries = new Map<string, AbcHistoryEntry>();
  const taken = new Set<string>();
  for (const row of rows) {
    // The entry is made before the check for a choice, so that an observation without options
    // appears with empty lists. Its date, performer and comment come from its first row.
    const entry = getOrAdd(entries, row.observationId, () => newEntry(row));
    if (!isChosen(row)) continue;
    // Written as JSON so that ids can't run together: 'a' with 'bc' stays different from 'ab' with
    // 'c'. The observation is part of the key because one set serves them all.
    const choice = JSON.stringify([row.observationId, row.sectionId, row.optionId]);
    if (taken.has(choice)) continue;
    taken.add(choice);
    selectionsOf(entry, row).push({
      optionId: row.optionId,
      label: row.optionLabel,
      detail: row.detail?.trim() || null,
    });
  }
  // Newest first. Equal times give 0, and `||` then turns to the ids, which keeps the order
  // independent of that of the rows.
  return [...entries.values()].sort(
    (first, second) =>
      parseDateMs(second.effectiveAtIso) - parseDateMs(first.effectiveAtIso) ||
      first.observationId.localeCompare(second.observationId),
  );
}

/**
 * The three lists must be new for each entry, as `selectionsOf` hands them out to be added to. A
 * comment of blanks only becomes null.
 */
const newEntry = (row: AbcReportingRow): AbcHistoryEntry => ({
  observationId: row.observationId,
  effectiveAtIso: row.effectiveAtIso,
  performerName: row.performerName,
  isManualEntry: row.isManualEntry,
  comment: row.comment?.trim() || null,
  antecedents: [],
  consequences: [],
  context: [],
});

/**
 * Returns the entry's own list, not a copy: `buildHistory` pushes onto it, and that is how a
 * choice gets into the entry.
 */
function selectionsOf(entry: AbcHistoryEntry, row: ChosenRow): AbcSelection[] {
  const kind = abcSectionKind(row.sectionUrl);
  if (kind === 'antecedent') return entry.antecedents;
  if (kind === 'consequence') return entry.consequences;
  const known = entry.context.find((group) => group.sectionId === row.sectionId);
  if (known) return known.selections;
  const group: AbcContextGroup = { sectionId: row.sectionId, title: row.sectionTitle, selections: [] };
  // The group has to join the entry before its list is returned; otherwise the choice would be
  // lost and the next row of this section would start another group.
  entry.context.push(group);
  return group.selections;
}

/**
 * `create` runs only when the key is missing. A stored undefined would count as missing too, so
 * values must be something else; here they are objects.
 */
function getOrAdd<Key, Value>(map: Map<Key, Value>, key: Key, create: () => Value): Value {
  const known = map.get(key);
  if (known !== undefined) return known;
  const created = create();
  map.set(key, created);
  return created;
}
