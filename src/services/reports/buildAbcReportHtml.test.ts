/*
 * Builds whole reports from a few observations and compares the text a reader would see. Partial
 * rows are filled up with defaults, run through the real chart calculation and the HTML builder,
 * and then stripped of styles and tags. The cases cover an empty range, observations with nothing
 * to chart, and counted options with special characters.
 */
import { expect, it } from 'vitest';
import { ABC_ANTECEDENT_URL } from '../../config/codeSystems';
import { type AbcReportingRow, buildAbcChartData } from '../../shared/observations/abcChartData';
import { ABC_DATE_RANGES } from '../observations/abcDisplay';
import { buildAbcReportHtml } from './buildAbcReportHtml';

/**
 * The last range is the one without a limit in days, which matches the `days: null` passed below.
 */
const allTime = ABC_DATE_RANGES.at(-1) as (typeof ABC_DATE_RANGES)[number];

/** As a reader sees it: the texts of the document, one after another. */
function reportText(rows: readonly Partial<AbcReportingRow>[], statusLabel: string | null = null): string {
  // Local time, with months counted from 0: this is 8 March 2024, 2:05 PM, as the header is
  // expected to print it.
  const generatedAt = new Date(2024, 2, 8, 14, 5);
  const observed = rows.map(
    (row, index): AbcReportingRow => ({
      observationId: `observation ${index}`,
      effectiveAtIso: new Date(2024, 2, 5, 15).toISOString(),
      performerName: 'Ada Moss',
      isManualEntry: false,
      comment: null,
      sectionId: null,
      sectionUrl: null,
      sectionTitle: '',
      optionId: null,
      optionLabel: '',
      detail: null,
      ...row,
    }),
  );
  const html = buildAbcReportHtml({
    header: { learnerName: 'Mia Stone', objectiveTitle: 'ABC Observation', path: 'Throwing', statusLabel },
    range: allTime,
    ...buildAbcChartData(observed, { days: null, nowMs: generatedAt.getTime() }),
    generatedAt,
    missingNote: 'Data from before May 2023 may be missing.',
  });
  // The styles go first because their text stands between tags and would survive. Each run of tags
  // then becomes one bar, while entities stay encoded, so the escaping can be checked.
  return html
    .replace(/<style>.*<\/style>/s, '')
    .replace(/<[^>]+>/g, '|')
    .replace(/\|+/g, '|');
}

it('says that there is nothing in the range, or nothing to chart', () => {
  const empty = reportText([]);
  expect(empty).toContain('|Observations|0|All time|Most common antecedent|—|Most common consequence|—|');
  expect(empty).toContain('|No ABC observations in this date range yet.|');
  expect(empty).not.toContain('Observation History');
  expect(empty).toContain(
    '|Throwing / ABC Observation|All time · Generated 3/08/24 2:05 PM|Data from before May 2023 may be missing.|',
  );
  // A manual entry shows its date without a time, so the performer follows the date directly.
  const unanswered = reportText([{ isManualEntry: true }], 'In progress');
  expect(unanswered).toContain('|These observations have no antecedent or consequence to chart.|');
  expect(unanswered).toContain('|Observation History|Date|');
  expect(unanswered).toContain('|Mar 5, 2024|Ada Moss|Antecedent:| —|Consequence:| —|');
  expect(unanswered).toContain('|In progress| All time');
});

it('charts what was chosen, and never reads a text as markup', () => {
  const antecedent = { sectionId: 'a', sectionUrl: ABC_ANTECEDENT_URL, sectionTitle: 'Antecedent' };
  const text = reportText([
    { ...antecedent, optionId: 'denied', optionLabel: 'Denied <access>', comment: 'Said "no" & left' },
    { ...antecedent, optionId: 'denied', optionLabel: 'Denied <access>', detail: 'Tablet' },
    { ...antecedent, optionId: 'alone', optionLabel: 'Left alone' },
  ]);
  // Two of three observations share an option and form one bar: 2 of 3 is 67%, 1 of 3 is 33%.
  expect(text).toContain('|Denied &lt;access&gt;|2 (67%)|Left alone|1 (33%)|');
  expect(text).toContain('|Antecedent detail:| Tablet|');
  expect(text).toContain('|Said &quot;no&quot; &amp; left|');
});
