// Reports that the record service renders, and the small answers that belong to no other family:
// version gate, legal documents, health, row counts, addresses of a position.

import type { PracticeWorld } from '../PracticeWorld';
import { PULLED_TABLES } from '../store/tables';
import { bearerOf, jsonBody, type PracticeApp, recordOrganisation } from './PracticeApi';
import { onePagePdf, textPage, wordDocument } from './sampleDocuments';

const WORD_TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document';
/**
 * Each key becomes the last part of a path, each value the title of its page.
 */
const LEGAL_DOCUMENTS = { 'privacy-policy': 'Privacy Policy', terms: 'Terms and Conditions' };
const NO_DATA = 'There is no data for this learner in the selected date range.';

/**
 * Both reports are fixed documents that hold nothing from the store. The request decides at most
 * whether the reassessment report is sent or the text that there is no data.
 */
export function addReportRoutes(app: PracticeApp, world: PracticeWorld): void {
  app.post('/record/:org/api/paperdata/report', async (c) => {
    recordOrganisation(c, world);
    const { PaperDataModel: model } = await jsonBody(c);
    // A missing model is reported, but the sheet is sent all the same.
    if (!model) c.get('report')('body', 'PaperDataModel is missing');
    return c.body(onePagePdf('Paper data sheet'), 200, { 'Content-Type': 'application/pdf' });
  });

  app.post('/record/:org/api/reassessment/report', async (c) => {
    const organisation = recordOrganisation(c, world);
    const { EpisodeOfCareId, StartDate, EndDate } = await jsonBody(c);
    // The request names an episode of care, not a learner, so the learner is taken from that row.
    const learnerId = organisation.find('msemr_episodeofcare', EpisodeOfCareId as string)?.values
      .msemr_patient_id;
    // Both ends count as inside the range. A date that cannot be read becomes NaN, for which both
    // comparisons are false, so the answer is then that there is no data.
    const from = Date.parse(String(StartDate));
    const to = Date.parse(String(EndDate));
    const hasData = organisation.live('msemr_observation').some(({ values }) => {
      const time = Date.parse(String(values.msemr_effectivetypedatetime));
      return values.msemr_subjecttypepatient_id === learnerId && time >= from && time <= to;
    });
    // Sent as plain text with status 200, so a caller can tell it from a report only by the
    // content type or the body.
    if (!hasData) return c.text(NO_DATA);
    return c.body(wordDocument(), 200, { 'Content-Type': WORD_TYPE });
  });
}

export function addGeneralRoutes(app: PracticeApp, world: PracticeWorld): void {
  app.get('/', (c) => c.text('The practice server is running.'));
  app.get('/record/:org', (c) => c.text('The practice server is running.'));
  // Before somebody chose an environment, the record service of the built-in one is asked.
  for (const base of ['', '/record/:org']) {
    // Registered once without and once with an organisation in the path; the organisation is not
    // looked up, so any name gets the same answer.
    app.get(`${base}/api/version/blacklist`, (c) => c.json([]));
    app.get(`${base}/api/variables/vima30_minimum_version`, (c) => c.json(''));
  }
  // Adding an entry to LEGAL_DOCUMENTS is enough to serve another page.
  for (const [name, title] of Object.entries(LEGAL_DOCUMENTS)) {
    app.get(`/legal/${name}`, (c) => c.html(textPage(title, 'The text of a real environment stands here.')));
  }
  app.get('/api/health', (c) => c.json({ status: 'healthy' }));

  app.get('/record/:org/api/synccount', (c) => {
    const organisation = recordOrganisation(c, world);
    // Without fromDate the count starts at the beginning of the year 2000. A row changed exactly
    // at the start is counted.
    const from = Date.parse(c.req.query('fromDate') ?? '2000-01-01');
    const withDeleted = c.req.query('includeDeleted') === 'true';
    const counts = PULLED_TABLES.map((table) => {
      // These rows include deleted ones, which is why the filter below has to leave them out
      // unless includeDeleted is exactly "true".
      const rows = [...organisation.rows(table).values()];
      return [
        table,
        rows.filter((row) => row.updatedAt >= from && (withDeleted || !row.deleted)).length,
      ] as const;
    });
    // The sum over the pulled tables: counts of 3, 0 and 4 give a Total of 7.
    const Total = counts.reduce((sum, [, count]) => sum + count, 0);
    return c.json({ Total, Tables: Object.fromEntries(counts) });
  });

  // The roster is a bare list of the ids of live episodes of care.
  app.get('/record/:org/api/syncroster', (c) => {
    const organisation = recordOrganisation(c, world);
    return c.json(organisation.live('msemr_episodeofcare').map((episode) => episode.id));
  });

  // The address is fixed; the position in the query is not read.
  app.get('/reverse', (c) =>
    c.json({
      address: {
        house_number: '5',
        road: 'Elm Street',
        city: 'Newark',
        state: 'New Jersey',
        country: 'United States',
      },
    }),
  );

  app.post('/api/SessionIdeasGeneration', (c) => {
    // Called for its effect alone, as its result is not used.
    bearerOf(c);
    return c.json({ ideas: [] });
  });
}
