// Assessment reports and exports of graphs: Word documents that the server compiles. The server may take its time; it is asked
// again until the document is there.
import { DEFAULT_GRAPH_LAYOUT, type GraphLayout } from '../../config/constants';
import { STORAGE_KEYS } from '../../config/storageKeys';
import { getBrevanApiBaseUrl } from '../../ground/environment/brevanApi';
import { getConfig } from '../../ground/environment/environments';
import { logger } from '../../ground/logger/logger';
import { NO_EPISODE_OF_CARE_MESSAGE, NO_REPORT_DATA_MESSAGE } from '../../ground/reporting/reportAnswers';
import { secureStorage } from '../../ground/storage/secureStorage';
import { formatFileTimestamp } from '../../shared/time/dates';
import { sleep } from '../../shared/time/waiting';
import { withTokenRefreshRetry } from '../api/refreshAccessTokenOnce';
import { storedBearerHeaders } from '../auth/credentials/bearerHeaders';
import { assertHttpOk } from '../http/assertHttpOk';
import { parseRetryAfterMs } from '../http/retryAfter';
import { reassessmentRequest } from './reassessment/reassessmentRequest';
import { saveReportDocument } from './saveReportDocument';

export interface ReassessmentReportOptions {
  /** The product service type of the report; a session's own when it is neither of the two known ones. */
  readonly serviceType?: number | null;
  readonly forceGraphsReport?: boolean;
  readonly graphLayout?: GraphLayout;
  readonly signal?: AbortSignal;
  /** The document exists and is about to reach the user. */
  readonly onReady?: () => void;
}

/** Product service types. */
export const ASSESSMENT_REPORT_TYPE = 862590000;
export const REASSESSMENT_REPORT_TYPE = 862590001;
const GRAPHS_REPORT_TYPE = 0;

const WORD_DOCUMENT_MIME_TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document';
const ACCEPT = `${WORD_DOCUMENT_MIME_TYPE}, */*`;
const STILL_BUILDING = 202;
const MAX_POLLS = 60;
const DEFAULT_POLL_PAUSE_MS = 10_000;

const log = logger.child('ReassessmentReportService');

export const ReassessmentReportService = {
  /** Ends when the document was handed over or the caller gave up; rejects on failure. */
  async generateReport(
    start: Date,
    end: Date,
    episodeOfCareId: string | null | undefined,
    options: ReassessmentReportOptions = {},
  ): Promise<void> {
    try {
      await fetchAndSave(start, end, episodeOfCareId, options);
    } catch (error) {
      if (!options.signal?.aborted) throw error;
    }
  },
};

async function fetchAndSave(
  start: Date,
  end: Date,
  episodeOfCareId: string | null | undefined,
  options: ReassessmentReportOptions,
): Promise<void> {
  const { serviceType = null, forceGraphsReport = false, signal, onReady } = options;
  if (!(await secureStorage.get(STORAGE_KEYS.AUTH_TOKEN))) {
    throw new Error('Not authenticated — please sign in again.');
  }
  if (!episodeOfCareId) throw new Error(NO_EPISODE_OF_CARE_MESSAGE);
  log.info('[Reassessment] Starting report generation');
  const productServiceType = forceGraphsReport ? GRAPHS_REPORT_TYPE : serviceType;
  const body = JSON.stringify(reassessmentRequest({ start, end }, episodeOfCareId, productServiceType));
  const layout = options.graphLayout ?? DEFAULT_GRAPH_LAYOUT;

  const answer = await withTokenRefreshRetry(() => requestAndPoll(body, layout, signal));
  if (answer.status === STILL_BUILDING) {
    throw new Error('Report generation timed out. Please try again later.');
  }
  await assertHttpOk(answer.status, () => readText(answer), { bodySummary: 'raw' });
  await assertIsDocument(answer);
  const bytes = await answer.arrayBuffer();
  if (bytes.byteLength === 0) throw new Error('The report server returned nothing instead of a document.');
  if (signal?.aborted) {
    log.info('[Reassessment] Cancelled — skipping the save and the hand-off');
    return;
  }
  const name = forceGraphsReport ? 'Graphs' : 'Reassessment';
  const filename = `${name}_Report_${formatFileTimestamp(new Date())}.docx`;
  await saveReportDocument({
    bytes,
    filename,
    mimeType: WORD_DOCUMENT_MIME_TYPE,
    isCancelled: () => signal?.aborted ?? false,
    onReady,
  });
  log.info('[Reassessment] Report shared successfully', { filename });
}

/** The document, a failure, or the last word of a server that is still building. */
async function requestAndPoll(body: string, layout: GraphLayout, signal?: AbortSignal): Promise<Response> {
  const { apiBaseUrl } = getConfig();
  let answer = await fetch(`${apiBaseUrl}/api/reassessment/report`, {
    method: 'POST',
    headers: await storedBearerHeaders({
      contentTypeJson: true,
      zumoApiVersion: true,
      dbSchemaVersion: true,
      extra: { ...graphLayoutHeaders(layout), Accept: ACCEPT },
    }),
    body,
    signal,
  });
  for (let polls = 0; answer.status === STILL_BUILDING && polls < MAX_POLLS; polls += 1) {
    const location = answer.headers.get('Location');
    if (!location) {
      log.warn('[Reassessment] 202 response missing Location header — aborting poll');
      break;
    }
    await sleep(
      parseRetryAfterMs(answer.headers.get('Retry-After'), {
        parser: 'int-positive',
        fallbackMs: DEFAULT_POLL_PAUSE_MS,
      }),
    );
    signal?.throwIfAborted();
    answer = await poll(pollAddress(location, apiBaseUrl), signal);
  }
  return answer;
}

const graphLayoutHeaders = ({ graphsPerPage, orientation }: GraphLayout) => ({
  GraphsPerPage: String(graphsPerPage),
  ReportOrientation: orientation,
});

/** The finished document may lie on somebody else's server, which must not learn who asks for it. */
async function poll(address: string, signal?: AbortSignal): Promise<Response> {
  const { origin, protocol } = new URL(address);
  const { apiBaseUrl, initialSyncEndpoint } = getConfig();
  const ownServers = [apiBaseUrl, initialSyncEndpoint, getBrevanApiBaseUrl()];
  const isOwnServer = ownServers.some((server) => server !== '' && new URL(server).origin === origin);
  if (!isOwnServer && protocol !== 'https:') {
    throw new Error('The report server named an address that is not safe.');
  }
  const headers = isOwnServer ? await storedBearerHeaders({ extra: { Accept: ACCEPT } }) : { Accept: ACCEPT };
  return fetch(address, { headers, signal });
}

/** The address may stand alone or be relative to the record service. */
const pollAddress = (location: string, apiBaseUrl: string): string =>
  location.startsWith('http') ? location : `${apiBaseUrl}/${location.replace(/^\//, '')}`;

/** A refusal in words arrives with a status of success. */
async function assertIsDocument(answer: Response): Promise<void> {
  const contentType = answer.headers.get('Content-Type') ?? '';
  if (!/text\/|json/i.test(contentType)) return;
  const text = (await answer.text()).trim();
  throw new Error(
    text === NO_REPORT_DATA_MESSAGE
      ? NO_REPORT_DATA_MESSAGE
      : `The report server returned ${contentType} instead of a document.`,
  );
}

const readText = (answer: Response): Promise<string> => answer.text().catch(() => String(answer.status));
