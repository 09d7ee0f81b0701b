// The server renders a session's note from what was uploaded. This sends what is still queued of the session and watches
// it until it has arrived, or until it is clear that it won't. Never rejects; a stopped watch reports nothing more.
import { getSessionPendingChangeIds, sessionHasParkedChanges } from '../../../../queries/pendingChangeReads';
import { noteUploadHoldUntil, pushNoteQueue } from '../../../../services/sessions/submit/pushSessionQueue';

export type NoteUploadOutcome =
  | 'nothingQueued'
  | 'delivered'
  | 'failed'
  /** The server refused a change so often that it isn't sent any more. */
  | 'stuck';

export interface NoteUploadCallbacks {
  onSyncing(): void;
  /** The push takes long, and goes on. */
  onSlow(): void;
  /** An earlier upload of the same rows may still land. The next push follows at that time, in ms since the epoch. */
  onHeld(until: number): void;
  onSettled(outcome: NoteUploadOutcome): void;
}

const SLOW_AFTER_MS = 30_000;
const WITH_SIGNATURES = { withAttestations: true } as const;

/** Gives the function that stops the watch. */
export function waitForNoteUpload(encounterAssignmentId: string, callbacks: NoteUploadCallbacks): () => void {
  const watch = new NoteUploadWatch(encounterAssignmentId, callbacks);
  void watch.run();
  return () => watch.stop();
}

class NoteUploadWatch {
  private isStopped = false;
  private hasPushed = false;
  private timer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly sessionId: string,
    private readonly callbacks: NoteUploadCallbacks,
  ) {}

  stop(): void {
    this.isStopped = true;
    clearTimeout(this.timer);
  }

  async run(): Promise<void> {
    let outcome = await this.pass();
    while (typeof outcome === 'number') {
      this.callbacks.onHeld(outcome);
      await this.waitUntil(outcome);
      outcome = await this.pass();
    }
    this.callbacks.onSettled(outcome);
  }

  /** A number tells until when the changes are held. */
  private async pass(): Promise<NoteUploadOutcome | number> {
    const queued = await this.readQueuedIds();
    if (queued?.length === 0) return this.hasPushed ? 'delivered' : 'nothingQueued';
    this.callbacks.onSyncing();
    this.hasPushed = true;
    await this.push();
    const left = await this.readQueuedIds();
    if (left?.length === 0) return 'delivered';
    if (!left) return 'failed';
    const isParked = sessionHasParkedChanges(this.sessionId, WITH_SIGNATURES).catch(() => false);
    if (await this.whileWatched(isParked)) return 'stuck';
    const heldUntil = noteUploadHoldUntil(this.sessionId).catch(() => null);
    return (await this.whileWatched(heldUntil)) ?? 'failed';
  }

  private async push(): Promise<void> {
    const push = pushNoteQueue(this.sessionId).catch(() => {});
    this.timer = setTimeout(() => this.callbacks.onSlow(), SLOW_AFTER_MS);
    await this.whileWatched(push);
    clearTimeout(this.timer);
  }

  /** Null when the queue can't be read. */
  private readQueuedIds(): Promise<string[] | null> {
    return this.whileWatched(getSessionPendingChangeIds(this.sessionId, WITH_SIGNATURES).catch(() => null));
  }

  /** A timer may fire early, as after a change of the clock. */
  private async waitUntil(time: number): Promise<void> {
    while (Date.now() <= time) {
      await new Promise<void>((resolve) => {
        this.timer = setTimeout(resolve, time - Date.now() + 1);
      });
    }
  }

  /** What a stopped watch waits for never comes, so that it goes no further. */
  private whileWatched<T>(answer: Promise<T>): Promise<T> {
    return answer.then((value) => (this.isStopped ? new Promise<never>(() => {}) : value));
  }
}
