// The form in which a resolved conflict is uploaded, and the sizes that the server takes.

export interface SyncConflictItem {
  id: string;
  table: string;
  recordId: string;
  detectedOn: string;
  /** JSON text. */
  conflicts: string;
  deviceId: string | null;
}

export const MAX_BODY_BYTES = 2_097_152;
/** Of the body that holds no item. */
export const EMPTY_BODY_BYTES = 16;
const MAX_CONFLICTS_LENGTH = 1_048_576;

const encoder = new TextEncoder();

export const byteLength = (text: string): number => encoder.encode(text).length;

export const syncConflictRowFits = (item: SyncConflictItem): boolean =>
  item.conflicts.length <= MAX_CONFLICTS_LENGTH &&
  EMPTY_BODY_BYTES + byteLength(JSON.stringify(item)) <= MAX_BODY_BYTES;
