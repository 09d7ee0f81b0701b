// Brings the note that is to be signed: uploads what is queued of it, then asks for the server's document, again after each
// later upload. Begins anew by itself when the connection or the sign-in comes back.
import { useEffect, useState } from 'react';
import { useConnectivity } from '../../../components/hooks/useConnectivity';
import { useDeadSessionState } from '../../../components/hooks/useDeadSessionState';
import { fetchSessionNoteExport } from '../../../services/notes/fetchSessionNoteExport';
import { readServerNoteText } from '../../../services/notes/readServerNoteText';
import { syncService } from '../../../services/sync/syncService';
import { settleWithin } from '../../../shared/time/waiting';
import { waitForNoteUpload } from '../../sessions/details/noteUpload/waitForNoteUpload';
import { prepareNoteDocumentHtml } from '../prepareNoteDocumentHtml';
import { isFailedDocumentStatus, settleNoteDocumentFetch } from '../settleNoteDocumentFetch';
import {
  type DocumentLoad,
  type NoteUploadState,
  type SigningDocumentState,
  signingDocumentState,
} from './signingDocumentState';

export interface SigningDocument {
  readonly state: SigningDocumentState;
  /** Set while the state is "ready". */
  readonly html: string | null;
  readonly retry: () => void;
  /** Whether the note has been changed since it was shown; the document then follows. What can't be told counts as no. */
  readonly hasChanged: () => Promise<boolean>;
  /** Syncs when the server's document is another one by now, so that this device has what others have changed. */
  readonly bringChanges: () => Promise<void>;
}

const LOADING = { status: 'loading' } as const;
/** A submit waits no longer than this for what others have changed. */
const CHANGES_CAP_MS = 15_000;

/** For one session as long as it lives. `contents`: what this device knows of the session and the document tells, too. */
export function useSigningDocument(sessionId: string, isEnabled: boolean, contents: string): SigningDocument {
  const isConnected = useConnectivity();
  const isSignInNeeded = useDeadSessionState() !== null;
  const canLoad = isEnabled && isConnected && !isSignInNeeded;
  const [upload, setUpload] = useState<NoteUploadState>('checking');
  const [retries, setRetries] = useState(0);
  const [reloads, setReloads] = useState(0);
  const [load, setLoad] = useState<DocumentLoad>(LOADING);

  // biome-ignore lint/correctness/useExhaustiveDependencies: a retry watches anew, and so do new contents, which may be queued
  useEffect(() => {
    setUpload((latest) => (latest === 'syncing' || latest === 'synced' ? latest : 'checking'));
    setLoad((latest) => (isFailedDocumentStatus(latest.status) ? LOADING : latest));
    if (!canLoad) return undefined;
    return waitForNoteUpload(sessionId, {
      onSyncing: () => setUpload('syncing'),
      onSlow: () => setUpload('failed'),
      onHeld: () => setUpload('held'),
      onSettled(outcome) {
        if (outcome === 'delivered') setReloads((count) => count + 1);
        setUpload(outcome === 'failed' || outcome === 'stuck' ? outcome : 'synced');
      },
    });
  }, [sessionId, canLoad, retries, contents]);

  const key = `${reloads}/${contents}`;
  const isLoaded = load.status === 'loaded' && load.key === key;
  const isDue = canLoad && upload === 'synced' && !isLoaded;
  useEffect(() => {
    if (!isDue) return undefined;
    let isCurrent = true;
    setLoad(LOADING);
    void fetchDocument(sessionId).then(({ outcome, noteText }) => {
      if (!isCurrent) return;
      if (outcome.kind !== 'loaded') setLoad({ status: outcome.kind });
      else setLoad({ status: 'loaded', key, html: prepareNoteDocumentHtml(outcome.html), noteText });
    });
    return () => {
      isCurrent = false;
    };
  }, [sessionId, key, isDue]);

  const state = signingDocumentState({ isSignInNeeded, isConnected, upload, load: load.status });
  return {
    state,
    html: state === 'ready' && load.status === 'loaded' ? load.html : null,
    retry() {
      if (upload === 'failed') {
        setUpload('syncing');
        setRetries((count) => count + 1);
      } else setReloads((count) => count + 1);
    },
    async hasChanged() {
      const shown = load.status === 'loaded' ? load.noteText : null;
      const current = shown === null ? null : await readServerNoteText(sessionId);
      if (current === null || current === shown) return false;
      // A submit keeps this device's copy of the note as the signed one: it has to be the changed note.
      await settleWithin(syncOnce(), CHANGES_CAP_MS);
      setReloads((count) => count + 1);
      return true;
    },
    async bringChanges() {
      if (load.status === 'loaded') await settleWithin(syncUnlessShown(sessionId, load.html), CHANGES_CAP_MS);
    },
  };
}

async function syncUnlessShown(sessionId: string, html: string): Promise<void> {
  const outcome = await settleNoteDocumentFetch(fetchSessionNoteExport(sessionId));
  if (outcome.kind === 'loaded' && prepareNoteDocumentHtml(outcome.html) !== html) await syncOnce();
}

/** A sync that runs already may have read the session before it was changed. */
async function syncOnce(): Promise<void> {
  await syncService.waitForSyncSettled();
  await syncService.sync('changed session note');
}

/** The text is read first: a change between the two is noticed later. */
async function fetchDocument(sessionId: string) {
  const noteText = await readServerNoteText(sessionId);
  return { noteText, outcome: await settleNoteDocumentFetch(fetchSessionNoteExport(sessionId)) };
}
