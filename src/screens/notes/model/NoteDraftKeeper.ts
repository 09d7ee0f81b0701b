// Keeps the draft of one session's note in step with the form: a pause after the last change, when the app leaves the
// foreground, and when the note is left. A stored draft that the form doesn't show is never overwritten by a form that
// nobody has touched.
import type { StoreApi } from 'zustand';
import { getAccountKey } from '../../../ground/environment/environments';
import { currentWipeGeneration } from '../../../services/accounts/records/accountMarks';
import { sessionNotePersister } from '../../../services/notes/drafts/SessionNotePersister';
import type { SessionNoteDraft } from '../../../services/notes/drafts/sessionNoteDrafts';
import { settleWithin } from '../../../shared/time/waiting';
import { addInlineEntry } from '../checklist/checklistEdits';
import type { NoteState } from './NoteState';
import { toNoteDraft, type UnshownAnswers } from './noteDraft';
import { openDrafts, trackWrite } from './openDrafts';
import { sessionNoteLog as log } from './sessionNoteLog';

const AUTO_SAVE_DELAY_MS = 2_000;
/** What changes while a form settles is saved with the next change. */
const ARMING_DELAY_MS = 1_000;
const READ_TIMEOUT_MS = 5_000;

/** The parts of the note that its draft holds. */
const DRAFTED_KEYS = [
  'templateType',
  'template',
  'narrativeText',
  'settingEvents',
  'preferences',
  'barriersAnswer',
  'barriersText',
  'responses',
  'participants',
  'checklistItems',
  'additionalActivities',
  'selectedTechniqueIds',
  'addedTechniques',
  'inlineEntry',
] as const satisfies readonly (keyof NoteState)[];

export type DraftRead =
  | { readonly outcome: 'found'; readonly draft: SessionNoteDraft }
  /** "timedOut": the note is shown without its draft, which may arrive later. */
  | { readonly outcome: 'none' | 'timedOut'; readonly draft: null };

/** By session: the last save of a note that was left. The next visit reads the draft after it. */
const departures = new Map<string, Promise<void>>();

export class NoteDraftKeeper {
  /** Whose note it is, and since when: the account must not have been wiped meanwhile. */
  readonly owner = { accountKey: getAccountKey(), askedAt: currentWipeGeneration() };
  /** A form is shown and has settled. */
  isArmed = false;
  /** Somebody has touched the note since it was loaded. */
  isEdited = false;
  /** The draft from which it was loaded holds what somebody has written. */
  wasEdited = false;

  /** Whether the draft may be written. */
  private isOpen = false;
  private isSaved = false;
  /** A stored draft came too late to be shown: the next edit takes its place. */
  private isWithheld = false;
  private unshown: UnshownAnswers | null = null;
  /** Rises whenever what is read no longer counts. */
  private readGeneration = 0;
  private lateRead: Promise<SessionNoteDraft | null> | null = null;
  /** It may still run. */
  private lastWrite: Promise<void> = Promise.resolve();
  private armingTimer: ReturnType<typeof setTimeout> | undefined;
  private saveTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(
    private readonly sessionId: string,
    private readonly store: StoreApi<NoteState>,
    /** Called when a late read has ended, with the draft unless somebody has touched the form meanwhile. */
    private readonly onLateRead: (draft: SessionNoteDraft | null) => void,
  ) {
    store.subscribe((state, previous) => {
      if (DRAFTED_KEYS.some((key) => state[key] !== previous[key])) this.noteChange();
    });
  }

  // --- Reading --------------------------------------------------------------------------------------

  async read(): Promise<DraftRead> {
    const reading = (departures.get(this.sessionId) ?? Promise.resolve()).then(() =>
      sessionNotePersister.restoreDraft(this.sessionId, this.owner.accountKey),
    );
    const { readGeneration } = this;
    const answers: (SessionNoteDraft | null)[] = [];
    await settleWithin(
      reading.then((draft) => answers.push(draft)),
      READ_TIMEOUT_MS,
    );
    const [draft] = answers;
    if (draft) return { outcome: 'found', draft };
    if (draft === null) return { outcome: 'none', draft };
    if (readGeneration !== this.readGeneration) return { outcome: 'timedOut', draft: null };
    log.note('note load: draft read did not answer in 5000 ms; showing the note without it');
    this.lateRead = reading;
    return { outcome: 'timedOut', draft: null };
  }

  get isReadPending(): boolean {
    return this.lateRead !== null;
  }

  // --- Saving ---------------------------------------------------------------------------------------

  /** Stops all saving while the note loads, and for good when it is left. */
  close(): void {
    openDrafts.delete(this);
    this.isOpen = false;
    this.isArmed = false;
    this.isEdited = false;
    this.isWithheld = false;
    this.unshown = null;
    this.readGeneration += 1;
    this.lateRead = null;
    clearTimeout(this.armingTimer);
    clearTimeout(this.saveTimer);
  }

  /** A saved note is drafted only once it is edited. `unshown`: what the draft holds beside the form. */
  open({ isSaved, unshown = null }: { isSaved: boolean; unshown?: UnshownAnswers | null }): void {
    openDrafts.add(this);
    this.isSaved = isSaved;
    this.unshown = unshown;
    if (this.lateRead) void this.awaitLateRead(this.lateRead);
    else this.isOpen = true;
  }

  arm(): void {
    this.armingTimer = setTimeout(() => {
      this.isArmed = true;
      // What somebody has typed while the form settled may be all that they change.
      if (this.isEdited && !this.isSaved) this.noteChange();
    }, ARMING_DELAY_MS);
  }

  /** What is typed from now on counts more than a stored draft that the form doesn't show. */
  markEdited(): void {
    this.isEdited = true;
    if (this.isWithheld || this.lateRead) this.isOpen = true;
  }

  /** Ends when nothing is left to save, also of what is typed meanwhile. */
  async flush(): Promise<void> {
    while (this.isOpen && !this.isSaved) await this.save('Auto-save failed:');
    await this.lastWrite;
  }

  saveInBackground(): void {
    if (this.isOpen && !this.isSaved) void this.save('Background save failed:');
  }

  /** `isSwitched`: the tab shows another session's note now. */
  leave(isSwitched: boolean): void {
    if (this.isOpen && !this.isSaved) {
      void this.save(isSwitched ? 'Saving the note left on a switch failed:' : 'Save-on-unmount failed:');
    }
    // That of an earlier visit may still run, too.
    const writes = Promise.all([departures.get(this.sessionId), this.lastWrite]);
    const departure = writes.then(() => {
      if (departures.get(this.sessionId) === departure) departures.delete(this.sessionId);
    });
    departures.set(this.sessionId, departure);
    this.close();
  }

  private noteChange(): void {
    this.isSaved = false;
    if (!this.isArmed || !this.isOpen) return;
    clearTimeout(this.saveTimer);
    this.saveTimer = setTimeout(() => void this.save('Auto-save failed:'), AUTO_SAVE_DELAY_MS);
  }

  private save(failure: string): Promise<void> {
    this.lastWrite = trackWrite(this.write(failure));
    return this.lastWrite;
  }

  private async write(failure: string): Promise<void> {
    clearTimeout(this.saveTimer);
    this.isSaved = true;
    const { accountKey, askedAt } = this.owner;
    const owner = { encounterAssignmentId: this.sessionId, accountKey };
    const state = this.store.getState();
    // What stands in an open row is written as if it had been entered.
    const entered = state.inlineEntry ? { ...state, ...addInlineEntry(state, state.inlineEntry) } : state;
    const draft = toNoteDraft(entered, owner, this.unshown);
    const isUntouched = !this.isEdited && !this.wasEdited;
    try {
      await sessionNotePersister.saveDraft({ ...draft, ...(isUntouched && { isUntouched }) }, askedAt);
    } catch (error) {
      log.warn(failure, error);
    }
  }

  private async awaitLateRead(reading: Promise<SessionNoteDraft | null>): Promise<void> {
    const draft = await reading.catch(() => null);
    if (this.lateRead !== reading) return;
    this.lateRead = null;
    // What was typed meanwhile counts more than what was stored before.
    this.isWithheld = draft !== null && !this.isEdited;
    this.isOpen = !this.isWithheld;
    this.onLateRead(this.isWithheld ? draft : null);
  }
}
