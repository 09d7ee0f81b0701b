// Requests that the application should never send. Each is answered as a real service would answer
// it, and listed here; a journey fails when its list is not empty at the end.

export type ProblemKind =
  'header' | 'path' | 'body' | 'column' | 'value' | 'reference' | 'version' | 'server';

export interface Problem {
  at: string;
  request: string;
  kind: ProblemKind;
  detail: string;
}

export type Report = (kind: ProblemKind, detail: string) => void;

export class Problems {
  private entries: Problem[] = [];

  /** A reporter that names the request in everything it reports. */
  reporterFor(request: string): Report {
    return (kind, detail) => this.entries.push({ at: new Date().toISOString(), request, kind, detail });
  }

  list(): Problem[] {
    return [...this.entries];
  }

  clear(): void {
    this.entries = [];
  }
}
