// Compares sessions as the server holds them with the rows of this device, and decides whose verdict may be taken over:
// the session must be the same here and there. Where only the server changed it, this device follows first.
import type { SqlRow } from '../../../database/base/types';
import { normalizeEtag } from '../../../shared/ids/entityTags';
import { parseValidationStatus, type StoredOption } from '../../../shared/text/optionLabels';
import { reconcileTimeEdit } from '../editing/TimeEditOutcomes';
import { convergeStaleLocalRow } from './convergeStaleLocalRow';
import { isDirty, type LocalSnapshot, type RowsById } from './localSessionRows';
import {
  ASSIGNMENT_GATE_FIELDS,
  ASSIGNMENT_MIRROR_FIELDS,
  type ComparedField,
  differingFields,
  ENCOUNTER_GATE_FIELDS,
  type ServerRow,
} from './validationFields';

/** The server's verdict on a session. */
export interface ServerStatus {
  /**
   * Spelled as it was given to the comparison, while the row maps are searched in lower case.
   */
  readonly encounterServiceId: string;
  readonly validationStatus: string;
  readonly declinedReason: string | null;
  /** Null when the local row would still differ from the server's after the verdict is written. */
  readonly version: string | null;
}

/** Why the server's answer on a session can't be used. */
export type SkippedSession =
  | { readonly reason: 'missing-local'; readonly missing: 'assignment' | 'encounter' }
  | { readonly reason: 'missing-online-encounter' }
  | { readonly reason: 'unequal'; readonly fields: readonly string[]; readonly pendingLocal: boolean }
  | { readonly reason: 'unrecognised-status' };

/** An id as the comparison's maps hold it. */
export const idOf = (value: unknown): string | null =>
  typeof value === 'string' && value !== '' ? value.toLowerCase() : null;

/**
 * The local rows and their unpushed columns from before the server was asked. Set against the rows
 * read afterwards, they reveal edits made during the request.
 */
interface BeforeRead {
  readonly sessions: LocalSnapshot;
  readonly encounters: LocalSnapshot;
}

interface AfterRead {
  readonly sessions: RowsById;
  readonly encounters: RowsById;
}

/**
 * Takes the server's sessions one by one. Each ends up either among the statuses or among the
 * skipped ones; the two id sets are extra marks that can go with either.
 */
export class SessionComparison {
  readonly statuses: ServerStatus[] = [];
  readonly skipped = new Map<string, SkippedSession>();
  /**
   * Only a mark: the verdict is still listed, and whoever uses it must sort these sessions out.
   */
  readonly localChangeAtReadIds = new Set<string>();
  readonly convergedIds = new Set<string>();

  constructor(
    private readonly before: BeforeRead,
    private readonly after: AfterRead,
    private readonly serverEncounters: ReadonlyMap<string, ServerRow>,
    private readonly readAt: number,
    private readonly checkGeneration: () => void,
  ) {}

  async add(id: string, server: ServerRow): Promise<void> {
    const encounterId = idOf(server.kvt_encounter) ?? '';
    const serverEncounter = this.serverEncounters.get(encounterId);
    const local = this.after.sessions.get(id.toLowerCase());
    const localEncounter = this.after.encounters.get(encounterId);
    // Checked before the local rows, so a session that lacks its encounter on both sides is
    // reported as missing online.
    if (!serverEncounter) {
      this.skipped.set(id, { reason: 'missing-online-encounter' });
      return;
    }
    if (!local || !localEncounter) {
      // When both local rows are missing, the assignment is the one named.
      this.skipped.set(id, { reason: 'missing-local', missing: local ? 'encounter' : 'assignment' });
      return;
    }

    const session = {
      id: String(local.id),
      server,
      fields: differingFields(ASSIGNMENT_GATE_FIELDS, server, local),
    };
    const encounter = {
      id: String(localEncounter.id),
      server: serverEncounter,
      fields: differingFields(ENCOUNTER_GATE_FIELDS, serverEncounter, localEncounter),
    };
    const differing = [...session.fields, ...encounter.fields].map(({ column }) => column);
    if (differing.length > 0) {
      // One pending column blocks both rows. If the start time was edited here and only the server
      // changed the encounter, neither row is overwritten.
      const isPending =
        session.fields.some((field) => isPendingHere(field, this.before.sessions, local)) ||
        encounter.fields.some((field) => isPendingHere(field, this.before.encounters, localEncounter));
      const { applied, pendingLocal } = isPending
        ? { applied: false, pendingLocal: true }
        : await convergeStaleLocalRow(session, encounter, this.checkGeneration);
      if (!applied) {
        // Lists the differing columns of both rows, also when only one of them was pending or the
        // write failed.
        this.skipped.set(id, { reason: 'unequal', fields: differing, pendingLocal });
        return;
      }
      this.convergedIds.add(id);
    }

    // Not awaited, so the verdict doesn't wait for it. After a convergence `local` still holds the
    // values read before the overwrite, here and in the steps below.
    void reconcileTimeEdit(id, periodOf(local), periodOf(server), this.readAt);
    // Wider than the pending test above: it looks at every column of both rows, not just those
    // that must agree.
    if (
      hasChangedHere(this.before.sessions, local) ||
      hasChangedHere(this.before.encounters, localEncounter)
    ) {
      this.localChangeAtReadIds.add(id);
    }
    const validationStatus = parseValidationStatus(server.kvt_validationstatus as StoredOption);
    if (!validationStatus) {
      this.skipped.set(id, { reason: 'unrecognised-status' });
      return;
    }
    this.statuses.push({
      encounterServiceId: id,
      validationStatus,
      declinedReason: textOf(server.kvt_form_reasondenied),
      version: versionToStamp(server, local, validationStatus),
    });
  }
}

/** Changed here and not pushed, or changed while the server was asked. */
function isPendingHere({ column }: ComparedField, { rows, dirty }: LocalSnapshot, now: SqlRow): boolean {
  const id = String(now.id);
  const before = rows.get(id.toLowerCase());
  // A row that wasn't there before counts as pending. So does a column that isn't marked dirty but
  // went from 30 to 45 during the request. Values are compared as text, so 30 and '30' are equal.
  return !before || isDirty(dirty, id, column) || String(before[column]) !== String(now[column]);
}

function hasChangedHere({ rows, dirty }: LocalSnapshot, now: SqlRow): boolean {
  const id = String(now.id).toLowerCase();
  const before = rows.get(id);
  // An unpushed change to whatever column is enough, as is a value that differs between the two
  // reads.
  return (
    !before ||
    dirty.has(id) ||
    Object.keys(now).some((column) => String(before[column]) !== String(now[column]))
  );
}

const periodOf = (row: ServerRow) => ({
  start: row.kvt_periodstart,
  end: row.kvt_periodend,
  duration: row.kvt_duration,
});

/** A row that carries a version counts as equal to the server's copy of that version. */
function versionToStamp(server: ServerRow, local: SqlRow, validationStatus: string): string | null {
  // The status agrees but only this device has a reason, for example Failed with a text here and
  // Failed without one on the server. The row then gets no version, or it would pass for the
  // server's copy.
  const keepsReason =
    textOf(local.kvt_form_reasondenied) !== null &&
    textOf(server.kvt_form_reasondenied) === null &&
    parseValidationStatus(local.kvt_validationstatus as StoredOption) === validationStatus;
  if (keepsReason || differingFields(ASSIGNMENT_MIRROR_FIELDS, server, local).length > 0) return null;
  return typeof server.version === 'string' ? normalizeEtag(server.version) : null;
}

/**
 * An empty text counts as no reason, so both spellings of "none" compare as equal.
 */
const textOf = (value: unknown): string | null => (typeof value === 'string' && value !== '' ? value : null);
