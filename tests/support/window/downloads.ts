// The files that a page hands to its user, for tests in a page environment: `const downloads = recordDownloads()`.
import { vi } from 'vitest';

export interface Download {
  readonly filename: string;
  readonly type: string;
  readonly size: number;
}

/** Recorded until the test restores its mocks. */
export function recordDownloads(): Download[] {
  const downloads: Download[] = [];
  const documents = new Map<string, Blob>();
  URL.createObjectURL ??= () => '';
  URL.revokeObjectURL ??= () => undefined;
  vi.spyOn(URL, 'createObjectURL').mockImplementation((document) => {
    const url = `blob:${documents.size}`;
    documents.set(url, document as Blob);
    return url;
  });
  vi.spyOn(URL, 'revokeObjectURL').mockImplementation((url) => void documents.delete(url));
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    const document = documents.get(this.href);
    if (!document) throw new Error(`Nothing stands at ${this.href}`);
    downloads.push({ filename: this.download, type: document.type, size: document.size });
  });
  return downloads;
}
