// What the note tab knows of one session's note: what the clinician writes, and what the form is made of.

import type { NoteResponses } from '../../../services/notes/fields/noteResponses';
import type { InterventionTechnique } from '../../../services/notes/InterventionTechniquesService';
import type {
  AdditionalActivity,
  BarriersAnswer,
  NoteChecklistItem,
  ParticipantEntry,
} from '../../../services/notes/narrative/noteFormTypes';
import type {
  ConfiguredNoteTemplate,
  ConfiguredSection,
} from '../../../services/notes/template/configuredNoteTemplate';
import type { NoteTemplateType } from '../../../services/notes/template/noteTemplateType';
import type { NoteViewMode } from '../../../services/notes/template/SessionNoteTemplateService';
import type { InlineEntry } from '../checklist/checklistEdits';
import type { OpenSheet } from '../review/NarrativeSheet';

/** All of it is kept in the draft. */
export interface NoteAnswers {
  /** The text of a plain note; once a narrative was saved, that one. */
  readonly narrativeText: string;
  readonly settingEvents: string;
  readonly preferences: string;
  readonly barriersAnswer: BarriersAnswer;
  readonly barriersText: string;
  /** Of the fields of a configured template. */
  readonly responses: NoteResponses;
  readonly participants: readonly ParticipantEntry[];
  readonly checklistItems: readonly NoteChecklistItem[];
  readonly additionalActivities: readonly AdditionalActivity[];
  readonly selectedTechniqueIds: readonly string[];
  /** Techniques that the clinician added. */
  readonly addedTechniques: readonly ParticipantEntry[];
}

export interface NoteView {
  readonly mode: NoteViewMode;
  readonly templateType: NoteTemplateType;
  readonly isDirClient: boolean;
  /** An assessment that has no template because of the learner's programme. */
  readonly isPlainDirAssessment: boolean;
  readonly template: ConfiguredNoteTemplate | null;
  /** The template is the one that the draft was begun with. */
  readonly isTemplatePinned: boolean;
  /** The organisation's templates apply, but there is none for this session. */
  readonly isTemplateMissing: boolean;
}

export interface NoteState extends NoteAnswers, NoteView {
  readonly isLoading: boolean;
  readonly techniques: readonly InterventionTechnique[];
  /** Those set up on the targets of the session. */
  readonly preselectedTechniqueIds: readonly string[];
  readonly inlineEntry: InlineEntry | null;
  /** The saved narrative that the clinician has changed or agreed to replace; empty before the first one. */
  readonly seenNarrative: string;
  /** Open while not null. */
  readonly sheet: OpenSheet | null;
}

export const NO_ANSWERS: NoteAnswers = {
  narrativeText: '',
  settingEvents: '',
  preferences: '',
  barriersAnswer: null,
  barriersText: '',
  responses: {},
  participants: [],
  checklistItems: [],
  additionalActivities: [],
  selectedTechniqueIds: [],
  addedTechniques: [],
};

export const INITIAL_NOTE: NoteState = {
  ...NO_ANSWERS,
  isLoading: true,
  mode: 'empty',
  templateType: 'noTemplate',
  isDirClient: false,
  isPlainDirAssessment: false,
  template: null,
  isTemplatePinned: false,
  isTemplateMissing: false,
  techniques: [],
  preselectedTechniqueIds: [],
  inlineEntry: null,
  seenNarrative: '',
  sheet: null,
};

/** One text box instead of a form. */
export const isPlainNote = ({ templateType, isTemplateMissing }: NoteView): boolean =>
  templateType === 'noTemplate' || isTemplateMissing;

export const isConfiguredNote = ({ template, templateType }: NoteView): boolean =>
  templateType !== 'noTemplate' && Boolean(template?.sections.length);

/** The form lists who took part. */
export const showsParticipants = (view: NoteView, sections: readonly ConfiguredSection[]): boolean =>
  !view.isTemplateMissing &&
  (!isConfiguredNote(view) || sections.some(({ controls }) => controls?.includes('participants')));

/** A narrative was saved and is shown as it is. */
export const isSavedNote = ({ mode }: Pick<NoteView, 'mode'>): boolean =>
  mode === 'readOnly' || mode === 'narrativeView';
