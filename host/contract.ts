// What crosses between the host and the page: the bridge objects, the records that they
// carry, and the messages of the database worker. Types only, shared by host and interface.

/** Tag of the window message that hands the page its port to the database worker. */
export type DbPortMessage = { type: 'brevan-db-port' };

/** The window message that an address, or the document that stands at it, was refused by the system. */
export type SystemRefusalMessage = { type: 'brevan-system-refusal'; url: string };

// --- Keystore ---------------------------------------------------------------------------------

export type SecureDecryptResult =
  { ok: true; value: string } | { ok: false; reason: 'unavailable' | 'undecryptable' };

export interface ElectronSecureBridge {
  isAvailable(): Promise<boolean>;
  /** Ciphertext in base64, or null when the keystore cannot encrypt now. */
  encrypt(plaintext: string): Promise<string | null>;
  decrypt(b64: string): Promise<SecureDecryptResult>;
}

// --- API environment choice -------------------------------------------------------------------

export type ApiEnvironmentChoice = 'staging' | 'production';

export interface BrevanApiChoiceBridge {
  get(): Promise<ApiEnvironmentChoice | null>;
  set(choice: ApiEnvironmentChoice): Promise<boolean>;
}

// --- Touch ID ---------------------------------------------------------------------------------

export type TouchIdPromptResult =
  { ok: true } | { ok: false; code: 'canceled' | 'failed' | 'unavailable'; message: string };

export interface ElectronTouchIdBridge {
  isAvailable(): Promise<boolean>;
  prompt(reason: string): Promise<TouchIdPromptResult>;
}

// --- TLS probe --------------------------------------------------------------------------------

export interface TlsChainEntry {
  subject: string;
  /** Lower-case hexadecimal SHA-256 of the certificate's DER form. */
  sha256: string;
}

export interface TlsProbeResult {
  ok: boolean;
  /** -1 when no answer arrived. */
  httpStatus: number;
  latencyMs: number;
  trustedBySystem: boolean;
  certsInspected: boolean;
  chain: TlsChainEntry[];
  errorCode: string;
  errorMessage: string;
}

export interface TlsProbeBridge {
  probe(url: string, timeoutMs?: number): Promise<TlsProbeResult>;
}

// --- Report PDF, API hosts --------------------------------------------------------------------

export interface ReportPdfBridge {
  fromHtml(html: string): Promise<Uint8Array>;
}

export interface ApiHostsBridge {
  /** Gives the hosts that this call newly allowlisted. */
  allow(urls: string[]): Promise<string[]>;
}

// --- Picture of the window --------------------------------------------------------------------

export interface ScreenCaptureBridge {
  /** What the page shows, as a PNG in base64. */
  capture(): Promise<string>;
}

// --- Machine lock -----------------------------------------------------------------------------

export type PowerEvent = 'lock-screen' | 'suspend' | 'unlock-screen' | 'resume';

export interface DeviceLockBridge {
  isSupported(): true;
  /** True when the machine locked since the previous call; clears the latch. */
  consumeDeviceLocked(): boolean;
  subscribe(listener: (event: PowerEvent) => void): () => void;
}

// --- Automatic updates ------------------------------------------------------------------------

export type DesktopUpdateEventName =
  | 'checking'
  | 'available'
  | 'not-available'
  | 'error'
  | 'cancelled'
  | 'downloaded'
  | 'retry-scheduled'
  | 'retry-skipped'
  | 'retry-exhausted'
  | 'restart-accepted'
  | 'disabled';

export interface DesktopUpdateEvent {
  name: DesktopUpdateEventName;
  data: {
    version?: string;
    code?: string;
    message?: string;
    attempt?: number;
    attempts?: number;
    delayMs?: number;
    reason?: string;
  };
}

export interface DesktopUpdateBridge {
  subscribe(listener: (event: DesktopUpdateEvent) => void): () => void;
  install(): Promise<void>;
}

// --- Process deaths ---------------------------------------------------------------------------

export type ProcessGoneRecord =
  | { kind: 'renderer'; reason: string; exitCode: number | null }
  | {
      kind: 'child';
      processType: string;
      reason: string;
      exitCode: number | null;
      serviceName: string | null;
      name: string | null;
    };

export interface DesktopProcessGoneBridge {
  subscribe(listener: (record: ProcessGoneRecord) => void): () => void;
}

// --- Uploads to blob storage ------------------------------------------------------------------

export interface SupportUploadResult {
  ok: boolean;
  status?: number;
  sizeBytes?: number;
  reason?:
    | 'bad-filename'
    | 'bad-url'
    | 'not-found'
    | 'read'
    | 'timeout'
    | 'status'
    | 'network'
    | 'bad-content'
    | 'bad-body'
    | 'too-large';
  errorCode?: string;
  message?: string;
}

export interface SupportDbUploadBridge {
  upload(fileName: string, url: string, attemptId?: string): Promise<SupportUploadResult>;
  uploadBytes(url: string, bytes: Uint8Array): Promise<SupportUploadResult>;
  uploadContent(url: string, content: string, contentType: string): Promise<SupportUploadResult>;
}

// --- Flush before quitting, database port -------------------------------------------------------

export interface AppLifecycleBridge {
  /** The last call wins; anything that is not a function clears the handler. */
  onFlushBeforeQuit(handler: (() => unknown) | null): void;
}

export interface DesktopDbBridge {
  /** One-way: the port arrives as a window message whose data is a `DbPortMessage`. */
  requestPort(): void;
}

/** The page's global scope in the desktop window; in a plain browser none of these exist. */
export interface HostBridges {
  __electronSecure: ElectronSecureBridge;
  __brevanApiChoice: BrevanApiChoiceBridge;
  __electronTouchID: ElectronTouchIdBridge;
  __tlsProbe: TlsProbeBridge;
  __reportPdf: ReportPdfBridge;
  __apiHosts: ApiHostsBridge;
  __deviceLock: DeviceLockBridge;
  __desktopUpdate: DesktopUpdateBridge;
  __desktopProcessGone: DesktopProcessGoneBridge;
  __desktopDb: DesktopDbBridge;
  __supportDbUpload: SupportDbUploadBridge;
  __appLifecycle: AppLifecycleBridge;
  __screenCapture: ScreenCaptureBridge;
}

// --- Database worker --------------------------------------------------------------------------

export type DbValue = string | number | boolean | null | undefined | Uint8Array;
export type DbRow = Record<string, string | number | null | Uint8Array>;
export type DbCommand = string | [sql: string, params?: DbValue[] | null];

export interface DbWorkerOperations {
  open: { args: { name: string; key: string }; result: { handle: number } };
  exec: {
    args: { handle: number; sql: string; params?: DbValue[] };
    result: { rows: DbRow[]; rowsAffected: number; insertId?: number };
  };
  batch: { args: { handle: number; commands: DbCommand[] }; result: { count: number } };
  writeColumnarRows: {
    args: { handle: number; table: string; columns: string[]; rows: DbValue[][] };
    result: { count: number };
  };
  close: { args: { handle: number }; result: Record<string, never> };
  delete: {
    args: { name: string; includeParked: boolean };
    result: { stopped?: 'live' | 'parked'; code?: string };
  };
  exists: {
    args: { name: string };
    /** A sidecar's size is 0 when it is absent and null when it cannot be read. */
    result: {
      exists: boolean;
      sizeBytes: number;
      mtimeMs?: number;
      walBytes: number | null;
      journalBytes: number | null;
    };
  };
  park: {
    args: { name: string; minBytes?: number };
    result:
      | { action: 'parked'; sizeBytes: number }
      | { action: 'absent' }
      | { action: 'stopped'; at: string; code: string; stranded: string[] };
  };
}

export type DbWorkerOp = keyof DbWorkerOperations;

export type DbWorkerRequest = {
  [Op in DbWorkerOp]: { id: number; op: Op } & DbWorkerOperations[Op]['args'];
}[DbWorkerOp];

export type DbWorkerAnswer =
  | { id: number; ok: true; result: DbWorkerOperations[DbWorkerOp]['result'] }
  | { id: number; ok: false; error: { message: string; code?: string } };
