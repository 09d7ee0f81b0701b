// The verdicts on sessions. A session that a device hands in as pending gets its verdict after a
// short delay; synthetic sessions keep the status that they have.

import type { DelayedWork } from '../store/DelayedWork';
import type { Organisation, Row } from '../store/Organisation';
import { SessionStatus, ValidationStatus } from '../store/optionSets';

const VERDICT_DELAY_MS = 1_000;

/**
 * A pending session gets a verdict only in one of these statuses; in any other it stays pending.
 */
const VALIDATED_STATUSES: readonly unknown[] = [SessionStatus.scheduled, SessionStatus.readyToSubmit];
/**
 * Sessions in these statuses don't take up their provider's time, so they can't make another
 * session fail.
 */
const OVERLAP_IGNORED: readonly unknown[] = [
  SessionStatus.canceled,
  SessionStatus.draft,
  SessionStatus.pendingDelete,
];

export type Verdict = 'Passed' | 'Failed' | 'Validating' | 'Pending' | 'hold';

export class SessionValidation {
  /** Keeps every session pending. */
  private holdsAll = false;
  /**
   * Kept apart from `holdsAll`: freeing `*` leaves the sessions named here held, and freeing one
   * session does not release it while `*` holds.
   */
  private readonly held = new Set<string>();

  constructor(
    private readonly delayedWork: DelayedWork,
    /** Changes a session as the server itself does. */
    private readonly writeSession: (
      organisation: Organisation,
      sessionId: string,
      values: Record<string, unknown>,
    ) => void,
  ) {}

  reset(): void {
    this.held.clear();
    this.holdsAll = false;
  }

  /** `*` holds or frees every session. */
  hold(sessionId: string, holds: boolean): void {
    if (sessionId === '*') this.holdsAll = holds;
    else if (holds) this.held.add(sessionId);
    else this.held.delete(sessionId);
  }

  /**
   * `before` is undefined for a new row. The note version rises only when a session becomes
   * submitted: draft to submitted adds one, while storing a submitted session again adds nothing.
   */
  onAssignmentStored(organisation: Organisation, row: Row, before: Row | undefined): void {
    if (
      row.values.statuscode === SessionStatus.submitted &&
      before?.values.statuscode !== SessionStatus.submitted
    ) {
      organisation.noteVersions.set(row.id, (organisation.noteVersions.get(row.id) ?? 0) + 1);
    }
    if (!awaitsVerdict(row)) return;
    // The row is read again when the delay is over, because it may have been deleted, changed or
    // decided by then. Holds are also looked up only now, so a hold set during the delay still
    // works. `hold` itself starts no timer: a session freed after this moment waits until it is
    // stored again or `decide` is called.
    this.delayedWork.after(VERDICT_DELAY_MS, () => {
      const current = organisation.find('kvt_encounterassignment', row.id);
      if (!current || !awaitsVerdict(current) || this.holdsAll || this.held.has(row.id)) return;
      const overlaps = overlappingSession(organisation, current);
      this.decide(
        organisation,
        row.id,
        overlaps ? 'Failed' : 'Passed',
        overlaps ? 'Overlaps another session.' : null,
      );
    });
  }

  /** Writes a verdict now and changes nothing else. */
  decide(
    organisation: Organisation,
    sessionId: string,
    status: Exclude<Verdict, 'hold'>,
    reason: string | null,
  ): void {
    // Both columns are written together, so that a session that passes after a failure also loses
    // the old reason.
    this.writeSession(organisation, sessionId, {
      kvt_validationstatus: status,
      kvt_form_reasondenied: reason,
    });
  }
}

function awaitsVerdict({ values }: Row): boolean {
  return (
    values.kvt_validationstatus === ValidationStatus.pending && VALIDATED_STATUSES.includes(values.statuscode)
  );
}

function overlappingSession(organisation: Organisation, session: Row): Row | undefined {
  // A missing or unreadable time becomes NaN, and each comparison with NaN is false, so such a
  // session overlaps nothing.
  const period = ({ values }: Row) =>
    [Date.parse(String(values.kvt_periodstart)), Date.parse(String(values.kvt_periodend))] as const;
  const [start, end] = period(session);
  return organisation.live('kvt_encounterassignment').find((other) => {
    if (other.id === session.id || other.values.statecode === 1) return false;
    if (OVERLAP_IGNORED.includes(other.values.statuscode)) return false;
    // Only sessions of the same provider can collide; two providers may work at the same time.
    if (other.values.kvt_encounterpractitioner_id !== session.values.kvt_encounterpractitioner_id)
      return false;
    const [otherStart, otherEnd] = period(other);
    // Both comparisons are strict, so sessions may touch: 09:00 to 10:00 and 10:00 to 11:00 don't
    // overlap, but 09:00 to 10:01 and 10:00 to 11:00 do.
    return otherStart < end && start < otherEnd;
  });
}
