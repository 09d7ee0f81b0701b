// The ABC observation report of one behaviour objective, made on this device from its own data.
import { buildAbcChartData, firstDayOfRange } from '../../shared/observations/abcChartData';
import { formatFileTimestamp } from '../../shared/time/dates';
import { listAbcReportRows } from '../behaviors/abcObservations';
import type { AbcDateRange } from '../observations/abcDisplay';
import { missingHistoryNote } from '../sync/backfill/historyBounds';
import { type AbcReportHeader, buildAbcReportHtml } from './buildAbcReportHtml';
import { printReportHtml } from './printReportHtml';

export interface AbcReportRequest {
  /** The objective. */
  readonly goalId: string;
  readonly range: AbcDateRange;
  readonly header: AbcReportHeader;
  readonly signal?: AbortSignal;
  readonly onReady?: () => void;
}

/** Ends without a file when the caller gave up; rejects when the data can't be read or the PDF can't be made. */
export async function exportAbcReport({
  goalId,
  range,
  header,
  signal,
  onReady,
}: AbcReportRequest): Promise<void> {
  const rows = await listAbcReportRows(goalId);
  const generatedAt = new Date();
  const [days, nowMs] = [range.days, generatedAt.getTime()];
  const data = buildAbcChartData(rows, { days, nowMs });
  const missingNote = missingHistoryNote(firstDayOfRange(days, nowMs), null);
  await printReportHtml({
    html: buildAbcReportHtml({ header, range, ...data, generatedAt, missingNote }),
    filename: `ABC_Report_${formatFileTimestamp(generatedAt)}.pdf`,
    isCancelled: () => signal?.aborted ?? false,
    onReady,
  });
}
