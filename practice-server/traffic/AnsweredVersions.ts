// The version of each row that a device was last given for a write of its own. A later change must
// not start from an older one: the device would have lost an answer that arrived.

import type { Report } from './Problems';

export class AnsweredVersions {
  private readonly versions = new Map<string, number>();

  clear(): void {
    this.versions.clear();
  }

  remember(signInId: string, table: string, id: string, version: number): void {
    this.versions.set(`${signInId}/${table}/${id}`, version);
  }

  check(signInId: string, table: string, id: string, base: number | null, report: Report): void {
    const answered = this.versions.get(`${signInId}/${table}/${id}`);
    if (base === null || answered === undefined || base >= answered) return;
    report(
      'version',
      `${table}/${id} was changed from version ${base} after version ${answered} was answered`,
    );
  }
}
