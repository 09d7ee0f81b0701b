// The page's one message port to the host's database worker: numbers the requests, matches the answers, and
// fails whatever is outstanding when the worker goes away. The next request then asks the host for a new port.
import type { DbPortMessage, DbWorkerAnswer, DbWorkerOp, DbWorkerOperations } from '../../../host/contract';
import { desktopDbBridge } from './isDesktopDbAvailable';

const PORT_TIMEOUT_MS = 15_000;
const PORT_MESSAGE_TYPE: DbPortMessage['type'] = 'brevan-db-port';

interface Waiting {
  resolve(result: unknown): void;
  reject(error: Error): void;
}

let portPromise: Promise<MessagePort> | null = null;
let nextRequestId = 1;
/** Grows with every worker that went away. */
let workerNumber = 1;
const waiting = new Map<number, Waiting>();
const lossListeners = new Set<() => void>();

export async function requestWorker<Op extends DbWorkerOp>(
  op: Op,
  args: DbWorkerOperations[Op]['args'],
): Promise<DbWorkerOperations[Op]['result']> {
  const port = await obtainPort();
  const id = nextRequestId++;
  return new Promise((resolve, reject) => {
    waiting.set(id, { resolve: resolve as Waiting['resolve'], reject });
    try {
      port.postMessage({ id, op, ...args });
    } catch (error) {
      waiting.delete(id);
      reject(error instanceof Error ? error : new Error(String(error)));
    }
  });
}

/** A handle is worth something only to the worker that gave it: the next one may give its number to another file. */
export const currentWorkerNumber = (): number => workerNumber;

/** The listener hears of every worker that goes away, once its requests have failed. */
export function onWorkerLost(listener: () => void): void {
  lossListeners.add(listener);
}

function obtainPort(): Promise<MessagePort> {
  const bridge = desktopDbBridge();
  if (!bridge) return Promise.reject(new Error('DESKTOP_DB_UNAVAILABLE'));
  portPromise ??= new Promise((resolve, reject) => {
    const onMessage = (event: MessageEvent) => {
      const port = event.ports?.[0];
      if (event.source !== window || event.data?.type !== PORT_MESSAGE_TYPE || !port) return;
      clearTimeout(timer);
      window.removeEventListener('message', onMessage);
      serve(port);
      resolve(port);
    };
    const timer = setTimeout(() => {
      window.removeEventListener('message', onMessage);
      portPromise = null;
      reject(new Error('DESKTOP_DB_PORT_TIMEOUT'));
    }, PORT_TIMEOUT_MS);
    window.addEventListener('message', onMessage);
    bridge.requestPort();
  });
  return portPromise;
}

function serve(port: MessagePort): void {
  port.onmessage = (event: MessageEvent<DbWorkerAnswer>) => settle(event.data);
  port.addEventListener('close', loseWorker);
}

function settle(answer: DbWorkerAnswer): void {
  const request = waiting.get(answer?.id);
  if (!request) return;
  waiting.delete(answer.id);
  if (answer.ok) request.resolve(answer.result);
  else
    request.reject(
      Object.assign(new Error(answer.error?.message ?? 'desktop DB worker error'), {
        code: answer.error?.code,
      }),
    );
}

function loseWorker(): void {
  portPromise = null;
  workerNumber += 1;
  const lost = [...waiting.values()];
  waiting.clear();
  for (const request of lost) request.reject(new Error('DESKTOP_DB_WORKER_GONE'));
  for (const listener of lossListeners) listener();
}
