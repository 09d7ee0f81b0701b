// Writes the ABC observation report of a behaviour objective as one self-contained document. Every text that comes from
// data is escaped.

import { format } from 'date-fns';
import { DATE_TIME_FORMAT } from '../../config/constants';
import { lightTheme } from '../../ground/theme/themeTokens';
import type { AbcChartSection, AbcHistoryEntry, AbcReport } from '../../shared/observations/abcChartData';
import { escapeHtml } from '../../shared/text/displayText';
import {
  ABC_EMPTY_RANGE_MESSAGE,
  ABC_NOTHING_TO_CHART_MESSAGE,
  type AbcDateRange,
  abcAxisScale,
  abcDetailRows,
  abcEntryDateTimeText,
  abcKindColors,
  abcKindDescription,
  formatAbcContextGroup,
  joinOptionLabels,
} from '../observations/abcDisplay';
import { abcReportTiles } from '../observations/abcReportTiles';
import { abcReportField, abcReportTile } from './abcReportMarkup';
import { ABC_REPORT_PRINT_STYLES } from './abcReportPrintStyles';

export interface AbcReportHeader {
  readonly learnerName: string;
  readonly objectiveTitle: string;
  /** Where the objective stands in the care plan. */
  readonly path: string | null;
  /**
   * Null or empty leaves out the pill in the header.
   */
  readonly statusLabel: string | null;
}

/**
 * The builder filters nothing by `range`; it only words the caption and the tiles with it.
 * `report` and `history` must therefore already be limited to that same range.
 */
export interface AbcReportDocument {
  readonly header: AbcReportHeader;
  readonly range: AbcDateRange;
  readonly report: AbcReport;
  readonly history: readonly AbcHistoryEntry[];
  readonly generatedAt: Date;
  /** What the report may lack. */
  readonly missingNote: string | null;
}

export const ABC_REPORT_TITLE = 'ABC Observation Report';
/**
 * Printed in both the header and the footer, and inserted without escaping, so it has to stay free
 * of markup characters.
 */
export const PHI_NOTICE =
  'Confidential: contains protected health information. Share only with authorized staff.';

/**
 * The order must match the cells that `buildAbcHistoryRowHtml` writes, and the widths add up to
 * 100%.
 */
const HISTORY_COLUMNS: readonly (readonly [title: string, width: string])[] = [
  ['Date', '16%'],
  ['Recorded by', '18%'],
  ['Antecedent and consequence', '42%'],
  ['Comment', '24%'],
];

/**
 * Joins the parts in reading order without touching any state, so the same input gives the same
 * document. The history is left out when it is empty, but it still appears when there are
 * observations and no sections to chart.
 */
export function buildAbcReportHtml(document: AbcReportDocument): string {
  const { report, range, history } = document;
  // Used only when there are no sections: it tells observations without chartable answers apart
  // from a range with no observations at all.
  const emptyMessage = report.observationCount > 0 ? ABC_NOTHING_TO_CHART_MESSAGE : ABC_EMPTY_RANGE_MESSAGE;
  return [
    '<!DOCTYPE html><html lang="en"><head><meta charset="utf-8">',
    `<title>${ABC_REPORT_TITLE}</title><style>${ABC_REPORT_PRINT_STYLES}</style></head><body>`,
    headerHtml(document),
    tilesHtml(report, range),
    report.sections.length === 0
      ? `<div class="empty">${emptyMessage}</div>`
      : report.sections.map((section) => sectionHtml(section, report.observationCount)).join(''),
    history.length === 0 ? '' : historyHtml(history),
    `<footer>${PHI_NOTICE}</footer></body></html>`,
  ].join('');
}

/** One observation of the table. */
export function buildAbcHistoryRowHtml(entry: AbcHistoryEntry): string {
  const { dateText, timeText } = abcEntryDateTimeText(entry);
  // Antecedent and consequence are listed even when nothing was chosen; details and context add
  // lines only where the entry has them.
  const lines = [
    abcReportField('Antecedent', joinOptionLabels(entry.antecedents)),
    abcReportField('Consequence', joinOptionLabels(entry.consequences)),
    ...abcDetailRows(entry).map(({ spokenLabel, value }) => abcReportField(spokenLabel, value)),
    ...entry.context.map(
      (group) => `<span class="secondary">${escapeHtml(formatAbcContextGroup(group))}</span>`,
    ),
  ];
  // Each cell is finished HTML, escaped here, because the row below inserts it as it is. An empty
  // `timeText` adds no second line under the date.
  const cells = [
    escapeHtml(dateText) + (timeText && `<div class="muted">${escapeHtml(timeText)}</div>`),
    escapeHtml(entry.performerName),
    lines.join('<br>'),
    escapeHtml(entry.comment ?? ''),
  ];
  return `<tr>${cells.map((cell) => `<td>${cell}</td>`).join('')}</tr>`;
}

function headerHtml({ header, range, generatedAt, missingNote }: AbcReportDocument): string {
  const { learnerName, path, objectiveTitle, statusLabel } = header;
  // A missing path drops out together with its slash, leaving the title alone; otherwise it reads
  // like `Throwing / ABC Observation`.
  const place = [path, objectiveTitle].filter(Boolean).join(' / ');
  const status = statusLabel ? `<span class="pill">${escapeHtml(statusLabel)}</span> ` : '';
  const generated = `${range.caption} · Generated ${format(generatedAt, DATE_TIME_FORMAT)}`;
  return [
    `<header><h1>${ABC_REPORT_TITLE}</h1>`,
    `<div>${escapeHtml(learnerName)}</div>`,
    `<div class="secondary">${escapeHtml(place)}</div>`,
    `<div class="muted">${status}${escapeHtml(generated)}</div>`,
    missingNote ? `<div class="muted">${escapeHtml(missingNote)}</div>` : '',
    `<div class="muted">${PHI_NOTICE}</div></header>`,
  ].join('');
}

function tilesHtml(report: AbcReport, range: AbcDateRange): string {
  // `kind` is taken out because it only picks the style: tiles with a kind show an option's name
  // in that kind's colour, the others a large number in the text colour.
  const tiles = abcReportTiles(report, range).map(({ kind, ...tile }) =>
    abcReportTile({
      ...tile,
      valueClass: kind ? 'option' : 'count',
      color: kind ? abcKindColors(kind, lightTheme).text : lightTheme.text,
    }),
  );
  return `<div class="tiles">${tiles.join('')}</div>`;
}

function sectionHtml(
  { kind, title, recordedCount, slices }: AbcChartSection,
  observationCount: number,
): string {
  // A kind without a description shows its coverage instead, for example `2 of 3 recorded`.
  const caption = abcKindDescription(kind) ?? `${recordedCount} of ${observationCount} recorded`;
  // The axis is scaled by the first slice alone, so the slices must come with the largest count
  // first; a larger one further down could outgrow its track. Without slices the scale is asked
  // for 0.
  const { axisMax } = abcAxisScale(slices[0]?.count ?? 0);
  const { fill } = abcKindColors(kind, lightTheme);
  const bars = slices.map(({ label, count, percent }) => {
    // The width is relative to the end of the axis, not to the share printed beside the bar: a
    // count of 3 on an axis up to 4 fills 75% of the track.
    const width = Math.round((count / axisMax) * 100);
    return [
      `<div class="bar"><div class="barLabel">${escapeHtml(label)}</div>`,
      `<div class="track"><div class="fill" style="width: ${width}%; background: ${fill}"></div></div>`,
      `<div class="barValue">${count} (${percent}%)</div></div>`,
    ].join('');
  });
  return `<section><h2>${escapeHtml(title)}</h2><div class="muted">${caption}</div>${bars.join('')}</section>`;
}

/**
 * The `history` class lets this section break across pages, unlike the chart sections. `map` also
 * hands the row builder an index, which it ignores; a second parameter added there would receive
 * that number.
 */
function historyHtml(history: readonly AbcHistoryEntry[]): string {
  const headings = HISTORY_COLUMNS.map(([title, width]) => `<th style="width: ${width}">${title}</th>`);
  return [
    '<section class="history"><h2>Observation History</h2>',
    `<table><thead><tr>${headings.join('')}</tr></thead>`,
    `<tbody>${history.map(buildAbcHistoryRowHtml).join('')}</tbody></table></section>`,
  ].join('');
}
