// Random data, comments and exclusions in a session, each taken back once all that came after it was: the entries, the list,
// the history and the note must then be as they were before, while the session runs and after its end.
import { expect, it, vi } from 'vitest';
import { setUpCollectionSession } from '../../../tests/support/collectionSession';
import { type RandomNumbers, randomNumbers } from '../../../tests/syncDevices/randomNumbers';
import { excludeObservation, restoreObservation } from '../../queries/observations/excludeObservation';
import { getObservationDataForEncounters } from '../../queries/sessions/sessionDataState';
import { loadTargetHistoryItems } from '../../queries/targets/targetHistory';
import { loadCategorizedInsights } from '../../services/notes/insights/loadCategorizedInsights';
import { isTarget } from '../../services/observations/TargetListItem';
import { EndObservationsService } from '../../services/sessions/ending/EndObservationsService';

// Ending a session would otherwise start a push of its queue. With this stub nothing is sent, and
// the queue is emptied only where the test calls clearQueue.
vi.mock('../../services/sessions/submit/pushSessionQueue', () => ({
  pushEndedSessionQueue: vi.fn(async () => undefined),
}));

const { clinical, store, row, open, settle, entries, summary, summaryId, sessionId } =
  setUpCollectionSession();

/**
 * A lower bound, not a total: the loop runs on until nothing is left to take back. With 15 acts
 * and no early take-back, steps 0 to 14 add and steps 15 to 29 take back.
 */
const STEPS = 24;
/** From here on everything is taken back. */
const TURN = 14;

/** How one entry of the measure is recorded, and how one is added to the edited ones. */
const MEASURES: Readonly<Record<string, readonly [record: (id: string) => unknown, add: () => void]>> = {
  'mia-count': [(id) => store().addInlineCountObservation(id), () => store().addEditCountComponent()],
  'mia-throwing-frequency': [
    (id) => store().addInlineCountObservation(id),
    () => store().addEditCountComponent(),
  ],
  'mia-trials': [
    (id) => store().addInlineDttObservation(id, true),
    () => {
      // The new entry has no id to hand, so it is found as the last of editComponents, and must be
      // added before it is marked.
      store().addEditDttComponent();
      store().setEditDttCorrect(store().editComponents.at(-1)?.id ?? '', false);
    },
  ],
  'mia-total-duration': [
    (id) => store().addInlineDurationObservation(id, 20_000),
    () => {
      store().addEditDurationComponent();
      store().updateEditDurationValue(store().editComponents.at(-1)?.id ?? '', 30_000);
    },
  ],
};

/**
 * The name goes into the failure message. takeBack must bring back exactly what was there before,
 * and relies on later acts being gone already.
 */
type Act = readonly [name: string, takeBack: () => Promise<unknown>];

/**
 * The change works on the edit copy of the open target, so it has to come after enterEditMode and
 * before saveEdits.
 */
async function edit(name: string, change: () => void): Promise<void> {
  await open(name);
  store().enterEditMode();
  change();
  await store().saveEdits();
  store().exitEditMode();
  await settle();
}

async function comment(name: string, text: string): Promise<void> {
  await open(name);
  store().setCurrentNoteDraft(text);
  await store().saveCurrentTargetNote();
}

/** Null when there is nothing yet to do it with. */
async function act(random: RandomNumbers, isOver: boolean): Promise<Act | null> {
  const name = random.pick(Object.keys(MEASURES));
  // Both parts are optional for the type checker only, since the name was drawn from the keys of
  // MEASURES.
  const [record, add] = MEASURES[name] ?? [];
  const kind = random.pick(['record', 'record', 'comment', 'exclude']);
  if (kind === 'comment') {
    // The saved note belongs to the open target, so the target is opened and the old text read
    // before the new one overwrites it.
    await open(name);
    const before = store().savedNoteText;
    await comment(name, random.pick(['', `Tired ${random.below(99)}`]));
    return [`comment on ${name}`, () => comment(name, before)];
  }
  if (kind === 'exclude') {
    // Without entries, or with a summary in another status, the act is dropped and the caller puts
    // nothing on its stack.
    const isCounted = (await entries(name)).length > 0 && (await summary(name))?.msemr_status === 'final';
    if (!isCounted) return null;
    await excludeObservation({ observationId: summaryId(name), reason: 'Fire drill' });
    return [`exclusion of ${name}`, () => restoreObservation(summaryId(name))];
  }
  // After the end an entry is added by editing, and taken back by removing the newest entry in a
  // second edit.
  if (isOver) {
    await edit(name, () => add?.());
    return [`correction of ${name}`, () => edit(name, removeNewest)];
  }
  store().clearCurrentTarget();
  record?.(clinical.id(name));
  await settle();
  // Whether the target is open is drawn when the entry is taken back, not here, so the seed covers
  // that choice too.
  return [`entry of ${name}`, () => undo(name, random.chance(0.5))];
}

/**
 * The last component is the one that was added only because everything after it has been taken
 * back first.
 */
const removeNewest = () => store().removeEditComponent(store().editComponents.at(-1)?.id ?? '');

async function undo(name: string, isOpen: boolean): Promise<void> {
  if (isOpen) await open(name);
  else store().clearCurrentTarget();
  if (isOpen) store().undoLastObservation(clinical.id(name));
  else store().undoInlineObservation(clinical.id(name));
  await settle();
}

async function readAll() {
  // The row of an open target is read twice.
  store().clearCurrentTarget();
  // Read again from the database, so that the comparison covers what was stored and not just what
  // the store still holds.
  await store().loadTargetsForSession(sessionId());
  const targets: Record<string, unknown> = {};
  for (const name of Object.keys(MEASURES)) {
    const history = await loadTargetHistoryItems(clinical.id(name));
    const ids = (await entries(name)).map(({ id }) => id);
    targets[name] = { listed: row(name), history, entries: ids };
  }
  const noted = await loadCategorizedInsights(sessionId(), store().listItems.filter(isTarget));
  return { targets, noted, session: await getObservationDataForEncounters([sessionId()]) };
}

it.each([false, true])('all is as it was once it is taken back; after the session: %s', async (isOver) => {
  // Differs on each run. A failure prints it with the acts so far; setting it here by hand repeats
  // the same draws.
  const seed = Math.floor(Math.random() * 1_000_000);
  const random = randomNumbers(seed);
  const setStatus = (status: string) =>
    clinical.rows('UPDATE kvt_encounterassignment SET statuscode = ? WHERE id = ?', status, sessionId());
  await setStatus('InProgress');
  if (isOver) {
    // These 14 acts are never taken back: they are the data that the ended session starts from.
    for (let step = 0; step < TURN; step++) await act(random, false);
    await EndObservationsService.endObservations({ encounterServiceId: sessionId(), keepScheduledEnd: true });
    await setStatus('Incomplete');
  }
  const done: { readonly made: Act; readonly before: unknown }[] = [];
  const told: string[] = [];
  for (let step = 0; step < STEPS || done.length > 0; step++) {
    // Up to TURN about three steps in ten take something back, after it all do. With an empty
    // stack pop gives undefined, and the step adds something instead.
    const last = step > TURN || random.chance(0.3) ? done.pop() : undefined;
    if (last) {
      const [name, takeBack] = last.made;
      await takeBack();
      told.push(`back: ${name}`);
      expect(await readAll(), `seed ${seed}: ${told.join(', ')}`).toEqual(last.before);
    } else if (step <= TURN) {
      // Must be read before the act, as it is what the state is compared with once the act is
      // taken back.
      const before = await readAll();
      const made = await act(random, isOver);
      if (made) done.push({ made, before });
      if (made) told.push(made[0]);
    }
    // As after a sync: what was sent is taken back on the server, too.
    if (random.chance(0.2)) await clinical.clearQueue();
  }
});
