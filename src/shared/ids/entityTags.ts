// Entity tags: the record versions that the record API takes in If-Match.

import { DEFAULT_ETAG_VERSION } from '../../config/constants';

export function isWellFormedEtag(text: string): boolean {
  return /^(\*|(W\/)?"[^"]*")$/.test(text);
}

/** A bare version number becomes the weak tag that the server would give for it. */
export function normalizeEtag(text: string | null | undefined): string | null {
  if (!text) return null;
  return /^[0-9]+$/.test(text) ? `W/"${btoa(`'${text}'`)}"` : text;
}

/** Whether this is a version that the server really issued. */
export function isUsableEtag(value: unknown): value is string {
  return (
    typeof value === 'string' && isWellFormedEtag(value) && value !== '*' && value !== DEFAULT_ETAG_VERSION
  );
}
