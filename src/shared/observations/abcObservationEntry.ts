// The texts and small rules of entering an ABC observation that its screens share.

/** Id of the element that tells why an observation cannot be saved yet. */
export const ABC_SAVE_BLOCKED_REASON_ID = 'abc-save-blocked-reason';

export const ABC_SECTION_LETTERS = { antecedent: 'A', consequence: 'C' } as const;

export const ABC_SECTION_HINTS = {
  antecedent: 'What happened immediately before the behavior.',
  consequence: 'What happened immediately after the behavior.',
} as const;

export const ABC_SECTION_PLACEHOLDERS = {
  antecedent: 'Add specifics — which demand, and what was happening',
  consequence: 'Add specifics — who responded, and how',
} as const;

export const NOT_ON_CARE_PLAN_LABEL = 'Not on the care plan';
export const BEHAVIOR_TOPOGRAPHY_LABEL = 'What it looked like';

export type AbcEntryTexts = Readonly<Record<string, string | null | undefined>>;

/** Changes exactly when the entry's content does: an entry screen compares it to know of unsaved changes. */
export function abcDraftSignature(answers: AbcEntryTexts, details: AbcEntryTexts, comment: string): string {
  return JSON.stringify([filledEntries(answers), filledEntries(details), comment.trim()]);
}

/** The options that can be chosen: a retired one only while it is the chosen one. */
export function activeOptionsOf<Option extends { readonly id: string; readonly retired?: boolean }>(
  section: { readonly options: readonly Option[] },
  chosenOptionId: string | null | undefined,
): Option[] {
  return section.options.filter((option) => !option.retired || option.id === chosenOptionId);
}

/** The word for a section: its kind, or the title of one that is neither antecedent nor consequence. */
export function abcSectionWord(section: { readonly kind: string; readonly title: string }): string {
  if (section.kind === 'antecedent' || section.kind === 'consequence') return section.kind;
  return section.title.toLowerCase() || 'context';
}

function filledEntries(texts: AbcEntryTexts): [key: string, text: string][] {
  return Object.entries(texts)
    .flatMap(([key, text]): [string, string][] => (text?.trim() ? [[key, text.trim()]] : []))
    .sort(([first], [second]) => (first < second ? -1 : 1));
}
