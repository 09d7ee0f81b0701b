// What the platform says of the network: the window's link flag, and whether a server answers a regular test. While
// nobody listens nothing is tested.

export interface ConnectivityState {
  /** Null while it is not known. */
  isConnected: boolean | null;
  isInternetReachable: boolean | null;
}

export interface ReachabilityTest {
  url: string;
  /** Until the next test after one that failed. */
  retryDelayMs: number;
  /** Until the next test after an answer. */
  repeatDelayMs: number;
  requestTimeoutMs: number;
}

type StateListener = (state: ConnectivityState) => void;

class ConnectivityMonitor {
  private test: ReachabilityTest | null = null;
  private isInternetReachable: boolean | null = null;
  private readonly listeners = new Set<StateListener>();
  private timer: ReturnType<typeof setTimeout> | undefined;
  private running: AbortController | null = null;

  configure(test: ReachabilityTest): void {
    if (test.url !== this.test?.url) this.isInternetReachable = null;
    this.test = test;
    if (this.listeners.size > 0) this.restartTests();
  }

  async read(): Promise<ConnectivityState> {
    return this.state;
  }

  /** Calls the listener after each change. Gives the function that ends it. */
  subscribe(listener: StateListener): () => void {
    this.listeners.add(listener);
    if (this.listeners.size === 1) {
      globalThis.addEventListener?.('online', this.followLink);
      globalThis.addEventListener?.('offline', this.followLink);
      this.restartTests();
    }
    return () => {
      if (!this.listeners.delete(listener) || this.listeners.size > 0) return;
      globalThis.removeEventListener?.('online', this.followLink);
      globalThis.removeEventListener?.('offline', this.followLink);
      this.stopTests();
    };
  }

  private get state(): ConnectivityState {
    const isConnected = (globalThis.navigator as Partial<Navigator> | undefined)?.onLine ?? null;
    return {
      isConnected,
      isInternetReachable: isConnected === false ? false : this.isInternetReachable,
    };
  }

  private readonly followLink = (): void => {
    this.isInternetReachable = null;
    this.report();
    this.restartTests();
  };

  private report(): void {
    for (const listener of [...this.listeners]) listener(this.state);
  }

  private stopTests(): void {
    clearTimeout(this.timer);
    this.running?.abort();
    this.running = null;
  }

  private restartTests(): void {
    this.stopTests();
    if (this.test && this.state.isConnected !== false) void this.runTest(this.test);
  }

  private async runTest(test: ReachabilityTest): Promise<void> {
    const run = new AbortController();
    this.running = run;
    const isReachable = await isAnswered(test.url, test.requestTimeoutMs, run.signal);
    if (this.running !== run) return;
    this.running = null;
    const hasChanged = isReachable !== this.isInternetReachable;
    this.isInternetReachable = isReachable;
    this.timer = setTimeout(
      () => void this.runTest(test),
      isReachable ? test.repeatDelayMs : test.retryDelayMs,
    );
    if (hasChanged) this.report();
  }
}

/** Any answer counts, whatever its status and whether or not the page may read it. Never rejects. */
export async function isAnswered(url: string, timeoutMs: number, signal: AbortSignal): Promise<boolean> {
  const timeout = new AbortController();
  const stop = () => timeout.abort();
  const timer = setTimeout(stop, timeoutMs);
  signal.addEventListener('abort', stop);
  if (signal.aborted) stop();
  try {
    const answer = await fetch(url, {
      mode: 'no-cors',
      credentials: 'omit',
      cache: 'no-store',
      signal: timeout.signal,
    });
    await answer.body?.cancel();
    return true;
  } catch {
    return false;
  } finally {
    clearTimeout(timer);
    signal.removeEventListener('abort', stop);
  }
}

export const connectivityMonitor = new ConnectivityMonitor();
