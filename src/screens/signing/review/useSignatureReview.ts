// What the review of a submitted note works on: the document, and the signature that is drawn for it on this device.
import { useConnectivity } from '../../../components/hooks/useConnectivity';
import type { SignatureRequest } from '../../../services/signing/supervisorSignatureService';
import type { SignatureQueueRow } from '../../../stores/home/HomeDashboardState';
import { useSignatureDrawing } from '../capture/useSignatureDrawing';
import { DOCUMENT_LOADING_TITLE } from '../documentMessages';
import { type SignatureQueueDocumentOptions, useSignatureQueueDocument } from './useSignatureQueueDocument';

export interface SignatureReviewOptions<Item>
  extends Omit<SignatureQueueDocumentOptions<Item>, 'encounterServiceId' | 'isConnected'> {
  readonly row: SignatureQueueRow;
  /** Begins the key under which the drawing is kept. */
  readonly drawingName: string;
}

export function useSignatureReview<Item extends SignatureRequest>(options: SignatureReviewOptions<Item>) {
  const { row, drawingName, ...queue } = options;
  const { encounterServiceId } = row;
  const isConnected = useConnectivity();
  const { document, message, retry } = useSignatureQueueDocument({
    ...queue,
    encounterServiceId,
    isConnected,
  });
  // The list may be older than the note: what was drawn for its last version signs no other.
  const { noteVersion } = document.status === 'ready' ? document.item : row;
  const signatureKey = `${drawingName}:${encounterServiceId}:${noteVersion}`;
  return {
    isConnected,
    document,
    noteVersion,
    signatureKey,
    signature: useSignatureDrawing(signatureKey),
    /** There is something to sign, or may be soon. */
    isSignable: document.status !== 'gone' && document.status !== 'refused',
    /** For the view of the document. */
    documentView: {
      html: document.status === 'ready' && !message ? document.html : null,
      message,
      loadingTitle: DOCUMENT_LOADING_TITLE,
      onRetry: retry,
    },
  };
}
