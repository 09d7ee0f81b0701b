// Sends reports. Those that find no connection wait on the disk, a user's feedback with its picture of the screen among
// them: the keystore seals them there, like all that names a person. What can't be sealed isn't kept.
import { makeBrowserOfflineTransport, makeFetchTransport } from '@sentry/browser';
import { keystoreBridge } from '../storage/KeychainShim';

type FetchTransportOptions = Parameters<typeof makeFetchTransport>[0];
type Transport = ReturnType<typeof makeFetchTransport>;
type Report = Parameters<Transport['send']>[0];
type ReportItem = [headers: object, content: unknown];
type PackedItem = [headers: object, content: unknown, isFile: boolean];

const MAX_WAITING = 60;
const SEALED_TYPE = 'sealed';

export function makeReportTransport(options: FetchTransportOptions): Transport {
  const makeTransport = makeBrowserOfflineTransport(makeOpeningTransport);
  return makeTransport({ ...options, maxQueueSize: MAX_WAITING, shouldStore: sealReport });
}

function makeOpeningTransport(options: FetchTransportOptions): Transport {
  const transport = makeFetchTransport(options);
  return {
    ...transport,
    send(report) {
      if (sealedText(report) === null) return transport.send(report);
      return openReport(report).then((opened) => (opened ? transport.send(opened) : {}));
    },
  };
}

/** Changes the report itself, which is stored right after. */
async function sealReport(report: Report): Promise<boolean> {
  if (sealedText(report) !== null) return true;
  const items = report[1] as ReportItem[];
  const packed = items.map(
    ([headers, content]): PackedItem =>
      content instanceof Uint8Array ? [headers, toBase64(content), true] : [headers, content, false],
  );
  const ciphertext = await keystoreBridge()
    ?.encrypt(JSON.stringify(packed))
    .catch(() => null);
  if (!ciphertext) return false;
  setItems(report, [[{ type: SEALED_TYPE }, { ciphertext }]]);
  return true;
}

/** Null when it will never open again; rejects while the keystore is out of reach, and the report waits on. */
async function openReport(report: Report): Promise<Report | null> {
  const answer = await keystoreBridge()?.decrypt(sealedText(report) ?? '');
  if (!answer?.ok) {
    if (answer?.reason === 'undecryptable') return null;
    throw new Error('The keystore is out of reach');
  }
  const packed: PackedItem[] = JSON.parse(answer.value);
  const opened = [...report] as unknown as Report;
  setItems(
    opened,
    packed.map(([headers, content, isFile]) => [headers, isFile ? fromBase64(String(content)) : content]),
  );
  return opened;
}

function sealedText(report: Report): string | null {
  const [[headers, content]] = report[1] as [[{ type?: string }, { ciphertext?: string }]];
  return (headers.type === SEALED_TYPE && content.ciphertext) || null;
}

function setItems(report: Report, items: ReportItem[]): void {
  (report as unknown as [object, ReportItem[]])[1] = items;
}

function toBase64(bytes: Uint8Array): string {
  return btoa(Array.from(bytes, (byte) => String.fromCharCode(byte)).join(''));
}

function fromBase64(text: string): Uint8Array {
  return Uint8Array.from(atob(text), (character) => character.charCodeAt(0));
}
