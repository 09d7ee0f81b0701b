// The note of one session while any tab shows it: loads it, takes the clinician's changes and keeps them in the draft.
import { createStore } from 'zustand/vanilla';
import type { SessionNoteDraft } from '../../../services/notes/drafts/sessionNoteDrafts';
import { loadConfiguredNoteTemplate } from '../../../services/notes/template/sessionNoteSectionConfigService';
import type { SessionStatus } from '../../../shared/sessions/sessionStatusTypes';
import { addInlineEntry } from '../checklist/checklistEdits';
import { decideNoteView, type NoteInputs } from './decideNoteView';
import { keepUnfinishedNote } from './keepUnfinishedNote';
import { readChecklistAnew, readNoteForm, readNoteView, restoreDraftAlone } from './loadNote';
import { type DraftRead, NoteDraftKeeper } from './NoteDraftKeeper';
import { INITIAL_NOTE, isSavedNote, type NoteAnswers, type NoteState } from './NoteState';
import { findUnshownAnswers, mergeChecklist } from './noteDraft';
import { sessionNoteLog as log } from './sessionNoteLog';

export type NoteChange = Partial<NoteState> | ((state: NoteState) => Partial<NoteState>);

export type SavedAnswers = Pick<NoteAnswers, 'narrativeText'> & Partial<Pick<NoteAnswers, 'responses'>>;

type LoadOutcome = 'form' | 'noForm' | 'failed' | 'cancelled';

/** Nothing can be written, unless the organization gives the session back. */
const CLOSED_STATUSES: readonly SessionStatus[] = ['submitted', 'canceled'];

export const hasNoForm = ({ mode }: Pick<NoteState, 'mode'>): boolean =>
  mode === 'empty' || mode === 'canceled';

export class SessionNoteModel {
  readonly store = createStore<NoteState>(() => INITIAL_NOTE);
  readonly drafts: NoteDraftKeeper;
  /** Rises with every load: what an older one still reads is dropped. */
  private loads = 0;
  private loading: Promise<void> = Promise.resolve();
  private isTemplateCheckOwed = false;
  /** Somebody else has changed the note, or the session was closed: what is shown is out of date. */
  private isOutdated = false;
  /** The last load could not read all that the note is made of. */
  hasFailed = false;

  constructor(
    readonly sessionId: string,
    private inputs: NoteInputs,
  ) {
    this.drafts = new NoteDraftKeeper(sessionId, this.store, (draft) => this.onLateRead(draft));
  }

  get state(): NoteState {
    return this.store.getState();
  }

  get hasTemplates(): boolean {
    return this.inputs.hasTemplates;
  }

  get session(): NoteInputs['session'] {
    return this.inputs.session;
  }

  // --- Changes --------------------------------------------------------------------------------------

  /** What the clinician does to the note. */
  readonly edit = (change: NoteChange): void => {
    this.drafts.markEdited();
    this.store.setState(change);
  };

  /** What is no edit yet: opening a row or a sheet. */
  readonly show = (change: NoteChange): void => this.store.setState(change);

  readonly commitInlineEntry = (): void => {
    const { inlineEntry } = this.state;
    if (inlineEntry) this.edit((state) => ({ ...addInlineEntry(state, inlineEntry), inlineEntry: null }));
  };

  /** To be called when the narrative was saved. The draft holds the same then. */
  async acceptSaved(saved: SavedAnswers): Promise<void> {
    this.isOutdated = false;
    this.edit({ ...saved, seenNarrative: saved.narrativeText, mode: 'narrativeView' });
    await this.drafts.flush();
  }

  // --- Loading --------------------------------------------------------------------------------------

  load(lateDraft?: SessionNoteDraft): Promise<void> {
    this.loading = this.run(lateDraft);
    return this.loading;
  }

  private async run(lateDraft: SessionNoteDraft | undefined): Promise<void> {
    const startedAt = Date.now();
    this.loads += 1;
    const load = this.loads;
    const isCurrent = () => load === this.loads;
    this.drafts.close();
    this.isTemplateCheckOwed = false;
    this.isOutdated = false;
    this.store.setState({ isLoading: true });
    log.note('note load: started', { reload: load > 1 });

    const read: DraftRead = lateDraft ? { outcome: 'found', draft: lateDraft } : await this.drafts.read();
    const outcome = isCurrent() ? await this.readNote(read.draft, isCurrent) : 'cancelled';
    log.note('note load: ended', { outcome, draft: read.outcome, ms: Date.now() - startedAt });
    if (outcome === 'cancelled') return;

    this.hasFailed = outcome === 'failed';
    if (this.hasFailed) this.goOnWithout(read.draft);
    this.store.setState({ isLoading: false });
    if (outcome !== 'form') return;
    this.drafts.arm();
    this.drafts.open({ isSaved: isSavedNote(this.state) });
  }

  /** After a failed load. What is stored stays, and what is typed from now on joins it. */
  private goOnWithout(draft: SessionNoteDraft | null): void {
    if (!draft) {
      this.drafts.open({ isSaved: true });
    } else if (this.state.mode === 'noteForm') {
      const sources = { ...this.inputs, sessionId: this.sessionId, draft };
      this.store.setState(restoreDraftAlone(sources, this.state));
      this.drafts.open({ isSaved: true, unshown: findUnshownAnswers(draft, this.state) });
    } else return;
    this.drafts.arm();
  }

  private async readNote(draft: SessionNoteDraft | null, isCurrent: () => boolean): Promise<LoadOutcome> {
    const sources = { ...this.inputs, sessionId: this.sessionId, draft };
    this.drafts.wasEdited = draft !== null && !draft.isUntouched;
    try {
      const view = await readNoteView(sources);
      if (!isCurrent()) return 'cancelled';
      this.store.setState(view);
      if (hasNoForm(view)) return 'noForm';
      if (isSavedNote(view)) await keepUnfinishedNote(sources, this.drafts.owner);
      const form = await readNoteForm(sources, view);
      if (!isCurrent()) return 'cancelled';
      this.store.setState(form);
      return 'form';
    } catch (error) {
      if (!isCurrent()) return 'cancelled';
      log.warn('Load failed:', error);
      return 'failed';
    }
  }

  private onLateRead(draft: SessionNoteDraft | null): void {
    if (draft && !this.state.sheet) void this.load(draft);
    else if (this.isTemplateCheckOwed) void this.lookForTemplate();
  }

  /** With everything written so far. */
  async reload(): Promise<void> {
    const { loads } = this;
    this.commitInlineEntry();
    await this.drafts.flush();
    if (loads === this.loads) await this.load();
  }

  // --- What happens around the note -----------------------------------------------------------------

  async changeInputs(inputs: NoteInputs): Promise<void> {
    const previous = this.inputs;
    if (inputs === previous) return;
    this.inputs = inputs;
    const { session } = inputs;
    const isSameText = session.narrativeText === previous.session.narrativeText;
    const isSameStatus = session.status === previous.session.status;
    const isShown = isSavedNote(this.state) && session.narrativeText === this.state.narrativeText;
    const hasNewText = !isSameText && Boolean(session.narrativeText) && !isShown;
    const hasClosedOrOpened =
      !isSameStatus && [session, previous.session].some(({ status }) => CLOSED_STATUSES.includes(status));
    if (hasNewText || hasClosedOrOpened) this.isOutdated = true;
    if (
      inputs.hasTemplates !== previous.hasTemplates ||
      session.serviceType !== previous.session.serviceType
    ) {
      await this.reload();
    } else if (
      !isSameText ||
      !isSameStatus ||
      session.startDate !== previous.session.startDate ||
      inputs.hasCollectedObservations !== previous.hasCollectedObservations ||
      inputs.isOwner !== previous.isOwner
    ) {
      await this.reconsiderView();
    }
  }

  /** Also to be called when another day has begun. A form that somebody writes in stays, whatever becomes of the session. */
  async reconsiderView(): Promise<void> {
    const { loads } = this;
    await this.loading;
    if (loads !== this.loads) return;
    await this.catchUp();
    for (let inputs: NoteInputs | null = null; inputs !== this.inputs; ) {
      if (loads !== this.loads || this.drafts.isArmed) return;
      inputs = this.inputs;
      const mode = await decideNoteView(this.sessionId, inputs, this.state.templateType);
      // The session has changed once more meanwhile.
      if (loads !== this.loads || inputs !== this.inputs) continue;
      if (hasNoForm({ mode })) this.show({ mode });
      else if (this.state.mode === 'empty') await this.load();
    }
  }

  /** The tab that has opened the sheet is gone; what was typed in it is kept for the next one. */
  closeSheetOf(tabId: string): void {
    if (this.state.sheet?.tabId === tabId) this.show({ sheet: null });
  }

  /** To be called when the sheet has closed: what happened meanwhile is shown, unless it would cost what was written here. */
  async catchUp(): Promise<void> {
    const { sheet, isLoading, mode, narrativeText } = this.state;
    const isDrafted = this.drafts.wasEdited && narrativeText !== this.session.narrativeText;
    const isWritten = mode === 'noteForm' && (this.drafts.isEdited || isDrafted);
    if (!this.isOutdated || sheet || isLoading || isWritten) return;
    // A form that was closed with its session may hold what was typed right before.
    await (this.drafts.isEdited ? this.reload() : this.load());
  }

  /** To be called when the note is seen again: the day that its checklist tells of goes on elsewhere. */
  async refreshChecklist(): Promise<void> {
    const { mode, checklistItems } = this.state;
    const isShown = () => mode === 'noteForm' && !this.state.isLoading && !this.state.sheet;
    if (!isShown() || this.hasFailed || checklistItems.length === 0) return;
    const { loads } = this;
    const items = await readChecklistAnew(this, this.state);
    if (!items || loads !== this.loads || !isShown()) return;
    this.store.setState((state) => ({ checklistItems: mergeChecklist(items, state.checklistItems) }));
  }

  /** To be called when a sync has landed: it may have brought the template that the note lacks. */
  async lookForTemplate(): Promise<void> {
    const { sheet, isLoading, isTemplateMissing, isPlainDirAssessment, templateType } = this.state;
    const isWanted = isTemplateMissing || (isPlainDirAssessment && this.hasTemplates);
    if (!isWanted || sheet || isLoading) return;
    if (this.drafts.isReadPending) {
      this.isTemplateCheckOwed = true;
      return;
    }
    const { loads } = this;
    const template = await loadConfiguredNoteTemplate(this.session.serviceType, {
      encounterAssignmentId: this.sessionId,
      templateType: isPlainDirAssessment ? 'assessment' : templateType,
    });
    if (template && loads === this.loads && !this.state.sheet) await this.reload();
  }

  /** `isSwitched`: the tab turns to another session. */
  leave(isSwitched: boolean): void {
    this.loads += 1;
    this.drafts.leave(isSwitched);
  }
}
