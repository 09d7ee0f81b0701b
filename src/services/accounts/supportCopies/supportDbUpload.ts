// Sends database copies and drawings to blob storage through the desktop host. The page names a file and an address;
// the host reads and sends the file, so that no database passes through the page. Every failure is an error whose
// message callers compare.
import type { SupportDbUploadBridge, SupportUploadResult } from '../../../../host/contract';
import { probeDesktopDbFile } from '../../../database/files/desktopDb';
import { isDesktopDbAvailable } from '../../../database/files/isDesktopDbAvailable';
import { DATABASE_FILE_SUFFIXES } from '../../../database/files/keptDatabaseFiles';
import { dbFilenameForEnv } from '../../../ground/environment/accountStorageNames';
import { getAccountKey, getEnvironmentName } from '../../../ground/environment/environments';
import { logger } from '../../../ground/logger/logger';
import { hostBridge } from '../../../ground/platform/hostBridge';

export const SUPPORT_DB_NOT_FOUND = 'SUPPORT_DB_NOT_FOUND';
export const SUPPORT_DB_UPLOAD_UNSUPPORTED = 'SUPPORT_DB_UPLOAD_UNSUPPORTED';
/** Only sidecars were to be sent, but the database file exists now. */
export const SUPPORT_DB_STATE_CHANGED = 'SUPPORT_DB_STATE_CHANGED';

/** For callers outside this program. */
export const DATABASE_BLOB_UPLOAD_HEADERS = {
  'x-ms-blob-type': 'BlockBlob',
  'content-type': 'application/octet-stream',
} as const;
export const SVG_BLOB_UPLOAD_HEADERS = {
  'x-ms-blob-type': 'BlockBlob',
  'content-type': 'image/svg+xml',
} as const;
/** The host sets it from the attempt id. For callers outside this program. */
export const UPLOAD_ATTEMPT_HEADER = 'x-ms-meta-uploadattempt';
export const MAX_IN_MEMORY_UPLOAD_BYTES = 1024 ** 3;

const ATTEMPT_ID_PATTERN = /^[0-9a-f]{32}$/;

export type DatabaseFileSuffix = (typeof DATABASE_FILE_SUFFIXES)[number];
export type UploadUrlFor = (suffix: DatabaseFileSuffix) => Promise<string>;

const log = logger.child('SupportDbUpload');

/** Names one attempt on every file that it sends. */
export const newUploadAttemptId = (): string => crypto.randomUUID().replaceAll('-', '').toLowerCase();

export const isUploadAttemptId = (text: string): boolean => ATTEMPT_ID_PATTERN.test(text);

/** The open account's database, under the file name of now or of older single-account installations. */
export async function uploadActiveDatabase(url: string): Promise<void> {
  const bridge = fileBridge();
  const names = supportDbCandidateNames();
  let name: string | undefined;
  try {
    name = await firstExisting(names);
  } catch (error) {
    log.warn('database probe failed — trying the account-scoped file', error);
    name = names[0];
  }
  if (!name) throw new Error(SUPPORT_DB_NOT_FOUND);
  assertFileSent(await bridge.upload(name, url));
}

/** A file of the host's database directory. */
export async function uploadDatabaseFile(fileName: string, url: string, attemptId: string): Promise<void> {
  const bridge = fileBridge();
  assertFileSent(await bridge.upload(fileName, url, isUploadAttemptId(attemptId) ? attemptId : undefined));
}

/** The open account's database file with its sidecars; gives the suffixes of the files that were sent. */
export async function uploadAccountDatabaseFiles(
  urlFor: UploadUrlFor,
  incompleteOnly: boolean,
): Promise<DatabaseFileSuffix[]> {
  fileBridge();
  const baseName = dbFilenameForEnv(getAccountKey());
  const suffixes: DatabaseFileSuffix[] = [];
  for (const suffix of DATABASE_FILE_SUFFIXES) {
    if ((await probeDesktopDbFile(baseName + suffix)).exists) suffixes.push(suffix);
  }
  const hasBase = suffixes.includes('');
  if (incompleteOnly && hasBase) throw new Error(SUPPORT_DB_STATE_CHANGED);
  if (suffixes.length === 0 || (!incompleteOnly && !hasBase)) throw new Error(SUPPORT_DB_NOT_FOUND);

  const attemptId = newUploadAttemptId();
  for (const suffix of suffixes) await uploadDatabaseFile(baseName + suffix, await urlFor(suffix), attemptId);
  return suffixes;
}

export async function uploadDatabaseBytes(image: Uint8Array, url: string): Promise<void> {
  const send = uploadBridge()?.uploadBytes;
  if (!send) throw new Error(SUPPORT_DB_UPLOAD_UNSUPPORTED);
  if (image.byteLength > MAX_IN_MEMORY_UPLOAD_BYTES) {
    throw new Error('SUPPORT_DB_UPLOAD_FAILED: too-large');
  }
  assertSent(await send(url, image));
}

/** Whoever sends an image also digests it, to tell later whether it changed. */
export function canUploadDatabaseBytes(): boolean {
  return Boolean(uploadBridge()?.uploadBytes && globalThis.crypto?.subtle?.digest);
}

export async function uploadBlobContent(
  url: string,
  content: string,
  headers: { readonly 'content-type': string },
): Promise<void> {
  const send = uploadBridge()?.uploadContent;
  if (!send) throw new Error(SUPPORT_DB_UPLOAD_UNSUPPORTED);
  assertSent(await send(url, content, headers['content-type']));
}

function supportDbCandidateNames(): string[] {
  return [...new Set([getAccountKey(), getEnvironmentName()].map(dbFilenameForEnv))];
}

async function firstExisting(names: readonly string[]): Promise<string | undefined> {
  for (const name of names) if ((await probeDesktopDbFile(name)).exists) return name;
  return undefined;
}

/** Older hosts lack some of the operations. */
const uploadBridge = (): Partial<SupportDbUploadBridge> | undefined => hostBridge('__supportDbUpload');

function fileBridge(): Pick<SupportDbUploadBridge, 'upload'> {
  const upload = uploadBridge()?.upload;
  if (!upload || !isDesktopDbAvailable()) throw new Error(SUPPORT_DB_UPLOAD_UNSUPPORTED);
  return { upload };
}

function assertFileSent(result: SupportUploadResult): void {
  if (!result.ok && result.reason === 'not-found') throw new Error(SUPPORT_DB_NOT_FOUND);
  assertSent(result);
}

function assertSent({ ok, status, errorCode, reason }: SupportUploadResult): void {
  if (ok) return;
  if (status === undefined) throw new Error(`SUPPORT_DB_UPLOAD_FAILED: ${reason ?? 'unknown'}`);
  throw new Error(`Server returned ${status}${errorCode ? `: ${errorCode}` : ''}`);
}
