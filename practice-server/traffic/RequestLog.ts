// Every request that arrived, with its answer, for tests that ask what the application sent.

const MAX_ENTRIES = 5_000;

export interface LoggedRequest {
  number: number;
  time: string;
  method: string;
  path: string;
  query: Record<string, string>;
  headers: Record<string, string>;
  body: string;
  /** Missing while the request runs and when the connection was dropped. */
  status?: number;
  answer?: string;
}

export class RequestLog {
  private entries: LoggedRequest[] = [];
  private lastNumber = 0;

  add(request: Omit<LoggedRequest, 'number' | 'time'>): LoggedRequest {
    const entry = { number: ++this.lastNumber, time: new Date().toISOString(), ...request };
    this.entries.push(entry);
    if (this.entries.length > MAX_ENTRIES) this.entries.shift();
    return entry;
  }

  /** The requests after the given number whose path begins with the given text. */
  list(since = 0, path = ''): LoggedRequest[] {
    return this.entries.filter((entry) => entry.number > since && entry.path.startsWith(path));
  }

  clear(): void {
    this.entries = [];
  }
}
