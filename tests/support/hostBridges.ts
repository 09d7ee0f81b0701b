// The bridge objects of the desktop window, in memory. Their answers can be changed, their events fired, and what the
// page asked for can be read. The database bridge serves the real worker engine.
import type {
  ApiEnvironmentChoice,
  DesktopUpdateEvent,
  HostBridges,
  PowerEvent,
  ProcessGoneRecord,
  SecureDecryptResult,
  SupportUploadResult,
  TlsProbeResult,
  TouchIdPromptResult,
} from '../../host/contract';
import { installWorkerDb, type WorkerDb } from './database/workerDb';

/**
 * A test sets `state` at any moment; the next call of the bridge goes by it.
 */
export interface FakeKeystore {
  /** "locked": neither seals nor opens now. "replaced": opens no ciphertext any more. */
  state: 'available' | 'locked' | 'replaced';
  /**
   * Calls are counted before the state is looked at, so refused ones count too.
   */
  encryptCalls: number;
  decryptCalls: number;
}

/**
 * The test's side of the bridges. Both sides hold the same objects: a test changes a property such
 * as `touchId.answer`, and the page's next call sees it.
 */
export interface FakeHost {
  readonly bridges: Omit<HostBridges, '__desktopDb'>;
  readonly keystore: FakeKeystore;
  readonly touchId: { available: boolean; answer: TouchIdPromptResult; prompts: string[] };
  readonly apiChoice: { value: ApiEnvironmentChoice | null };
  readonly allowedHosts: Set<string>;
  readonly tlsProbe: { answer: TlsProbeResult; urls: string[] };
  readonly reports: string[];
  readonly uploads: { answer: SupportUploadResult; urls: string[] };
  /** The machine locks, sleeps, wakes. */
  firePower(event: PowerEvent): void;
  fireUpdate(event: DesktopUpdateEvent): void;
  fireProcessGone(record: ProcessGoneRecord): void;
  readonly updateInstalls: { count: number };
  /** Runs what the page registered for its closing. */
  flushBeforeQuit(): Promise<unknown>;
}

export interface InstalledHost extends FakeHost {
  /** Absent when the bridges were installed without a database. */
  readonly workerDb: WorkerDb | null;
  uninstall(): void;
}

/** Places the bridges on the page's global scope, as the host does before any script of the page runs. */
export function installHostBridges(options: { database?: boolean } = {}): InstalledHost {
  // A new host for each installation, so no counter, answer or listener carries over from an
  // earlier test.
  const host = createFakeHost();
  const scope = globalThis as Record<string, unknown>;
  Object.assign(scope, host.bridges);
  // Only an explicit false leaves the database out; a missing option installs it.
  const workerDb = options.database === false ? null : installWorkerDb();
  return {
    ...host,
    workerDb,
    uninstall() {
      workerDb?.dispose();
      // The database bridge is not among these names; disposing of `workerDb` has removed it
      // already.
      for (const name of Object.keys(host.bridges)) delete scope[name];
    },
  };
}

function createFakeHost(): FakeHost {
  const keystore: FakeKeystore = { state: 'available', encryptCalls: 0, decryptCalls: 0 };
  const touchId: FakeHost['touchId'] = { available: true, answer: { ok: true }, prompts: [] };
  const apiChoice: FakeHost['apiChoice'] = { value: null };
  const allowedHosts = new Set<string>();
  // The same constant object serves every host. Assign a new `answer` to change it; writing to its
  // fields would reach later tests.
  const tlsProbe: FakeHost['tlsProbe'] = { answer: TRUSTED_PROBE, urls: [] };
  const reports: string[] = [];
  const uploads: FakeHost['uploads'] = { answer: { ok: true, status: 201 }, urls: [] };
  const updateInstalls = { count: 0 };
  const power = createHub<PowerEvent>();
  const updates = createHub<DesktopUpdateEvent>();
  const processGone = createHub<ProcessGoneRecord>();
  // Remembers a lock or sleep until the page asks for it, even when nobody was subscribed at the
  // time.
  let hasLocked = false;
  let flushHandler: (() => unknown) | null = null;

  // Shared by the three upload methods. Only the address is recorded; file name and content are
  // dropped.
  const upload = async (url: string): Promise<SupportUploadResult> => {
    uploads.urls.push(url);
    return uploads.answer;
  };

  return {
    keystore,
    touchId,
    apiChoice,
    allowedHosts,
    tlsProbe,
    reports,
    uploads,
    updateInstalls,
    firePower(event) {
      // Set before the listeners run, so one that asks `consumeDeviceLocked` at once gets true.
      // Other events, waking included, leave the flag as it is.
      if (event === 'lock-screen' || event === 'suspend') hasLocked = true;
      power.fire(event);
    },
    fireUpdate: updates.fire,
    fireProcessGone: processGone.fire,
    // Resolves to undefined when no handler is registered. Being async, it turns a handler that
    // throws into a rejected promise and waits for one that returns a promise.
    flushBeforeQuit: async () => flushHandler?.(),
    bridges: {
      __electronSecure: {
        // A replaced keystore still counts as available: it seals new text and fails only at
        // opening.
        isAvailable: async () => keystore.state !== 'locked',
        async encrypt(plaintext) {
          keystore.encryptCalls += 1;
          // A locked keystore answers null and does not throw.
          return keystore.state === 'locked' ? null : sealText(plaintext);
        },
        async decrypt(b64) {
          keystore.decryptCalls += 1;
          return openText(b64, keystore.state);
        },
      },
      __brevanApiChoice: {
        get: async () => apiChoice.value,
        async set(choice) {
          apiChoice.value = choice;
          return true;
        },
      },
      __electronTouchID: {
        isAvailable: async () => touchId.available,
        async prompt(reason) {
          touchId.prompts.push(reason);
          return touchId.answer;
        },
      },
      __tlsProbe: {
        async probe(url) {
          tlsProbe.urls.push(url);
          return tlsProbe.answer;
        },
      },
      __reportPdf: {
        async fromHtml(html) {
          reports.push(html);
          // Just the opening marker of a PDF as bytes, not a document that could be displayed.
          return new TextEncoder().encode('%PDF-1.7');
        },
      },
      __apiHosts: {
        async allow(urls) {
          // Answers with hosts that were not yet allowed, so repeating a call gives an empty list.
          // `host` keeps a port unless it is the scheme's default. An address that does not parse
          // rejects the call before anything is added.
          const added = urls.map((url) => new URL(url).host).filter((host) => !allowedHosts.has(host));
          for (const host of added) allowedHosts.add(host);
          return added;
        },
      },
      __screenCapture: { capture: async () => '' },
      __deviceLock: {
        isSupported: () => true,
        consumeDeviceLocked() {
          // Reading clears the flag: after one lock the first call gives true and the second
          // false, until the next lock or sleep.
          const locked = hasLocked;
          hasLocked = false;
          return locked;
        },
        subscribe: power.subscribe,
      },
      __desktopUpdate: {
        subscribe: updates.subscribe,
        async install() {
          updateInstalls.count += 1;
        },
      },
      __desktopProcessGone: { subscribe: processGone.subscribe },
      __supportDbUpload: {
        upload: (_fileName, url) => upload(url),
        uploadBytes: (url) => upload(url),
        uploadContent: (url) => upload(url),
      },
      __appLifecycle: {
        onFlushBeforeQuit(handler) {
          // One handler at a time: a later one replaces the earlier, and anything that is not a
          // function clears it.
          flushHandler = typeof handler === 'function' ? handler : null;
        },
      },
    },
  };
}

const TRUSTED_PROBE: TlsProbeResult = {
  ok: true,
  httpStatus: 200,
  latencyMs: 20,
  trustedBySystem: true,
  certsInspected: true,
  chain: [],
  errorCode: '',
  errorMessage: '',
};

const SEAL_MARK = 'sealed:';

/** Not readable in storage, and only as secret as a test needs. */
function sealText(plaintext: string): string {
  // 'abc' becomes 'sealed:cba' and then base64. Spreading splits by code point, so characters
  // outside the basic plane survive the reversal.
  return Buffer.from(SEAL_MARK + [...plaintext].reverse().join('')).toString('base64');
}

/**
 * The two reasons differ for the page: 'unavailable' can pass once the state changes back,
 * 'undecryptable' concerns the ciphertext. The lock is checked first, so a locked keystore says
 * nothing about the text. Malformed base64 does not throw here; it decodes to something without
 * the mark and counts as undecryptable.
 */
function openText(b64: string, state: FakeKeystore['state']): SecureDecryptResult {
  if (state === 'locked') return { ok: false, reason: 'unavailable' };
  const text = Buffer.from(b64, 'base64').toString();
  if (state === 'replaced' || !text.startsWith(SEAL_MARK)) return { ok: false, reason: 'undecryptable' };
  return { ok: true, value: [...text.slice(SEAL_MARK.length)].reverse().join('') };
}

/**
 * Listeners form a set: the same function subscribed twice is called once per event, and one
 * unsubscribe removes it.
 */
function createHub<T>(): { subscribe(listener: (value: T) => void): () => void; fire(value: T): void } {
  const listeners = new Set<(value: T) => void>();
  return {
    subscribe(listener) {
      listeners.add(listener);
      return () => {
        listeners.delete(listener);
      };
    },
    fire(value) {
      // Goes over a copy, so listeners may subscribe or unsubscribe while an event is under way;
      // such changes count from the next event. A listener that throws keeps the later ones from
      // being called.
      for (const listener of [...listeners]) listener(value);
    },
  };
}
