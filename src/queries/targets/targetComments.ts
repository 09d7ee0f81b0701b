// The notes that technicians and BCBAs leave for each other on a target, and who has read them. Read marks travel in the
// note itself, so that every device knows them; a note of a submitted session can't change, its mark stays here.
import { OBSERVATION_CODE_IDS, TARGET_DATA_POINT_CODE_IDS } from '../../config/clinicalIds';
import { IN_ID_LIST, idInAnyCase, idList, inAnyCaseSql } from '../../database/base/idList';
import type { SqlValue } from '../../database/base/types';
import { databaseService } from '../../database/databaseService';
import {
  COMMENT_DEVICE_RECEIPTS_TABLE,
  ensureCommentDeviceReceiptsTable,
  recordCommentDeviceReceipts,
} from '../../database/queue/commentDeviceReceipts';
import { isSubmittedSessionSql } from '../../database/repairs/observationRepairs';
import { logger } from '../../ground/logger/logger';
import { idsEqual } from '../../shared/ids/idsEqual';
import {
  includeInNarrativeSqlTest,
  isSeenCurrentForSession,
  markSeenBy,
  observationNoteText,
  type SeenByMarkers,
  VALUE_TEXT_COLUMN,
} from '../../shared/observations/observationNotes';
import { sqlLowerIn } from '../../shared/text/sqlText';
import { parseDateMs, sqlNormalizedDateTimeExpr } from '../../shared/time/dates';
import { dateOfDayEntry } from '../../shared/time/localCalendarDay';
import { changeObservation } from '../changeObservation';
import { carePlanScopeParams, carePlanScopeSql, codeSystemUrlSql, isActiveRecordSql } from '../clinicalSql';
import { recordedAtSql } from '../observations/recordedAtSql';
import { isUnseenBy, readDeviceReceipts, readersOf } from './commentReaders';

export interface TargetNote {
  observationId: string;
  noteText: string;
  date: string | null;
  performerName: string | null;
}

export interface TargetComment extends TargetNote {
  isBcbaNote: boolean;
  isUnseen: boolean;
  /** Not yet read, or read in this very session. */
  isCurrentForSession: boolean;
}

/** Lists of target ids. */
export interface TargetCommentMarks {
  /**
   * Targets with any comment at all. The other lists are drawn from the same comments, so each is
   * a part of this one, and a target can stand in several.
   */
  commented: string[];
  bcbaNote: string[];
  ownBcbaNote: string[];
  dataPointComment: string[];
  unreadBcbaNote: string[];
}

export interface UnreadTargets {
  unread: string[];
}

interface StoredComment {
  observationId: string;
  targetId: string;
  storedText: string;
  date: string | null;
  performerId: string | null;
  performerName: string | null;
  /**
   * The truth value of an SQL condition, 1 or 0, hence the comparisons with numbers. The condition
   * replaces null columns by '' so that it can't become null itself.
   */
  isBcbaNote: number;
  /** It stands with data that were entered by hand, for a day. */
  isOfDayEntry: number;
}

/**
 * `storedText` is the column as it stands, read marks included. `noteText` and `seenBy` are what
 * `readComments` takes out of it, the latter together with the receipts kept on this device.
 */
interface Comment extends StoredComment {
  noteText: string;
  seenBy: SeenByMarkers;
}

type Id = string | null | undefined;

/** Whatever a history shows with its note. The text of any other observation is no message, and nobody could read it. */
const COMMENTED_CODE_IDS = [...TARGET_DATA_POINT_CODE_IDS, OBSERVATION_CODE_IDS.SessionNarrative];

const log = logger.child('targetComments');

// --- Reading ------------------------------------------------------------------------------------

/** Newest first. */
export async function listTargetComments(targetId: Id, userId: Id, sessionId: Id): Promise<TargetComment[]> {
  // A missing id gives an empty list without a query.
  if (!targetId || !userId || !sessionId) return [];
  const comments = await readCommentsOfTargets('listTargetComments', [targetId], userId);
  return comments.map((comment) => ({
    ...asNote(comment),
    isBcbaNote: comment.isBcbaNote === 1,
    isUnseen: isUnseenBy(comment, userId),
    isCurrentForSession: isSeenCurrentForSession(comment.seenBy, userId, sessionId),
  }));
}

export async function listUnreadBcbaNotes(targetId: Id, userId: Id): Promise<TargetNote[]> {
  if (!targetId || !userId) return [];
  const comments = await readCommentsOfTargets('listUnreadBcbaNotes', [targetId], userId);
  return comments.filter((comment) => comment.isBcbaNote && isUnseenBy(comment, userId)).map(asNote);
}

export async function loadTargetCommentMarks(
  targetIds: readonly string[],
  userId: Id,
  sessionId: Id,
): Promise<TargetCommentMarks> {
  // Without a user or a session nothing is read and all five lists are empty. The tests below then
  // never run, so the '' that stands in for a missing user is compared with nothing.
  const isAsked = Boolean(userId && sessionId);
  const comments = isAsked
    ? await readCommentsOfTargets('loadTargetCommentMarks', targetIds, userId ?? '')
    : [];
  const targetsWith = (test: (comment: Comment) => boolean) => distinctTargets(comments.filter(test));
  return {
    commented: targetsWith(() => true),
    bcbaNote: targetsWith((comment) => comment.isBcbaNote === 1),
    ownBcbaNote: targetsWith((comment) => comment.isBcbaNote === 1 && idsEqual(comment.performerId, userId)),
    dataPointComment: targetsWith((comment) => comment.isBcbaNote === 0),
    unreadBcbaNote: targetsWith((comment) => comment.isBcbaNote === 1 && isUnseenBy(comment, userId ?? '')),
  };
}

/** With a session the marks that its target list shows; without one the targets with anything unread. */
export function fetchTargetCommentMarksForTargets(
  targetIds: readonly string[],
  userId: Id,
  sessionId: Id,
): Promise<TargetCommentMarks>;
export function fetchTargetCommentMarksForTargets(
  targetIds: readonly string[],
  userId: Id,
): Promise<UnreadTargets>;
export async function fetchTargetCommentMarksForTargets(
  targetIds: readonly string[],
  userId: Id,
  ...session: [sessionId?: Id]
): Promise<TargetCommentMarks | UnreadTargets> {
  // The number of arguments decides, not the value. `(ids, user, undefined)` returns the five
  // lists, all empty, while `(ids, user)` returns `{ unread }`. A caller whose session may be
  // missing must therefore still pass it to get the shape it expects.
  if (session.length > 0) return loadTargetCommentMarks(targetIds, userId, session[0]);
  if (!userId) return { unread: [] };
  const comments = await readCommentsOfTargets('fetchTargetCommentMarksForTargets', targetIds, userId);
  return { unread: distinctTargets(comments.filter((comment) => isUnseenBy(comment, userId))) };
}

/** The learner's targets with a comment that the user has not read; of one episode and code system when given. */
export async function fetchTargetCommentMarksForPatient(
  learnerId: Id,
  userId: Id,
  { episodeOfCareId, subDomainUri }: { episodeOfCareId?: Id; subDomainUri?: Id } = {},
): Promise<UnreadTargets> {
  if (!learnerId || !userId) return { unread: [] };
  // Keeps care plans with at least one category whose concept belongs to the given code system. It
  // is put into the query only when `subDomainUri` is given, so the '' is never searched for.
  const ofSystem = `AND EXISTS (SELECT 1 FROM msemr_careplancategory cpc
      JOIN kvtemr_codesystemconcept concept ON concept.kvt_codeableconcept_id = cpc.msemr_plancategoryidentifier_id
      JOIN kvtemr_codesystem cs ON cs.id = concept.kvtemr_codesystem_id
      WHERE cpc.msemr_careplan_id = cp.id AND ${codeSystemUrlSql('cs', subDomainUri ?? '')})`;
  // Goes from the learner's care plans over their goals to the observations on those targets.
  // `carePlanScopeSql` and `carePlanScopeParams` must get the same episode, because the
  // placeholders of the one are filled by the other.
  const comments = await readComments('fetchTargetCommentMarksForPatient', userId, {
    sql: `o.kvt_target_id IN (SELECT cpg.kvtemr_goal_id FROM msemr_careplan cp
      JOIN msemr_careplangoal cpg ON cpg.msemr_careplan_id = cp.id
      WHERE ${carePlanScopeSql(episodeOfCareId)} ${subDomainUri ? ofSystem : ''})`,
    params: carePlanScopeParams(learnerId, episodeOfCareId),
  });
  return { unread: distinctTargets(comments.filter((comment) => isUnseenBy(comment, userId))) };
}

/** The notes of a session's data points that are meant for its narrative, oldest first. */
export async function listSessionDataPointComments(sessionId: Id): Promise<string[]> {
  if (!sessionId) return [];
  // The last change comes first in the COALESCE, so a note that is edited later moves behind the
  // others. Unlike `readComments`, a failing read isn't caught here and reaches the caller.
  const rows = await databaseService.executeSql<{ text: string }>(
    `SELECT o.kvtemr_valuetext AS text FROM msemr_observation o
     WHERE o.kvt_encounterservice_id = ? AND o.kvt_target_id IS NOT NULL AND ${isActiveRecordSql('o')}
       AND ${sqlLowerIn('o.msemr_code_id', TARGET_DATA_POINT_CODE_IDS)}
       AND ${includeInNarrativeSqlTest('o.kvtemr_valuetext')}
     ORDER BY ${sqlNormalizedDateTimeExpr('COALESCE(o.UpdatedAt, o.CreatedAt, o.msemr_effectivetypedatetime)')}, o.id`,
    [sessionId],
  );
  // A stored value can be filled and still hold no note text; such entries are dropped after
  // unpacking.
  return rows.map(({ text }) => observationNoteText(text).trim()).filter((text) => text !== '');
}

// --- Marking as read ------------------------------------------------------------------------------

/** Does nothing when the note has changed since it was shown. */
export async function markCommentSeen({
  userId,
  observationId,
  noteText,
  encounterServiceId = null,
}: {
  userId: Id;
  observationId: Id;
  noteText: string | null | undefined;
  encounterServiceId?: string | null;
}): Promise<void> {
  // Trimmed on both sides of the comparison below, since the lists hand out trimmed texts while
  // the stored one may have spaces around it.
  const shownText = noteText?.trim();
  if (!userId || !observationId || !shownText) return;
  await changeObservation(observationId, async (stored, tx) => {
    const storedText = stored[VALUE_TEXT_COLUMN] as string | null;
    // Otherwise the mark would say that the user has read a text that was never shown to them.
    // Null leaves the note as it is.
    if (observationNoteText(storedText).trim() !== shownText) return null;
    // A note without a session binds null here. `ea.id = NULL` matches no row, so the note counts
    // as not submitted and takes the mark itself.
    const submitted = await tx.executeSql(
      `SELECT 1 FROM kvt_encounterassignment ea WHERE ea.id = ? AND ${isSubmittedSessionSql('ea')}`,
      [stored.kvt_encounterservice_id ?? null],
    );
    if (submitted.length > 0) {
      // The stored text goes along with the receipt, and the null returned afterwards keeps the
      // submitted note unchanged.
      await recordCommentDeviceReceipts(
        tx,
        observationId,
        new Map([[userId, encounterServiceId]]),
        storedText,
      );
      return null;
    }
    // The delete below would fail if the table didn't exist yet on this device.
    await ensureCommentDeviceReceiptsTable(tx);
    // From here on the mark belongs in the note, so this user's earlier receipt for it is dropped,
    // in whatever case the user id was stored. Receipts of other users stay.
    await tx.executeSql(
      `DELETE FROM ${COMMENT_DEVICE_RECEIPTS_TABLE} WHERE observationId = ? AND userId ${IN_ID_LIST}`,
      [observationId, idInAnyCase(userId)],
    );
    const marked = markSeenBy(storedText, userId, encounterServiceId);
    return marked === null ? null : { [VALUE_TEXT_COLUMN]: marked };
  });
}

export async function markCommentsSeen(
  userId: Id,
  comments: readonly Pick<TargetNote, 'observationId' | 'noteText'>[],
  sessionId: string | null,
): Promise<void> {
  // Marked one after another, each note as a change of its own. A note that has changed since is
  // passed over and the rest are still marked, but an error ends the loop and leaves the later
  // ones unread.
  for (const { observationId, noteText } of comments) {
    await markCommentSeen({ userId, observationId, noteText, encounterServiceId: sessionId });
  }
}

// --- Inner ----------------------------------------------------------------------------------------

async function readCommentsOfTargets(
  operation: string,
  targetIds: readonly string[],
  userId: string,
): Promise<Comment[]> {
  // No targets means no query.
  if (targetIds.length === 0) return [];
  return readComments(operation, userId, {
    sql: `o.kvt_target_id ${IN_ID_LIST}`,
    params: [idList(targetIds)],
  });
}

/** Newest first; none when the read fails. */
async function readComments(
  operation: string,
  userId: string,
  targets: { sql: string; params: SqlValue[] },
): Promise<Comment[]> {
  // Callers can't tell a failed read from a target without comments: both give an empty list.
  // `operation` serves only to name the caller in the warning.
  try {
    // Only the placeholders in `targets.sql` are bound, so a condition added to the rest of this
    // query must not bring its own without extending `targets.params`. The left join keeps
    // comments whose performer isn't among the contacts, with a null name. A null text fails the
    // `<> ''` test just as an empty one does.
    const rows = await databaseService.executeSql<StoredComment>(
      `SELECT o.id AS observationId, o.kvt_target_id AS targetId, o.kvtemr_valuetext AS storedText,
         ${recordedAtSql('o')} AS date, o.kvt_performer_id AS performerId,
         performer.fullname AS performerName, ${IS_BCBA_NOTE_SQL} AS isBcbaNote,
         COALESCE(o.kvt_encounterservice_id, '') = '' AND NOT ${IS_BCBA_NOTE_SQL} AS isOfDayEntry
       FROM msemr_observation o LEFT JOIN contact performer ON performer.id ${inAnyCaseSql('o.kvt_performer_id')}
       WHERE ${targets.sql} AND o.kvtemr_valuetext <> '' AND ${isActiveRecordSql('o')}
         AND ${sqlLowerIn('o.msemr_code_id', COMMENTED_CODE_IDS)}`,
      targets.params,
    );
    if (rows.length === 0) return [];
    // Read once for all rows, and only when there are any.
    const receipts = await readDeviceReceipts(userId);
    // Unpacks each row, drops those whose text is blank without its marks, and sorts last. The
    // dates have to be settled before the sort, since entries made for a day get theirs from
    // `dateOfDayEntry`. Of two comments with the same time the one with the greater id comes
    // first, so the order doesn't vary from read to read.
    return rows
      .map((row) => ({
        ...row,
        date: row.isOfDayEntry ? dateOfDayEntry(row.date) : row.date,
        noteText: observationNoteText(row.storedText).trim(),
        seenBy: readersOf(row.observationId, row.storedText, userId, receipts),
      }))
      .filter(({ noteText }) => noteText !== '')
      .sort(
        (first, second) =>
          parseDateMs(second.date) - parseDateMs(first.date) ||
          (first.observationId < second.observationId ? 1 : -1),
      );
  } catch (error) {
    log.warn(`${operation} failed`, error);
    return [];
  }
}

/** A note of the learner's BCBA stands beside the sessions; all others belong to a data point. */
const IS_BCBA_NOTE_SQL = `(COALESCE(lower(o.msemr_code_id), '') = '${OBSERVATION_CODE_IDS.SessionNarrative}'
  AND COALESCE(o.kvt_encounterservice_id, '') = '')`;

/**
 * Picks the fields one by one, so the stored text with its read marks doesn't get out to the
 * callers.
 */
const asNote = ({ observationId, noteText, date, performerName }: Comment): TargetNote => ({
  observationId,
  noteText,
  date,
  performerName,
});

/**
 * A Set keeps the first occurrence, and the comments come newest first. Comments on targets B, A,
 * B therefore give B, A: each target once, in the order of its newest comment that passed the
 * filter.
 */
const distinctTargets = (comments: readonly Comment[]): string[] => [
  ...new Set(comments.map(({ targetId }) => targetId)),
];
