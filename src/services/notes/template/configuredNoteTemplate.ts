// The session note as an organisation configures it: a template of sections, each with its fields.

/** A type that these don't know is typed and printed as a text: `ConfiguredFieldInput.tsx`, `fieldPrintedValue.ts`. */
export const FIELD_TYPE_CODES = {
  862590000: 'freeText',
  862590001: 'longText',
  862590002: 'dropdown',
  862590003: 'multiSelect',
  862590004: 'checkbox',
  862590005: 'numeric',
  862590006: 'yesNo',
  862590007: 'sessionData',
  862590008: 'composedSentence',
} as const;

export type NoteFieldType = (typeof FIELD_TYPE_CODES)[keyof typeof FIELD_TYPE_CODES];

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
