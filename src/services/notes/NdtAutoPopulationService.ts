// Fills the lists of notes that are not about direct treatment: what was created, changed and observed for the learner on
// the day of the session. Never rejects: a note without the lists can still be written.

import { PATIENT_JOINS } from '../../database/base/sessionSqlFragments';
import { databaseService } from '../../database/databaseService';
import { logger } from '../../ground/logger/logger';
import {
  type DayBounds,
  listRecordingsOfDay,
  listTargetsChangedOnDay,
} from '../../queries/learners/learnerDayActivity';
import { requireLoggedInUserId } from '../../queries/signedInUser';
import { loadTargetHistoryItems } from '../../queries/targets/targetHistory';
import { idsEqual } from '../../shared/ids/idsEqual';
import { localDayRangeUtc, parseDateMs, parseUtcMs, toLocalDateOnly } from '../../shared/time/dates';

/**
 * The type of checked is the literal false: items are offered unticked, and ticking them is left
 * to the reader of the lists.
 */
export interface AutoPopulatedItem {
  readonly id: string;
  readonly label: string;
  readonly checked: false;
  /** Observed items: collected by the user, or by somebody else during this session. */
  readonly source?: 'own' | 'overlapping';
}

/**
 * The one source of the section names: the type below is derived from it, and a failed load
 * returns it whole. A name added here must also get a list in loadAutoPopulatedItems, or its
 * result no longer fits the type.
 */
const SECTIONS = [
  'createdSkillTargets',
  'createdBehaviors',
  'carePlanUpdates',
  'observedTargets',
  'observedBehaviors',
] as const;

export type AutoPopulatedSection = (typeof SECTIONS)[number];

export type AutoPopulatedItems = Record<AutoPopulatedSection, AutoPopulatedItem[]> & {
  /** The lists that could not be read. */
  readonly failedSections: readonly AutoPopulatedSection[];
};

/**
 * Holds two ranges: the day bounds choose which changes and recordings are read, while startMs and
 * endMs tell which recordings of others overlap the session.
 */
interface NoteSession extends DayBounds {
  readonly learnerId: string;
  readonly userId: string;
  readonly startMs: number;
  readonly endMs: number;
}

interface NamedTarget {
  readonly name: string;
  readonly planTitle: string;
  /**
   * A number used as a flag: 0 is a skill target.
   */
  readonly isBehavior: number;
}

const log = logger.child('NdtAutoPopulationService');

export const NdtAutoPopulationService = {
  async loadAutoPopulatedItems(sessionId: string): Promise<AutoPopulatedItems> {
    const none = {
      createdSkillTargets: [],
      createdBehaviors: [],
      carePlanUpdates: [],
      observedTargets: [],
      observedBehaviors: [],
    };
    try {
      const session = await readNoteSession(sessionId);
      // Both reads run at once and succeed or fail together: a single rejection leads to the
      // catch, which returns five empty lists and names all of them as failed.
      const [changes, observations] = await Promise.all([listChanges(session), listObserved(session)]);
      return { ...none, ...changes, ...observations, failedSections: [] };
    } catch (error) {
      log.warn('the lists of a session note could not be filled', { sessionId }, error);
      return { ...none, failedSections: SECTIONS };
    }
  },
};

/**
 * Throws when nobody is signed in or the session is unusable; loadAutoPopulatedItems turns that
 * into failed sections.
 */
async function readNoteSession(sessionId: string): Promise<NoteSession> {
  const userId = requireLoggedInUserId('session note');
  const [session] = await databaseService.executeSql<{
    learnerId: string | null;
    start: string | null;
    end: string | null;
  }>(
    `SELECT c.id AS learnerId, ea.kvt_periodstart AS start, ea.kvt_periodend AS end
     FROM kvt_encounterassignment ea ${PATIENT_JOINS} WHERE ea.id = ?`,
    [sessionId],
  );
  // The optional chaining also covers an empty result, when no session has this id.
  if (!session?.learnerId || !session.start) throw new Error('The session has no learner or no start');
  const { learnerId, start, end } = session;
  // A session that runs past midnight belongs to the local day on which it starts.
  const day = toLocalDateOnly(start);
  const startMs = parseUtcMs(start);
  // An end that doesn't parse to a usable number falls back to the start. Then recordings of
  // others overlap only if their session began before that moment and ended after it.
  return { learnerId, userId, startMs, endMs: parseUtcMs(end) || startMs, ...localDayRangeUtc(day, day) };
}

async function listChanges(
  session: NoteSession,
): Promise<Pick<AutoPopulatedItems, 'createdSkillTargets' | 'createdBehaviors' | 'carePlanUpdates'>> {
  const targets = await listTargetsChangedOnDay(session.learnerId, session);
  const created = targets.filter(({ isNew }) => isNew);
  // The first phase of a new target is part of its creation.
  const changed = targets.filter(({ isNew }) => !isNew);
  // Reads the histories of the changed targets in parallel; one that fails makes the whole load
  // fail.
  const updates = await Promise.all(changed.map((target) => listUpdates(target, session)));
  return {
    createdSkillTargets: created.filter(({ isBehavior }) => !isBehavior).map(toItem),
    createdBehaviors: created.filter(({ isBehavior }) => isBehavior).map(toItem),
    carePlanUpdates: updates.flat(),
  };
}

async function listUpdates(
  target: NamedTarget & { readonly id: string },
  { startUtc, endUtc }: DayBounds,
): Promise<AutoPopulatedItem[]> {
  const history = await loadTargetHistoryItems(target.id);
  // The day is half-open: a change exactly at startUtc is listed, one at endUtc belongs to the
  // next day. Both sides are compared in milliseconds, since history dates and day bounds are
  // parsed by different functions.
  return history
    .filter(({ type }) => type === 'phaseChange' || type === 'conditionChange')
    .filter(({ date }) => parseDateMs(date) >= parseUtcMs(startUtc) && parseDateMs(date) < parseUtcMs(endUtc))
    .map(({ id, changeLabel }) => ({
      id,
      label: changeLabel ? `${labelOf(target)}: ${changeLabel}` : labelOf(target),
      checked: false,
    }));
}

async function listObserved(
  session: NoteSession,
): Promise<Pick<AutoPopulatedItems, 'observedTargets' | 'observedBehaviors'>> {
  // Keyed by target, so a target recorded several times gives one item, which stays at the place
  // of its first recording.
  const items = new Map<string, AutoPopulatedItem & Pick<NamedTarget, 'isBehavior'>>();
  for (const recording of await listRecordingsOfDay(session.learnerId, session)) {
    const { targetId, performerId, sessionStart, sessionEnd, isBehavior } = recording;
    const isOwn = idsEqual(performerId, session.userId);
    // Strict on both sides: a session that ends at 10:00 doesn't overlap one that starts at 10:00.
    const overlaps = parseUtcMs(sessionStart) < session.endMs && parseUtcMs(sessionEnd) > session.startMs;
    if (!isOwn && !overlaps) continue;
    // The user's own recording wins in either order: after an own one, those of others are skipped
    // here; before it, the set below replaces them.
    if (!isOwn && items.has(targetId)) continue;
    const source = isOwn ? 'own' : 'overlapping';
    // The item gets the id of the target, not of the recording. isBehavior comes along just to
    // split the lists and is taken off again in listed.
    items.set(targetId, { ...toItem({ ...recording, id: targetId }), source, isBehavior });
  }
  const listed = (isWanted: (isBehavior: number) => boolean) =>
    [...items.values()].filter((item) => isWanted(item.isBehavior)).map(({ isBehavior: _, ...item }) => item);
  return { observedTargets: listed((isBehavior) => !isBehavior), observedBehaviors: listed(Boolean) };
}

const toItem = (target: NamedTarget & { readonly id: string }): AutoPopulatedItem => ({
  id: target.id,
  label: labelOf(target),
  checked: false,
});

/** An objective is named after its behaviour, too: alone it says little. */
function labelOf({ name, planTitle, isBehavior }: NamedTarget): string {
  // A skill target goes by its own name, or by the plan title when it has none. For a behavior
  // with the title "Throwing things" and the name "Per hour" the next line gives "Throwing things:
  // Per hour"; without a name the title stands alone.
  if (!isBehavior || !planTitle || planTitle === name) return name || planTitle;
  return name ? `${planTitle}: ${name}` : planTitle;
}
