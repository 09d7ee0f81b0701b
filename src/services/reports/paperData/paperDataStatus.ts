// Phases and priorities of targets as a sheet of paper orders them and the server counts them.
import {
  ACHIEVEMENT_STATUS_GENERALIZING_ID,
  ACHIEVEMENT_STATUS_SUSTAINING_ID,
  RAW_LIFECYCLE_STATUS,
} from '../../../config/clinicalIds';
import { idsEqual } from '../../../shared/ids/idsEqual';

/**
 * Translates stored statuses and priorities into the codes and sorting places of a sheet. A status
 * first becomes a label, and the label then gives both code and place; a priority is looked up
 * directly for each. Places follow the order in which the keys of STATUSES are written, so moving
 * a key reorders the sheet without touching its code.
 */
export type PaperDataStatus = keyof typeof STATUSES;

/** In the order of the sheet; the codes are the server's. */
const STATUSES = {
  Baseline: 2,
  Active: 3,
  Maintenance: 6,
  OnHold: 4,
  Future: 0,
  FutureUnconfigured: 1,
  Mastered: 5,
  Deactivated: 8,
  Generalization: 7,
} as const;
const STATUS_ORDER = Object.keys(STATUSES);

/**
 * Completed has no entry, because its phase depends on the achievement status as well.
 */
const STATUS_LABELS: Readonly<Record<string, PaperDataStatus>> = {
  [RAW_LIFECYCLE_STATUS.Accepted]: 'Baseline',
  [RAW_LIFECYCLE_STATUS.Active]: 'Active',
  [RAW_LIFECYCLE_STATUS.OnHold]: 'OnHold',
  [RAW_LIFECYCLE_STATUS.Proposed]: 'Future',
  [RAW_LIFECYCLE_STATUS.Cancelled]: 'Deactivated',
};

const PRIORITY_ORDER = ['high-priority', 'medium-priority'];
const PRIORITY_CODES: Readonly<Record<string, number>> = {
  high: 935000000,
  'high-priority': 935000000,
  medium: 935000001,
  'medium-priority': 935000001,
};
const LOW_PRIORITY = 935000002;

export function paperDataStatusLabel(
  status: string | null,
  achievementStatusId: string | null,
): PaperDataStatus {
  if (status !== RAW_LIFECYCLE_STATUS.Completed) return STATUS_LABELS[status ?? ''] ?? 'FutureUnconfigured';
  if (!achievementStatusId) return 'FutureUnconfigured';
  if (idsEqual(achievementStatusId, ACHIEVEMENT_STATUS_SUSTAINING_ID)) return 'Maintenance';
  // Any other achievement status of a completed target counts as mastered.
  return idsEqual(achievementStatusId, ACHIEVEMENT_STATUS_GENERALIZING_ID) ? 'Generalization' : 'Mastered';
}

export const paperDataStatusCode = (status: PaperDataStatus): number => STATUSES[status];
export const paperDataStatusPlace = (status: PaperDataStatus): number => STATUS_ORDER.indexOf(status);

export function paperDataPriorityCode(code: string | null): number {
  const text = code?.trim() ?? '';
  // Text of digits only is taken as the code itself. "High" gives 935000000, while null or an
  // unknown word gives the low priority.
  return /^\d+$/.test(text) ? Number(text) : (PRIORITY_CODES[text.toLowerCase()] ?? LOW_PRIORITY);
}

export function paperDataPriorityPlace(code: string | null): number {
  const place = PRIORITY_ORDER.indexOf(code ?? '');
  // Unlisted codes share place 2, behind high (0) and medium (1).
  return place < 0 ? PRIORITY_ORDER.length : place;
}
