// Random taps on the targets of a session, against a plain list of what was recorded: nothing may be lost or counted
// twice, and what is shown must be what a fresh read shows.
import { expect, it, vi } from 'vitest';
import { setUpCollectionSession } from '../../../tests/support/collectionSession';
import { type RandomNumbers, randomNumbers } from '../../../tests/syncDevices/randomNumbers';
import { DTT_YES_ID } from '../../config/clinicalIds';
import type { SqlRow } from '../../database/base/types';
import { hydrateListItems } from '../../services/observations/summaries/hydrateListItems';
import type { TargetListItem } from '../../services/observations/TargetListItem';

const { clinical, store, row, open, settle, entries, sessionId } = setUpCollectionSession();

const BURSTS = 60;

/** How a target is recorded: on its own screen and on its row, where the row can. */
interface Measure {
  readonly actions: readonly [open: string, row: string];
  readonly value: (random: RandomNumbers) => readonly unknown[];
  /** The value as it was stored. */
  readonly read: (entry: SqlRow) => readonly unknown[];
}

const counted: Measure = { actions: ['Count', 'Count'], value: () => [], read: () => [] };
const timed: Measure = {
  actions: ['Duration', 'Duration'],
  value: (random) => [1_000 * (1 + random.below(90))],
  read: (entry) => [Number(entry.msemr_valuequantityvalue) * 1_000],
};
const MEASURES: Readonly<Record<string, Measure>> = {
  'mia-count': counted,
  'mia-throwing-rate': counted,
  'mia-total-duration': timed,
  'mia-average-duration': timed,
  'mia-trials': {
    actions: ['Dtt', 'Dtt'],
    value: (random) => [random.chance(0.5)],
    read: (entry) => [entry.msemr_obscomponentcode_id === DTT_YES_ID],
  },
  'mia-rate': {
    actions: ['Rate', 'RateOp'],
    value: (random) => [random.below(9), 1_000 * (1 + random.below(90))],
    read: (entry) => [entry.msemr_valuequantityvalue, Number(entry.msemr_valuerationumerator) * 1_000],
  },
};

/** What a row shows of its entries; without any it may keep its last answer. */
function shownOf({ totalTrials, correctTrials, score, lastResponse, hasObservations }: TargetListItem) {
  const shown = { totalTrials, correctTrials, score, hasObservations };
  return hasObservations ? { ...shown, lastResponse } : shown;
}

it('random recording and undoing agree with a plain list of entries', async () => {
  const seed = Math.floor(Math.random() * 1_000_000);
  const random = randomNumbers(seed);
  const recorded = new Map(Object.keys(MEASURES).map((name) => [name, [] as (readonly unknown[])[]]));
  const act = (name: string, ...args: readonly unknown[]) =>
    (store() as unknown as Record<string, (...args: readonly unknown[]) => unknown>)[name]?.(...args);

  for (let burst = 0; burst < BURSTS; burst++) {
    const name = random.pick(Object.keys(MEASURES));
    const { actions, value, read: readValue } = MEASURES[name] as Measure;
    const list = recorded.get(name) ?? [];
    const isOpen = random.chance(0.5);
    if (isOpen) await open(name);
    else if (random.chance(0.5)) store().clearCurrentTarget();
    for (let tap = random.below(6); tap >= 0; tap--) {
      if (random.chance(0.35)) {
        act(isOpen ? 'undoLastObservation' : 'undoInlineObservation', clinical.id(name));
        list.pop();
      } else {
        const values = value(random);
        act(
          isOpen ? `add${actions[0]}Observation` : `addInline${actions[1]}Observation`,
          clinical.id(name),
          ...values,
        );
        list.push(values);
      }
      // Nobody taps twice in a millisecond, by which the order of the entries is told.
      await new Promise((resolve) => setTimeout(resolve, 2));
    }
    if (random.chance(0.2)) void store().loadTargetsForSession(sessionId(), 'in-progress');
    await settle();
    const context = `seed ${seed}, burst ${burst} on ${name}`;
    expect((await entries(name)).map(readValue), context).toEqual(list);

    const unread = {
      totalTrials: 0,
      correctTrials: 0,
      score: null,
      lastResponse: undefined,
      hasObservations: false,
    };
    const [fresh] = await hydrateListItems(sessionId(), [{ ...row(name), ...unread }]);
    // Some rows are read again once the writes have settled.
    await vi.waitFor(() => expect(shownOf(row(name)), context).toEqual(shownOf(fresh as TargetListItem)));
    expect(row(name).totalTrials, context).toBe(list.length);
  }
});
