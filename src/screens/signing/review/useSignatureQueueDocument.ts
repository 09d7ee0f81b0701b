// The note that waits for a signature: its document, shown only once the server has confirmed that it still waits. What is
// signed is taken from that answer, not from the list that led here.
import { useEffect, useState } from 'react';
import { fetchSessionNoteExport } from '../../../services/notes/fetchSessionNoteExport';
import type { SignatureRequest } from '../../../services/signing/supervisorSignatureService';
import { useHomeDashboardStore } from '../../../stores/home/useHomeDashboardStore';
import { type DocumentText, documentStatusView, SIGNING_DOCUMENT_MESSAGES } from '../documentMessages';
import { prepareNoteDocumentHtml } from '../prepareNoteDocumentHtml';
import { settleNoteDocumentFetch } from '../settleNoteDocumentFetch';

/**
 * The hook keeps the state of one note and fills it through an effect that reads the waiting list,
 * fetches the note's document and joins the two into ready, gone, refused or failed. Ready and
 * gone are settled and not fetched again; refused and failed are loaded anew when the connection
 * returns or a retry counts up. For a note found gone, the effect also calls removeRequest and
 * loads the home dashboard again.
 */
export interface SignatureQueueDocumentOptions<Item> {
  readonly encounterServiceId: string;
  readonly isConnected: boolean;
  /** Gives the notes that wait for a signature, as the server lists them now. */
  readonly fetchRequests: () => Promise<readonly Item[]>;
  readonly removeRequest: (encounterServiceId: string) => void;
  readonly messages: { readonly refused: DocumentText; readonly gone: DocumentText };
}

export type SignatureQueueDocument<Item> =
  | { readonly status: 'ready'; readonly html: string; readonly item: Item }
  | { readonly status: 'loading' | 'refused' | 'failed' | 'gone' };

export interface SignatureQueueDocumentView<Item> {
  readonly document: SignatureQueueDocument<Item>;
  readonly message: DocumentText | null;
  readonly retry?: () => void;
}

const LOADING = { status: 'loading' } as const;

export function useSignatureQueueDocument<Item extends SignatureRequest>(
  options: SignatureQueueDocumentOptions<Item>,
): SignatureQueueDocumentView<Item> {
  // fetchRequests and removeRequest are dependencies of the effect below, so they have to stay the
  // same functions between renders. New ones at each render would begin the load again and again
  // until it settles.
  const { encounterServiceId, isConnected, fetchRequests, removeRequest, messages } = options;
  const [retries, setRetries] = useState(0);
  const [stored, setStored] = useState<{ id: string; document: SignatureQueueDocument<Item> }>({
    id: encounterServiceId,
    document: LOADING,
  });
  // State stored under another id counts as loading, so the render right after a change of note
  // doesn't show the earlier note's document.
  const document = stored.id === encounterServiceId ? stored.document : LOADING;
  // Without this a lost connection would run the effect again and replace a document that is
  // already being read with the loading state.
  const isSettled = document.status === 'ready' || document.status === 'gone';

  // biome-ignore lint/correctness/useExhaustiveDependencies: a retry begins anew
  useEffect(() => {
    if (isSettled) return undefined;
    let isCurrent = true;
    const show = (next: SignatureQueueDocument<Item>) =>
      setStored({ id: encounterServiceId, document: next });
    // This comes before the check of the connection, so that an earlier failure is gone from the
    // state while offline, too.
    show(LOADING);
    if (!isConnected) return undefined;
    void loadDocument(encounterServiceId, fetchRequests).then((next) => {
      if (!isCurrent) return;
      show(next);
      if (next.status !== 'gone') return;
      removeRequest(encounterServiceId);
      void useHomeDashboardStore.getState().load();
    });
    return () => {
      isCurrent = false;
    };
  }, [encounterServiceId, isConnected, isSettled, retries, fetchRequests, removeRequest]);

  const view = documentStatusView(isConnected, document.status);
  // The caller's messages add the texts for refused and gone; loading and ready come last and stay
  // without one.
  const texts = {
    offline: SIGNING_DOCUMENT_MESSAGES.offline,
    failed: SIGNING_DOCUMENT_MESSAGES.noDocument,
    ...messages,
    loading: null,
    ready: null,
  };
  return {
    document,
    message: texts[view],
    ...(view === 'failed' && { retry: () => setRetries((count) => count + 1) }),
  };
}

async function loadDocument<Item extends SignatureRequest>(
  encounterServiceId: string,
  fetchRequests: () => Promise<readonly Item[]>,
): Promise<SignatureQueueDocument<Item>> {
  // The version first: should the note change in between, the server refuses a signature on what wasn't shown.
  const requests = await fetchRequests().catch(() => null);
  const outcome = await settleNoteDocumentFetch(fetchSessionNoteExport(encounterServiceId));
  if (outcome.kind !== 'loaded') return { status: outcome.kind };
  // Null means that the list couldn't be read, which can be tried again. An empty list is an
  // answer and ends below in gone.
  if (!requests) return { status: 'failed' };
  // Both sides are compared in lower case: a row with 'AB-1' matches the id 'ab-1'.
  const id = encounterServiceId.toLowerCase();
  const item = requests.find((request) => request.encounterServiceId.toLowerCase() === id);
  return item ? { status: 'ready', html: prepareNoteDocumentHtml(outcome.html), item } : { status: 'gone' };
}
