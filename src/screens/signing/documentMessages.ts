// What the screens say while the server's document of a note can't be shown: one table for those that collect signatures on
// it, one for those that only show it.
import type { DocumentStatus } from './settleNoteDocumentFetch';

export interface DocumentText {
  readonly title: string;
  readonly body?: string;
}

export interface DocumentMessage extends DocumentText {
  /** Stands in place of the signature pads. */
  readonly padHint: string;
  readonly canRetry: boolean;
  readonly warning: boolean;
}

export type DocumentMessageKey =
  | 'signInNeeded'
  | 'offline'
  | 'syncing'
  | 'waitingOnEarlierUpload'
  | 'syncFailed'
  | 'loadingDocument'
  | 'noDocument'
  | 'cannotOpen';

export type DocumentMessages = Readonly<Record<DocumentMessageKey, DocumentMessage>>;

export const DOCUMENT_LOADING_TITLE = 'Loading the session note…';

const PLAIN = { canRetry: false, warning: false } as const;

const SYNCING = {
  ...PLAIN,
  title: 'Syncing your note…',
  padHint: 'Signatures open after the note syncs',
} as const;

export const SIGNING_DOCUMENT_MESSAGES = {
  signInNeeded: {
    ...PLAIN,
    title: 'Sign-in needed',
    body: 'Signing needs a sign-in. Use Sign in at the top of the screen. Your work on this device is saved.',
    padHint: 'Signing needs a sign-in',
  },
  offline: {
    ...PLAIN,
    title: "You're offline",
    body: "Signing needs a connection. The note loads when you're back online.",
    padHint: 'Signing needs a connection',
  },
  syncing: { ...SYNCING, body: "The document opens on its own when it's done." },
  waitingOnEarlierUpload: {
    ...SYNCING,
    body: 'Finishing an earlier upload. This can take up to 5 minutes; the note loads on its own.',
  },
  syncFailed: {
    title: "Couldn't sync your note",
    body: 'Your note has to sync before it can be signed. Check the connection, then try again.',
    padHint: SYNCING.padHint,
    canRetry: true,
    warning: true,
  },
  loadingDocument: {
    ...PLAIN,
    title: DOCUMENT_LOADING_TITLE,
    padHint: 'Signatures open when the note loads',
  },
  noDocument: {
    title: "Couldn't load the session note",
    body: 'You can sign once the note loads. Check the connection, then try again.',
    padHint: 'Signatures open when the note loads',
    canRetry: true,
    warning: true,
  },
  cannotOpen: {
    title: "Can't open the note for signing",
    body: "This note can't be opened for signing. Contact your admin.",
    padHint: "Signing isn't available for this note",
    canRetry: false,
    warning: true,
  },
} as const satisfies DocumentMessages;

const signing = SIGNING_DOCUMENT_MESSAGES;

export const VIEWING_DOCUMENT_MESSAGES = {
  ...signing,
  signInNeeded: {
    ...signing.signInNeeded,
    body: 'The note loads after you sign in. Your work on this device is saved.',
  },
  offline: { ...signing.offline, body: "The note loads when you're back online." },
  syncFailed: {
    ...signing.syncFailed,
    body: 'Your note has to sync before it can load. Check the connection, then try again.',
  },
  noDocument: { ...signing.noDocument, body: 'Check the connection, then try again.' },
  cannotOpen: {
    ...signing.cannotOpen,
    title: "Can't show the session note",
    body: 'You can still submit it.',
    warning: false,
  },
} as const satisfies DocumentMessages;

/** Offline comes before whatever became of the request. */
export function documentStatusView<Status extends DocumentStatus>(
  isConnected: boolean,
  status: Status,
): Status | 'offline' {
  return isConnected ? status : 'offline';
}
