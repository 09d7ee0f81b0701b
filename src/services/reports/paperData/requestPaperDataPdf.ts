// Has the server lay out a sheet, and hands the document to the user. No log line and no error tells whose sheet it is.
import { getConfig } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { sleep } from '../../../shared/time/waiting';
import { withTokenRefreshRetry } from '../../api/refreshAccessTokenOnce';
import { storedBearerHeaders } from '../../auth/credentials/bearerHeaders';
import { assertHttpOk, withoutAnswerText } from '../../http/assertHttpOk';
import { saveReportDocument } from '../saveReportDocument';
import type { PaperDataModel } from './paperDataModel';

export interface PaperDataOptions {
  readonly signal?: AbortSignal;
  /** The document exists and is about to reach the user. */
  readonly onReady?: () => void;
  readonly beforeShare?: () => Promise<void>;
}

const MAX_ATTEMPTS = 3;
const RETRY_PAUSE_MS = 1000;
const UNAUTHORIZED = 401;

const log = logger.child('PaperDataService');

/** Ends without a file when the caller gave up. */
export async function requestPaperDataPdf(
  model: PaperDataModel,
  filename: string,
  { signal, onReady, beforeShare }: PaperDataOptions,
): Promise<void> {
  log.info('[PDF] Requesting paper data PDF from server');
  const bytes = await fetchWithRetries(JSON.stringify({ PaperDataModel: model }), signal);
  if (!bytes || signal?.aborted) return;
  await saveReportDocument({
    bytes,
    filename,
    mimeType: 'application/pdf',
    isCancelled: () => signal?.aborted ?? false,
    onReady,
    beforeHandOff: beforeShare,
  });
}

/** Null when the caller gave up. */
async function fetchWithRetries(body: string, signal?: AbortSignal): Promise<ArrayBuffer | null> {
  for (let attempt = 1; !signal?.aborted; attempt += 1) {
    let status: number | undefined;
    try {
      const answer = await withTokenRefreshRetry(() => send(body, signal));
      status = answer.status;
      await assertHttpOk(status, () => answer.text(), { bodySummary: 'html-strip-truncate' });
      const bytes = await answer.arrayBuffer();
      // What a network says in the server's place would be saved as the sheet.
      if (!isPdf(bytes)) throw new Error('got no document');
      log.info('[PDF] PDF received', { bytes: bytes.byteLength });
      return bytes;
    } catch (thrown) {
      if (signal?.aborted) break;
      const error = withoutAnswerText(thrown);
      const facts = { attempt, max: MAX_ATTEMPTS, errorName: error.name };
      if (attempt === MAX_ATTEMPTS || status === UNAUTHORIZED) {
        log.note('[PDF] paper data report failed', facts);
        throw error;
      }
      log.note('[PDF] paper data report failed; retrying', facts);
      await sleep(RETRY_PAUSE_MS * attempt);
    }
  }
  log.info('[PDF] Cancelled — the sheet was dismissed');
  return null;
}

/** As viewers do, it looks for the mark among the first 1,024 bytes. */
const isPdf = (bytes: ArrayBuffer): boolean =>
  new TextDecoder('latin1').decode(bytes.slice(0, 1024)).includes('%PDF');

async function send(body: string, signal?: AbortSignal): Promise<Response> {
  const headers = await storedBearerHeaders({
    contentTypeJson: true,
    extra: { Accept: 'application/pdf' },
  });
  return fetch(`${getConfig().apiBaseUrl}/api/paperdata/report`, { method: 'POST', headers, body, signal });
}
