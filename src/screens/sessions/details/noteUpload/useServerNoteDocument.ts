// A session's note as the server renders it: sends what is queued of the session, then fetches the document, and tells
// what to show meanwhile. Begins again by itself when the connection or the sign-in comes back.
import { useEffect, useState } from 'react';
import { useConnectivity } from '../../../../components/hooks/useConnectivity';
import { useDeadSessionState } from '../../../../components/hooks/useDeadSessionState';
import { fetchSessionNoteExport } from '../../../../services/notes/fetchSessionNoteExport';
import { collapseWhitespace } from '../../../../shared/observations/observationNotes';
import { type DocumentText, VIEWING_DOCUMENT_MESSAGES } from '../../../signing/documentMessages';
import { prepareNoteDocumentHtml } from '../../../signing/prepareNoteDocumentHtml';
import { settleNoteDocumentFetch } from '../../../signing/settleNoteDocumentFetch';
import { type NoteUploadOutcome, waitForNoteUpload } from './waitForNoteUpload';

/**
 * How far loading has come, apart from connection and sign-in. 'unsynced' stands both for an
 * upload that failed and for one that is merely slow and may still arrive.
 */
type DocumentStatus = 'loading' | 'syncing' | 'unsynced' | 'held' | 'ready' | 'refused' | 'failed';

/**
 * The two added views are worked out at each render and never stored, so the status beneath them
 * is kept.
 */
export type ServerNoteDocumentView = DocumentStatus | 'signInNeeded' | 'offline';

export interface ServerNoteDocument {
  readonly view: ServerNoteDocumentView;
  /** Also while the device is offline, once it was loaded. */
  readonly html: string | null;
  /**
   * Null while loading and once the document is ready.
   */
  readonly message: DocumentText | null;
  /**
   * Present only in the views 'failed' and 'unsynced'.
   */
  readonly onRetry?: () => void;
}

interface DocumentState {
  /**
   * The note this state was loaded for. A state whose key differs from the current one is ignored.
   */
  readonly noteKey: string;
  readonly status: DocumentStatus;
  readonly html?: string | null;
}

const { signInNeeded, offline, syncing, waitingOnEarlierUpload, syncFailed, noDocument, cannotOpen } =
  VIEWING_DOCUMENT_MESSAGES;

/**
 * The record type demands an entry for each view, so a view added later won't compile without one.
 */
const MESSAGES: Readonly<Record<ServerNoteDocumentView, DocumentText | null>> = {
  signInNeeded,
  offline,
  syncing,
  held: waitingOnEarlierUpload,
  unsynced: syncFailed,
  failed: noDocument,
  refused: { title: cannotOpen.title, body: "This note can't be opened. Contact your admin." },
  loading: null,
  ready: null,
};

/** `noteText`: the narrative as this device knows it. With another one the document is fetched anew. */
export function useServerNoteDocument(
  sessionId: string,
  noteText: string | undefined,
  enabled = true,
): ServerNoteDocument {
  // Runs of whitespace don't count: 'A note' and 'A  note\n' give the same key and cause no new
  // fetch. A missing text counts as an empty one.
  const noteKey = `${sessionId} ${collapseWhitespace(noteText ?? '')}`;
  const isConnected = useConnectivity();
  const isSignInNeeded = useDeadSessionState() !== null;
  const [retries, setRetries] = useState(0);
  const [stored, setStored] = useState<DocumentState>({ noteKey, status: 'loading' });
  // Right after the note changes, `stored` still belongs to the former one. Comparing keys here
  // avoids showing the old document until the effect has run.
  const { status, html = null }: DocumentState =
    stored.noteKey === noteKey ? stored : { noteKey, status: 'loading' };
  // As a dependency it ends the loader once the document is there, and starts loading again when a
  // changed note takes the status back to 'loading'.
  const isReady = status === 'ready';

  // biome-ignore lint/correctness/useExhaustiveDependencies: a retry begins anew
  useEffect(() => {
    // A loaded document stays through a lost connection or sign-in. Without this check the next
    // line would throw it away.
    if (!enabled || isReady) return undefined;
    // Clears what an earlier attempt left, such as 'failed', also when loading can't begin yet.
    setStored({ noteKey, status: 'loading' });
    if (!isConnected || isSignInNeeded) return undefined;
    // The effect's cleanup is the function returned here, so a change of note, connection or
    // sign-in stops the old loader before another begins.
    return loadDocument(sessionId, (next) => setStored({ noteKey, ...next }));
  }, [sessionId, noteKey, enabled, isConnected, isSignInNeeded, isReady, retries]);

  const view = viewOf(status, isConnected, isSignInNeeded);
  // The other views either move on by themselves or would gain nothing from another try.
  const canRetry = view === 'failed' || view === 'unsynced';
  return {
    view,
    html,
    message: MESSAGES[view],
    ...(canRetry && { onRetry: () => setRetries((count) => count + 1) }),
  };
}

function viewOf(
  status: DocumentStatus,
  isConnected: boolean,
  isSignInNeeded: boolean,
): ServerNoteDocumentView {
  // Sign-in goes before the missing connection, but a loaded document needs no sign-in to be read.
  if (isSignInNeeded && status !== 'ready') return 'signInNeeded';
  // Offline hides even 'ready' as the view, while `html` is still handed out beside it.
  return isConnected ? status : 'offline';
}

/** Gives the function that ends it: nothing is reported after that. */
function loadDocument(
  sessionId: string,
  report: (state: Omit<DocumentState, 'noteKey'>) => void,
): () => void {
  // Guards the fetch, which can't be called back once begun. The upload reports are cut off by
  // `stopWatch` instead.
  let isCurrent = true;
  const fetchDocument = async () => {
    report({ status: 'loading' });
    const outcome = await settleNoteDocumentFetch(fetchSessionNoteExport(sessionId));
    if (!isCurrent) return;
    if (outcome.kind === 'loaded') report({ status: 'ready', html: prepareNoteDocumentHtml(outcome.html) });
    else report({ status: outcome.kind });
  };
  // 'nothingQueued' and 'delivered' both mean that the server has what this device had to send, so
  // the document can be fetched.
  const onSettled = (outcome: NoteUploadOutcome) => {
    if (outcome === 'stuck') report({ status: 'refused' });
    else if (outcome === 'failed') report({ status: 'unsynced' });
    else void fetchDocument();
  };
  // A slow push reports 'unsynced' but goes on, so a later 'delivered' still leads to the document
  // without a retry.
  const stopWatch = waitForNoteUpload(sessionId, {
    onSyncing: () => report({ status: 'syncing' }),
    onSlow: () => report({ status: 'unsynced' }),
    onHeld: () => report({ status: 'held' }),
    onSettled,
  });
  return () => {
    isCurrent = false;
    stopWatch();
  };
}
