// The tag "long_op" names the long operation that was running when an event was sent: the one begun last.
import { errorReporter } from '../reporting/errorReporter';

/** Running instances by name, the most recently begun name last. */
const running = new Map<string, number>();

/** Gives the function that ends this instance; only its first call counts. */
export function beginLongOperation(name: string): () => void {
  const instances = running.get(name) ?? 0;
  running.delete(name);
  running.set(name, instances + 1);
  refreshLongOperationTag();

  let hasEnded = false;
  return () => {
    if (hasEnded) return;
    hasEnded = true;
    const left = (running.get(name) ?? 0) - 1;
    if (left > 0) running.set(name, left);
    else running.delete(name);
    refreshLongOperationTag();
  };
}

export async function runLongOperation<T>(name: string, work: () => Promise<T>): Promise<T> {
  const end = beginLongOperation(name);
  try {
    return await work();
  } finally {
    end();
  }
}

export function refreshLongOperationTag(): void {
  errorReporter.setTag('long_op', [...running.keys()].at(-1) ?? 'none');
}
