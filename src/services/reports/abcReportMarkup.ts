// The repeated pieces of the printed ABC observation report. Texts are escaped; colours and class names are the report's own.
import { escapeHtml } from '../../shared/text/displayText';

interface ReportTile {
  readonly label: string;
  readonly value: string;
  readonly valueClass: string;
  readonly color: string;
  readonly caption?: string | null;
}

/** One tile of the summary. */
export function abcReportTile({ label, value, valueClass, color, caption }: ReportTile): string {
  const parts = [
    `<div class="tileLabel">${escapeHtml(label)}</div>`,
    `<div class="${valueClass}" style="color: ${color}">${escapeHtml(value)}</div>`,
    caption ? `<div class="muted">${escapeHtml(caption)}</div>` : '',
  ];
  return `<div class="tile">${parts.join('')}</div>`;
}

export const abcReportField = (label: string, value: string): string =>
  `<span class="muted">${escapeHtml(label)}:</span> ${escapeHtml(value)}`;
