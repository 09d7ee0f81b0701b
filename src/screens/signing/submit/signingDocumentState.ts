// Where the document stands that is to be signed before a submit: the note's upload comes first, then the document itself.
import type { NoteUploadOutcome } from '../../sessions/details/noteUpload/waitForNoteUpload';
import type { DocumentMessageKey } from '../documentMessages';

export type NoteUploadState =
  | 'checking'
  | 'syncing'
  /** An earlier upload of the same rows may still land. */
  | 'held'
  | 'synced'
  | Extract<NoteUploadOutcome, 'failed' | 'stuck'>;

export type DocumentLoad =
  | { readonly status: 'loading' | 'refused' | 'failed' }
  | {
      readonly status: 'loaded';
      /** Names what was asked for: another one is due once this changes. */
      readonly key: string;
      readonly html: string;
      /** What the document was made of; null when that can't be told. */
      readonly noteText: string | null;
    };

export interface SigningDocumentFacts {
  readonly isSignInNeeded: boolean;
  readonly isConnected: boolean;
  readonly upload: NoteUploadState;
  readonly load: DocumentLoad['status'];
}

export type SigningDocumentState = DocumentMessageKey | 'ready';

const OF_UPLOAD = {
  syncing: 'syncing',
  stuck: 'cannotOpen',
  held: 'waitingOnEarlierUpload',
  failed: 'syncFailed',
  checking: 'loadingDocument',
} as const;

const OF_LOAD = {
  loaded: 'ready',
  refused: 'cannotOpen',
  failed: 'noDocument',
  loading: 'loadingDocument',
} as const;

export function signingDocumentState(facts: SigningDocumentFacts): SigningDocumentState {
  if (facts.isSignInNeeded) return 'signInNeeded';
  if (!facts.isConnected) return 'offline';
  return facts.upload === 'synced' ? OF_LOAD[facts.load] : OF_UPLOAD[facts.upload];
}
