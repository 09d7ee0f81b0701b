// The session note as an organisation configures it: a template of sections, each with fields of nine kinds.

export type NoteFieldType =
  | 'freeText'
  | 'longText'
  | 'dropdown'
  | 'multiSelect'
  | 'checkbox'
  | 'numeric'
  | 'yesNo'
  | 'sessionData'
  | 'composedSentence';

export interface ConfiguredField {
  readonly id: string;
  /** May be empty. */
  readonly label: string;
  readonly type: NoteFieldType;
  readonly order: number;
  readonly canDelete: boolean;
  readonly canRename: boolean;
  readonly isRequired: boolean;
  readonly options?: readonly string[];
  /** How an option is shown, where that is not the option itself. */
  readonly optionLabels?: Readonly<Record<string, string>>;
  /** The options that ask for a detail. */
  readonly detailOptions?: readonly string[];
  /** Codes of the session data that the field shows, or that its sentence names. */
  readonly dataParts?: readonly number[];
  /** Note markup with tags for session data. */
  readonly sentence?: string;
  readonly prompt?: string;
}

/** Built-in parts of the note form that a section may hold. */
export type NoteSectionControl = 'participants' | 'interventionTechniques' | 'sessionSummary';

export interface ConfiguredSection {
  readonly id: string;
  readonly title: string;
  readonly order: number;
  /** Of a section that the product itself defines. */
  readonly systemKey: string | null;
  readonly canDelete: boolean;
  readonly canRename: boolean;
  readonly canReorder: boolean;
  readonly hideFieldLabelWhenSingleField: boolean;
  readonly prompt?: string;
  readonly fields: readonly ConfiguredField[];
  /** Attached by the note form. */
  readonly controls?: readonly NoteSectionControl[];
}

export interface ConfiguredNoteTemplate {
  readonly templateId: string;
  /** When it was published. */
  readonly templateRevision: string | null;
  readonly sections: readonly ConfiguredSection[];
}
