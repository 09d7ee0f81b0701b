// What the session note form holds and the narrative is made of: the people present, the session's checklist and the
// activities beside it.

export interface ParticipantEntry {
  readonly id: string;
  /** As typed: it may carry spaces. */
  readonly name: string;
  readonly checked: boolean;
}

/** An entry in the list of a checklist item, or an activity of its own. */
export interface CheckedEntry {
  readonly id: string;
  readonly label: string;
  readonly checked: boolean;
}

/** An entry that was filled in from the day's data, with who collected it. */
export interface AutoPopulatedEntry extends CheckedEntry {
  readonly source?: 'own' | 'overlapping';
}

export interface NoteChecklistItem extends CheckedEntry {
  /** How the narrative names it. */
  readonly narrativeLabel?: string;
  /** How a configured template names it. */
  readonly configLabel?: string;
  readonly textValue?: string;
  readonly hasTextInput?: boolean;
  readonly textInputPlaceholder?: string;
  readonly hasOtherButton?: boolean;
  readonly otherButtonPlaceholder?: string;
  /** The narrative lists the checked children in one sentence. */
  readonly childrenNarrativeStyle?: 'sentence';
  readonly preserveChildCase?: boolean;
  readonly children?: readonly NoteChecklistItem[];
  readonly autoPopulatedChildren?: readonly AutoPopulatedEntry[];
  readonly userAddedChildren?: readonly CheckedEntry[];
}

export type AdditionalActivity = CheckedEntry;

/** Null until the question for barriers to treatment is answered. */
export type BarriersAnswer = 'yes' | 'no' | null;
