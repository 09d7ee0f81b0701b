// Hands a finished document to the user as a downloaded file. In the desktop window a download asks where to save it, in
// front of the lock, too: it waits for its person.
import { Alert } from 'react-native';
import { logger } from '../../ground/logger/logger';
import { onSystemRefusal } from '../../ground/platform/onSystemRefusal';
import { untilPersonIsThere } from '../../ground/platform/personPresence';

export interface SaveReportDocumentRequest {
  readonly bytes: BlobPart;
  readonly filename: string;
  readonly mimeType: string;
  /** The caller gave up. */
  readonly isCancelled?: () => boolean;
  /** The document exists and is about to reach the user. */
  readonly onReady?: () => void;
  readonly beforeHandOff?: () => Promise<void>;
}

/** How long the download may take to read the document. */
const OBJECT_URL_LIFETIME_MS = 40_000;

const log = logger.child('SaveReportDocument');

/** Ends alike whether the file was handed over or the request was cancelled. */
export async function saveReportDocument(request: SaveReportDocumentRequest): Promise<void> {
  const { bytes, filename, mimeType, isCancelled, onReady, beforeHandOff } = request;
  if (!(await untilPersonIsThere()) || isCancelled?.()) return;
  const document = new Blob([bytes], { type: mimeType });
  // The file's name holds names of people.
  log.info('Starting download', { bytes: document.size });
  onReady?.();
  await beforeHandOff?.();
  if (!isCancelled?.()) download(document, filename);
}

function download(content: Blob, filename: string): void {
  const url = URL.createObjectURL(content);
  const link = document.createElement('a');
  link.href = url;
  link.download = filename;
  link.rel = 'noopener';
  link.hidden = true;
  onSystemRefusal(url, tellNotSaved);
  try {
    document.body.append(link);
    link.click();
  } finally {
    link.remove();
    setTimeout(() => URL.revokeObjectURL(url), OBJECT_URL_LIFETIME_MS);
  }
}

function tellNotSaved(): void {
  log.note('the system refused to store the document');
  Alert.alert('Document Not Saved');
}
