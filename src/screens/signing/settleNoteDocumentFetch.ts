// Sorts what came of asking the server for a note's document, for screens that tell a note that can't be had from one that
// can be asked for again.
import { isSessionNoteExportRefused } from '../../services/notes/fetchSessionNoteExport';

export type NoteDocumentFetchOutcome =
  | { readonly kind: 'loaded'; readonly html: string }
  /** The server won't give this note's document. */
  | { readonly kind: 'refused' }
  | { readonly kind: 'failed' };

/** `gone`: the note no longer waits for the signature. */
export type DocumentStatus = 'loading' | 'ready' | 'refused' | 'failed' | 'gone';

/** Never rejects. */
export async function settleNoteDocumentFetch(
  request: Promise<string | null>,
): Promise<NoteDocumentFetchOutcome> {
  try {
    const html = await request;
    return html ? { kind: 'loaded', html } : { kind: 'refused' };
  } catch (error) {
    return { kind: isSessionNoteExportRefused(error) ? 'refused' : 'failed' };
  }
}

export const isFailedDocumentStatus = (status: string): status is 'refused' | 'failed' =>
  status === 'refused' || status === 'failed';
