// Ranges, texts and small formatting rules of the ABC reporting views, on screen and on paper.

import { MEDIUM_DATE_FORMAT } from '../../config/constants';
import { formatDate, formatTime } from '../../ground/dates/formatDates';
import type {
  AbcContextGroup,
  AbcHistoryEntry,
  AbcSectionKind,
  AbcSelection,
} from '../../shared/observations/abcChartData';

export interface AbcDateRange {
  label: string;
  /** Null for all time. */
  days: number | null;
  caption: string;
}

export const ABC_DATE_RANGES: readonly AbcDateRange[] = [
  { label: '7 days', days: 7, caption: 'Last 7 days' },
  { label: '30 days', days: 30, caption: 'Last 30 days' },
  { label: '90 days', days: 90, caption: 'Last 90 days' },
  { label: 'All time', days: null, caption: 'All time' },
];

/**
 * A position in ABC_DATE_RANGES, at present the 30 days. Reordering that list changes the default.
 */
export const DEFAULT_ABC_DATE_RANGE_INDEX = 1;

export const ABC_EMPTY_RANGE_MESSAGE = 'No ABC observations in this date range yet.';
export const ABC_NOTHING_TO_CHART_MESSAGE = 'These observations have no antecedent or consequence to chart.';
export const EMPTY_VALUE_PLACEHOLDER = '—';

export interface AbcDetailRow {
  key: string;
  label: string;
  spokenLabel: string;
  value: string;
}

/** The light or the dark palette of the theme. */
type AbcPalette = Readonly<
  Record<
    | 'abcAntecedentFill'
    | 'abcAntecedentText'
    | 'abcConsequenceFill'
    | 'abcConsequenceText'
    | 'accent'
    | 'accentTextStrong',
    string
  >
>;

const MAX_TICKS = 4;
const SMALL_STEPS = [1, 2, 5] as const;
/**
 * 2.5 is offered only here, where it is multiplied by at least 10 and gives a whole number such as
 * 25. Among the small steps it would put ticks between whole counts.
 */
const STEPS_PER_POWER_OF_TEN = [1, 2, 2.5, 5] as const;

export function abcKindColors(kind: AbcSectionKind, palette: AbcPalette): { fill: string; text: string } {
  switch (kind) {
    case 'antecedent':
      return { fill: palette.abcAntecedentFill, text: palette.abcAntecedentText };
    case 'consequence':
      return { fill: palette.abcConsequenceFill, text: palette.abcConsequenceText };
    case 'context':
      return { fill: palette.accent, text: palette.accentTextStrong };
  }
}

export function abcKindDescription(kind: AbcSectionKind): string | null {
  if (kind === 'antecedent') return 'What happened immediately before the behavior';
  return kind === 'consequence' ? 'What happened immediately after the behavior' : null;
}

/** A value axis with at most four round ticks, reaching the largest count. */
export function abcAxisScale(maxCount: number): { axisMax: number; ticks: number[] } {
  // At least 1, so that an empty chart still has an axis with one tick. Replacing NaN and infinity
  // also protects axisStep, whose search would never end for an infinite count.
  const largest = Number.isFinite(maxCount) ? Math.max(1, Math.ceil(maxCount)) : 1;
  const step = axisStep(largest);
  // The ticks start at one step, not at zero, and the last one is the end of the axis. A count of
  // 7 gets step 2, since 7 / 2 = 3.5 needs four ticks: 2, 4, 6 and 8.
  const ticks = Array.from({ length: Math.ceil(largest / step) }, (_, index) => (index + 1) * step);
  return { axisMax: ticks.length * step, ticks };
}

/**
 * Finds the smallest step that needs no more than four ticks. For 90 the small steps fail, then 10
 * (9 ticks) and 20 (4.5), and 25 fits with 3.6, which abcAxisScale rounds up to four ticks ending
 * at 100.
 */
function axisStep(largest: number): number {
  const isEnough = (step: number): boolean => largest / step <= MAX_TICKS;
  const small = SMALL_STEPS.find(isEnough);
  if (small) return small;
  // The loop needs no upper bound: the power grows tenfold each round, so a step fits any finite
  // count in the end.
  for (let power = 10; ; power *= 10) {
    const factor = STEPS_PER_POWER_OF_TEN.find((candidate) => isEnough(candidate * power));
    if (factor) return factor * power;
  }
}

/**
 * The placeholder also stands in when the joined text is empty, not just when nothing was
 * selected.
 */
export function joinOptionLabels(selections: readonly Pick<AbcSelection, 'label'>[]): string {
  return selections.map(({ label }) => label).join(', ') || EMPTY_VALUE_PLACEHOLDER;
}

/**
 * Antecedents come before consequences, each in the order of its selections.
 */
export function abcDetailRows(entry: Pick<AbcHistoryEntry, 'antecedents' | 'consequences'>): AbcDetailRow[] {
  return [
    ...detailRows(entry.antecedents, 'A DETAIL', 'Antecedent detail'),
    ...detailRows(entry.consequences, 'C DETAIL', 'Consequence detail'),
  ];
}

/** With several details of one kind, each names its option. */
function detailRows(selections: readonly AbcSelection[], label: string, spokenLabel: string): AbcDetailRow[] {
  // Selections without a detail are left out before counting, so one detail among several
  // selections still stands without its option's label.
  const detailed = selections.filter(({ detail }) => detail);
  // The key is made of the row label and the option, so it is unique as long as an option is
  // selected once per kind.
  return detailed.map((selection) => ({
    key: `${label}-${selection.optionId}`,
    label,
    spokenLabel,
    value: detailed.length === 1 ? (selection.detail ?? '') : `${selection.label}: ${selection.detail}`,
  }));
}

/**
 * Gives for example "Setting: Noise (loud), Heat", with brackets only where there is a detail.
 */
export function formatAbcContextGroup(group: AbcContextGroup): string {
  const selections = group.selections.map(({ label, detail }) => (detail ? `${label} (${detail})` : label));
  return `${group.title}: ${selections.join(', ')}`;
}

/** A manual entry has a date but no time of its own. */
export function abcEntryDateTimeText(entry: Pick<AbcHistoryEntry, 'effectiveAtIso' | 'isManualEntry'>): {
  dateText: string;
  timeText: string;
} {
  const { effectiveAtIso, isManualEntry } = entry;
  if (!effectiveAtIso) return { dateText: EMPTY_VALUE_PLACEHOLDER, timeText: '' };
  return {
    dateText: formatDate(effectiveAtIso, MEDIUM_DATE_FORMAT),
    timeText: isManualEntry ? '' : formatTime(effectiveAtIso),
  };
}
