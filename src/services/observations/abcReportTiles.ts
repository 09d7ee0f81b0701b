// The figures at the head of an ABC report, in their order. The reporting panel and the printed report both show this list.
import type { AbcReport, AbcSectionKind } from '../../shared/observations/abcChartData';
import { type AbcDateRange, EMPTY_VALUE_PLACEHOLDER } from './abcDisplay';

export interface AbcReportTile {
  readonly name: string;
  readonly label: string;
  readonly value: string;
  readonly caption?: string;
  /** What the option belongs to, which colours it; null for a count. */
  readonly kind: AbcSectionKind | null;
}

export function abcReportTiles(report: AbcReport, { caption }: AbcDateRange): AbcReportTile[] {
  return [
    {
      name: 'observations',
      label: 'Observations',
      value: String(report.observationCount),
      caption,
      kind: null,
    },
    {
      name: 'antecedent',
      label: 'Most common antecedent',
      value: report.mostCommonAntecedent ?? EMPTY_VALUE_PLACEHOLDER,
      kind: 'antecedent',
    },
    {
      name: 'consequence',
      label: 'Most common consequence',
      value: report.mostCommonConsequence ?? EMPTY_VALUE_PLACEHOLDER,
      kind: 'consequence',
    },
  ];
}
