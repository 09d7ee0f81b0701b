// The tables that exist on this device only: what waits to be sent by ways of its own, and what was seen and signed here.

export interface DeviceTable {
  name: string;
  /** The migration that creates it. */
  since: number;
  /** Each column as SQL defines it. */
  columns: Readonly<Record<string, string>>;
  /** By the number of their migration. */
  laterColumns?: Readonly<Record<number, Readonly<Record<string, string>>>>;
  /**
   * Whether its rows, or those of a condition, are work that the server has yet to get: such a database isn't deleted
   * unasked. False also for what may be lost with it. Those of the open account are counted in `countUnsyncedWork.ts`.
   */
  unsent: boolean | string;
}

const KEY = 'TEXT PRIMARY KEY NOT NULL';
const COUNT = 'INTEGER NOT NULL DEFAULT 0';

const described = [
  // Since when a user's comments are tracked. Nothing reads it any more.
  {
    name: '__bt_comment_tracking_state',
    since: 8,
    unsent: false,
    columns: { userId: 'TEXT PRIMARY KEY', initializedAt: 'TEXT NOT NULL' },
  },
  // A session note as it stood when it was signed.
  {
    name: 'session_note_signed_snapshot',
    since: 14,
    unsent: false,
    columns: {
      assignmentId: KEY,
      narrativeText: 'TEXT NOT NULL',
      signedAt: 'TEXT NOT NULL',
      signedByName: 'TEXT',
      locationName: 'TEXT',
      locationStreet: 'TEXT',
      locationCity: 'TEXT',
      locationState: 'TEXT',
      locationZip: 'TEXT',
      startLatitude: 'REAL',
      startLongitude: 'REAL',
      endLatitude: 'REAL',
      endLongitude: 'REAL',
      createdAt: 'TEXT NOT NULL',
    },
    laterColumns: {
      34: { templateId: 'TEXT', templateRevision: 'TEXT' },
      41: { narrativeJson: 'TEXT' },
    },
  },
  // A submitted session until the server confirms it.
  {
    name: 'session_submit_confirmation',
    since: 15,
    unsent: false,
    columns: {
      assignmentId: KEY,
      submittedOn: 'TEXT NOT NULL',
      confirmedAt: 'TEXT',
      lastCheckedAt: 'TEXT',
      escalatedAt: 'TEXT',
      checks: COUNT,
      repushes: COUNT,
    },
  },
  // The drawing of a signature until it is uploaded.
  {
    name: 'signature_upload_queue',
    since: 44,
    unsent: 'refusedAt IS NULL',
    columns: {
      attestationId: KEY,
      svg: 'TEXT NOT NULL',
      attempts: COUNT,
      nextAttemptAt: 'TEXT',
      createdAt: 'TEXT NOT NULL',
      refusedAt: 'TEXT',
    },
    laterColumns: { 50: { refusalCode: 'TEXT' }, 51: { firstRefusedAt: 'TEXT' } },
  },
  // How a conflict was resolved, until the server knows.
  {
    name: 'sync_conflict_queue',
    since: 54,
    unsent: false,
    columns: {
      id: KEY,
      tableName: 'TEXT NOT NULL',
      recordId: 'TEXT NOT NULL',
      detectedOn: 'TEXT NOT NULL',
      conflicts: 'TEXT NOT NULL',
      deviceId: 'TEXT',
      attempts: COUNT,
      nextAttemptAt: 'TEXT',
      invalidAt: 'TEXT',
    },
  },
  // A change of phase that follows from a rule and isn't applied yet.
  {
    name: 'pending_phase_change',
    since: 56,
    unsent: false,
    columns: {
      id: KEY,
      targetId: 'TEXT NOT NULL',
      goalLine: 'TEXT NOT NULL',
      historyLine: 'TEXT NOT NULL',
      createdAt: 'TEXT NOT NULL',
      attempts: COUNT,
    },
    laterColumns: { 60: { restartPrompt: COUNT, applied: COUNT } },
  },
  // A signed version of a session note until the server has it.
  {
    name: 'session_note_version_pending',
    since: 65,
    unsent: true,
    columns: { assignmentId: KEY, submittedAt: 'TEXT NOT NULL', attempts: COUNT, nextAttemptAt: 'TEXT' },
    laterColumns: { 66: { reason: 'TEXT' } },
  },
] as const satisfies readonly DeviceTable[];

export const DEVICE_TABLES: readonly DeviceTable[] = described;

export type UnsentTable = Exclude<(typeof described)[number], { unsent: false }>['name'];
