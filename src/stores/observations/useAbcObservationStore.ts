// What the screens of ABC observations share: the template, the unfinished observations of one session and the review
// items of one learner. Its actions write, and have the lists follow.
import { create } from 'zustand';
import { RAW_LIFECYCLE_STATUS } from '../../config/clinicalIds';
import { ABC_OBSERVATION_OBJECTIVE_NAME } from '../../config/codeSystems';
import { generateId } from '../../ground/ids/ids';
import { logger } from '../../ground/logger/logger';
import { registerStoreReset } from '../../ground/platform/StoreResetRegistry';
import { getEpisodeOfCareIdForAssignment } from '../../queries/learners/authorizations';
import { changeTargetPhase } from '../../queries/targets/targetPhases';
import { findAbcObjective, saveAbcObservationWithObjective } from '../../services/behaviors/abcObjectives';
import {
  type AbcSessionObservation,
  listUnfinishedAbcObservations,
} from '../../services/behaviors/abcObservations';
import { type AbcReviewItem, fetchAbcReviewItems } from '../../services/behaviors/abcReviewItems';
import { type AbcSection, loadAbcTemplate } from '../../services/behaviors/abcTemplate';
import { ensureBehaviorObjective } from '../../services/behaviors/behaviorObjectives';
import { setBehaviorCategory, type TypedBehaviorPatch } from '../../services/behaviors/behaviorPlans';
import {
  activatePending,
  addAbcObjective,
  resolveCapturedObjective,
} from '../../services/behaviors/resolveCapturedObjective';
import {
  type AbcObservationInput,
  discardUnfinishedObservation,
  saveAbcObservation,
} from '../../services/behaviors/saveAbcObservation';
import { useSessionsStore } from '../sessions/useSessionsStore';
import { useDataCollectionStore } from './useDataCollectionStore';

/** For an observation whose behaviour has no ABC objective yet. */
export type AbcEventCreation =
  | {
      /** The id of its care plan to be. */
      readonly newBehavior: string;
      readonly name: string;
      readonly description?: string | null;
      /** The session that tells the episode of care. */
      readonly encounterAssignmentId?: string | null;
    }
  | { readonly behaviorId: string; readonly patch?: TypedBehaviorPatch | null };

/**
 * Either goalId or create has to be there; with a goalId, create is ignored. The id generator is
 * left out because writeEvent supplies it.
 */
export type AbcEvent = Omit<AbcObservationInput, 'goalId' | 'generateIdFn'> & {
  readonly goalId: string | null;
  readonly create?: AbcEventCreation | null;
};

interface AbcObservationData {
  readonly template: readonly AbcSection[];
  readonly templateLoaded: boolean;
  /** It could not be read, and hasn't been before. */
  readonly templateFailed: boolean;
  readonly unfinished: readonly AbcSessionObservation[];
  /**
   * Set before the list is read, so it tells which session was asked for last, not that its list
   * has arrived.
   */
  readonly unfinishedEncounterServiceId: string | null;
  readonly reviewItems: readonly AbcReviewItem[];
  readonly reviewItemsPatientId: string | null;
  /** Null for all episodes. */
  readonly reviewItemsEpisodeOfCareId: string | null;
  /**
   * Stays true while the same learner and episode are read again; a change of either, or a failed
   * read, makes it false.
   */
  readonly reviewItemsLoaded: boolean;
  /**
   * After a failed reload, reviewItems still holds what was read before for the same learner and
   * episode.
   */
  readonly reviewItemsFailed: boolean;
}

export interface AbcObservationState extends AbcObservationData {
  loadTemplate(): Promise<void>;
  loadUnfinished(sessionId: string): Promise<void>;
  /** Creates the objective when the behaviour has none. */
  resolveAbcObjective(behaviorId: string): Promise<string>;
  /** Gives the objective on which the observation is. */
  saveEvent(event: AbcEvent): Promise<string>;
  /** False when the observation was finished meanwhile: then it stays. */
  discardEvent(observationId: string, sessionId: string | null): Promise<boolean>;
  loadReviewItems(patientId: string, episodeOfCareId?: string | null): Promise<void>;
  /**
   * What was captured turns out to be a behaviour that the care plan has. This and the other decisions are about the given
   * ABC objective: devices that didn't know of each other may have left a behaviour with two. None means the behaviour's own.
   */
  associateCapturedBehavior(
    capturedBehaviorId: string,
    behaviorId: string,
    abcGoalId?: string,
  ): Promise<void>;
  promoteCapturedBehavior(
    behaviorId: string,
    categoryCodeableConceptId: string,
    abcGoalId?: string,
  ): Promise<void>;
  dismissCapturedBehavior(behaviorId: string, abcGoalId?: string): Promise<void>;
  addAbcToCarePlanBehavior(behaviorId: string, abcGoalId?: string): Promise<void>;
}

/**
 * Holds the data without the actions, so the reset at the end can merge it into the state and
 * leave the actions in place.
 */
const INITIAL: AbcObservationData = {
  template: [],
  templateLoaded: false,
  templateFailed: false,
  unfinished: [],
  unfinishedEncounterServiceId: null,
  reviewItems: [],
  reviewItemsPatientId: null,
  reviewItemsEpisodeOfCareId: null,
  reviewItemsLoaded: false,
  reviewItemsFailed: false,
};

const CAPTURED_WITHOUT_OBJECTIVE = 'The captured behavior has no ABC objective';

const log = logger.child('AbcObservationStore');
/**
 * Numbers the loads of unfinished observations across all sessions. It lies outside the state, so
 * a store reset does not set it back and a number is not given twice.
 */
let unfinishedLoads = 0;

export const useAbcObservationStore = create<AbcObservationState>((set, get) => ({
  ...INITIAL,

  async loadTemplate() {
    try {
      const stored = await loadAbcTemplate();
      const { template } = get();
      // An equal one stays, so that nobody has to look at it again.
      const isSame = JSON.stringify(stored) === JSON.stringify(template);
      set({ template: isSame ? template : stored, templateLoaded: true, templateFailed: false });
    } catch (error) {
      log.error('Failed to load the ABC template', error);
      // Once a template has been read, a failed reload raises no flag: the screens go on with the
      // one they have.
      set({ templateFailed: !get().templateLoaded });
    }
  },

  async loadUnfinished(sessionId) {
    // Another session's observations disappear at once, before the new ones are read. For the same
    // session the old list stays on screen until the answer comes.
    if (get().unfinishedEncounterServiceId !== sessionId) {
      set({ unfinished: [], unfinishedEncounterServiceId: sessionId });
    }
    unfinishedLoads += 1;
    const load = unfinishedLoads;
    try {
      const unfinished = await listUnfinishedAbcObservations(sessionId);
      // The number settles two loads of the same session: if load 1 answers after load 2 has
      // begun, 1 is not 2 and its older list is dropped. The session id covers a store reset in
      // between, which leaves the number alone but sets the id to null.
      if (load === unfinishedLoads && get().unfinishedEncounterServiceId === sessionId) set({ unfinished });
    } catch (error) {
      // The error ends here, so a save or discard that has succeeded does not fail because the
      // list could not be read afterwards.
      log.error('Failed to load unfinished ABC observations', error);
    }
  },

  async resolveAbcObjective(behaviorId) {
    // Looks before it creates, so a behaviour that has an objective causes no write. After
    // creating, the id is looked up again, and a lookup that still finds nothing becomes an error,
    // so callers never get an empty id.
    const known = await findAbcObjective(behaviorId);
    if (known) return known;
    await ensureBehaviorObjective(behaviorId, ABC_OBSERVATION_OBJECTIVE_NAME, true, generateId);
    return requireObjective(behaviorId, 'ABC objective was not created');
  },

  async saveEvent(event) {
    // When the write is refused, the error goes to the caller and none of the steps below run.
    const goalId = await writeEvent(event);
    const { encounterServiceId: sessionId, finished } = event;
    // Only a finished observation with a session gets this far; saving one that is still being
    // recorded leaves the sessions store alone.
    if (sessionId && finished) useSessionsStore.getState().handInAgain(sessionId);
    await finishEventChange(sessionId);
    return goalId;
  },

  async discardEvent(observationId, sessionId) {
    const isDiscarded = await discardUnfinishedObservation(observationId);
    // Runs also when nothing was discarded: the observation was finished meanwhile, and the list
    // of unfinished ones may still show it.
    await finishEventChange(sessionId);
    return isDiscarded;
  },

  async loadReviewItems(patientId, episodeOfCareId = null) {
    // A function, because it is asked again after the read: by then a screen may have asked for
    // another learner or episode, and neither this answer nor this error may touch their state.
    const isCurrent = () => isKeyed(get(), patientId, episodeOfCareId);
    // Clears the list in the same step that changes the key, so one learner's items are never held
    // under another's id. A reload with the same key keeps its items and flags until it ends.
    if (!isCurrent()) {
      set({
        reviewItems: [],
        reviewItemsPatientId: patientId,
        reviewItemsEpisodeOfCareId: episodeOfCareId,
        reviewItemsLoaded: false,
        reviewItemsFailed: false,
      });
    }
    try {
      const reviewItems = await fetchAbcReviewItems(patientId, episodeOfCareId);
      if (isCurrent()) set({ reviewItems, reviewItemsLoaded: true, reviewItemsFailed: false });
    } catch (error) {
      if (isCurrent()) set({ reviewItemsLoaded: false, reviewItemsFailed: true });
      log.error('Failed to load the ABC review queue', error);
    }
  },

  async associateCapturedBehavior(capturedBehaviorId, behaviorId, abcGoalId) {
    // A given id skips the lookup. That matters once the captured behaviour has no objective left
    // to find, as when the same decision was already made elsewhere.
    const captured = abcGoalId ?? (await requireObjective(capturedBehaviorId, CAPTURED_WITHOUT_OBJECTIVE));
    await resolveCapturedObjective(captured, behaviorId);
  },

  async promoteCapturedBehavior(behaviorId, categoryCodeableConceptId, abcGoalId) {
    // The category comes first: if it cannot be set, the objective has not been activated yet.
    await setBehaviorCategory(behaviorId, categoryCodeableConceptId, generateId);
    // Unlike the other decisions, this one accepts a behaviour without an ABC objective; the
    // category is then all that changes.
    const goalId = abcGoalId ?? (await findAbcObjective(behaviorId));
    if (goalId) await activatePending(goalId);
  },

  async dismissCapturedBehavior(behaviorId, abcGoalId) {
    // Throws before anything is changed when the behaviour has no ABC objective.
    const goalId = abcGoalId ?? (await requireObjective(behaviorId, CAPTURED_WITHOUT_OBJECTIVE));
    await changeTargetPhase(goalId, RAW_LIFECYCLE_STATUS.Cancelled);
  },

  async addAbcToCarePlanBehavior(behaviorId, abcGoalId) {
    const goalId = abcGoalId ?? (await requireObjective(behaviorId, 'The behavior has no ABC objective'));
    await addAbcObjective(goalId, behaviorId);
  },
}));

// --- Selectors ------------------------------------------------------------------------------------------

/** One list for all, so that a screen that waits for other items does not draw again. */
const NO_ITEMS: readonly AbcReviewItem[] = [];

/**
 * Gives the items only while the store holds exactly this learner and episode. A screen that draws
 * before its own load has begun gets the empty list, not the items of the learner shown before.
 */
export function useReviewItemsForQueue(
  patientId: string,
  episodeOfCareId?: string | null,
): readonly AbcReviewItem[] {
  return useAbcObservationStore((state) =>
    isKeyed(state, patientId, episodeOfCareId) ? state.reviewItems : NO_ITEMS,
  );
}

/**
 * The flag alone would not do: it may belong to the learner who was shown before.
 */
export function useAbcReviewItemsLoaded(patientId: string, episodeOfCareId?: string | null): boolean {
  return useAbcObservationStore(
    (state) => state.reviewItemsLoaded && isKeyed(state, patientId, episodeOfCareId),
  );
}

/**
 * When this and useAbcReviewItemsLoaded are both false, the items have not been asked for or are
 * still on their way.
 */
export function useAbcReviewItemsFailed(patientId: string, episodeOfCareId?: string | null): boolean {
  return useAbcObservationStore(
    (state) => state.reviewItemsFailed && isKeyed(state, patientId, episodeOfCareId),
  );
}

/**
 * A left-out episode counts as null, which is how loadReviewItems stores it. Null is a key of its
 * own: items loaded for all episodes do not answer a question about a single one.
 */
const isKeyed = (state: AbcObservationData, patientId: string, episodeOfCareId?: string | null): boolean =>
  state.reviewItemsPatientId === patientId && state.reviewItemsEpisodeOfCareId === (episodeOfCareId ?? null);

// --- Steps of the actions -------------------------------------------------------------------------------

async function writeEvent({ goalId, create: creation, ...event }: AbcEvent): Promise<string> {
  // The goal id and the creation were taken out of the event above, so the input holds just the
  // observation and the id generator.
  const input = { ...event, generateIdFn: generateId };
  if (goalId) {
    await saveAbcObservation({ ...input, goalId });
    return goalId;
  }
  if (!creation) throw new Error('An ABC event needs its objective or the behavior to create it for');
  // Only a creation for a new behaviour has this key. One for an existing behaviour already has
  // the shape that the service takes and needs neither a learner nor an episode here.
  if (!('newBehavior' in creation)) return (await saveAbcObservationWithObjective(input, creation)).goalId;
  const { patientId } = event;
  if (!patientId) throw new Error('A new behavior needs its learner');
  const { newBehavior, name, description = null, encounterAssignmentId } = creation;
  // Without an assignment nothing is looked up, and the new behaviour is saved with no episode of
  // care.
  const episodeOfCareId = encounterAssignmentId
    ? await getEpisodeOfCareIdForAssignment(encounterAssignmentId)
    : null;
  const behavior = { newBehavior, patientId, name, description, episodeOfCareId };
  return (await saveAbcObservationWithObjective(input, behavior)).goalId;
}

/**
 * Has the two lists follow a write. The target list is only started, while the unfinished list is
 * awaited, so a screen finds it read again when saveEvent or discardEvent resolves.
 */
async function finishEventChange(sessionId: string | null): Promise<void> {
  if (sessionId) followInTargetList(sessionId);
  const { unfinishedEncounterServiceId, loadUnfinished } = useAbcObservationStore.getState();
  // Loading any other session would switch the store to it and empty the list that a screen is
  // showing.
  if (sessionId && sessionId === unfinishedEncounterServiceId) await loadUnfinished(sessionId);
}

/** The session's list marks the targets with data. It waits for the writes on their way, so nobody waits for it. */
function followInTargetList(sessionId: string): void {
  const { encounterServiceId, encounterAssignmentId, sessionStatus, loadTargetsForSession } =
    useDataCollectionStore.getState();
  // The event carries the session's service id, while the reload goes by the assignment id. The
  // first tells whether the open list is this session's at all; if not, it is left alone.
  if (!encounterAssignmentId || encounterServiceId !== sessionId) return;
  void loadTargetsForSession(encounterAssignmentId, sessionStatus, 'sync_refresh');
}

/**
 * For steps that cannot go on without an objective; the caller chooses the words of the error.
 */
async function requireObjective(behaviorId: string, problem: string): Promise<string> {
  const goalId = await findAbcObjective(behaviorId);
  if (!goalId) throw new Error(problem);
  return goalId;
}

// Setting the keys to null also shuts out loads still on their way: their session or learner no
// longer matches, so their answers are dropped.
registerStoreReset('abcObservationStore', () => useAbcObservationStore.setState(INITIAL));
