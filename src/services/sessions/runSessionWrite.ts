// The one entry for whoever writes a session or its note. A closing account or window waits for the write, and refuses a new
// one unless the user has seen it done. Data points have an entry of their own (`enqueueDataCollectionWrite`). What the device
// finds out by itself, as the place of a visit or a verdict, needs none: its transaction (`rewriteSession`) is enough.
import { acquireBusyHold } from '../../database/base/busyHolds';
import {
  runEncounterServicesCommand,
  runEncounterServicesStep,
  trackCommand,
} from '../../ground/platform/commandGate';
import { awaitSessionWrites, trackSessionWrite } from './list/readSessionRows';

export interface SessionWriteOptions {
  /**
   * For what the screen shows before it is written; whoever shows it asks `refusesCommand` first.
   * `done`: lists of sessions wait for the write. So it waits for no other one: a submit may take minutes.
   * `partOfDone`: a step of something longer that closing waits for as a whole (`trackCommand`), as the end of a session.
   */
  readonly shownAs?: 'done' | 'partOfDone';
}

/** Writes run one after another. None may wait for another one that it has asked for here: neither would finish. */
export function runSessionWrite<T>(
  write: () => Promise<T>,
  { shownAs }: SessionWriteOptions = {},
): Promise<T> {
  if (shownAs === 'done') return runShownWrite(write);
  const runInTurn = shownAs ? runEncounterServicesStep : runEncounterServicesCommand;
  return runInTurn(async () => {
    // The session may just have been brought back from a cancellation.
    await awaitSessionWrites();
    return write();
  });
}

function runShownWrite<T>(write: () => Promise<T>): Promise<T> {
  const release = acquireBusyHold();
  const running = write().finally(release);
  trackSessionWrite(running);
  trackCommand(running);
  return running;
}
