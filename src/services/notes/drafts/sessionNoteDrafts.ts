// The unfinished session notes in the device's secure storage: for each session the note form and the sections edited on
// its review sheet, and a registry of the sessions that have either.
import type { AccountKey } from '../../../config/environmentKeys';
import { STORAGE_KEYS } from '../../../config/storageKeys';
import { secureStorage } from '../../../ground/storage/secureStorage';
import type { NoteResponse, NoteResponses } from '../fields/noteResponses';
import type {
  AdditionalActivity,
  BarriersAnswer,
  CheckedEntry,
  ParticipantEntry,
} from '../narrative/noteFormTypes';

/** What a draft keeps of a checklist item; its wording comes from the form. */
export interface DraftChecklistItem {
  readonly id: string;
  readonly checked: boolean;
  readonly textValue?: string;
  readonly children?: readonly DraftChecklistItem[];
  readonly autoPopulatedChildren?: readonly { readonly id: string; readonly checked: boolean }[];
  readonly userAddedChildren?: readonly CheckedEntry[];
}

export interface SessionNoteDraft {
  readonly encounterAssignmentId: string;
  /** Whose draft it is; older ones don't say. */
  readonly accountKey?: AccountKey;
  /** ISO-8601 with milliseconds, so that the texts sort by time. */
  readonly lastModified?: string;
  readonly narrative?: string;
  /** Its form was not saved as the session's note yet; older drafts don't say. */
  readonly isUnfinished?: true;
  /** Nobody has written in the form yet. */
  readonly isUntouched?: true;
  readonly templateType?: string;
  readonly templateId?: string;
  readonly templateRevision?: string | null;
  /** The template as it was when the draft was begun; read it with `templateFromDraft`. */
  readonly templateSections?: unknown;
  readonly participantIds?: readonly string[];
  readonly participantEntries?: readonly ParticipantEntry[];
  readonly interventionTechniqueIds?: readonly string[];
  readonly deselectedInterventionTechniqueIds?: readonly string[];
  /** Techniques that the clinician added. */
  readonly interventionTechniqueEntries?: readonly ParticipantEntry[];
  readonly additionalActivities?: readonly AdditionalActivity[];
  /** The setting events. */
  readonly additionalNotes?: string;
  readonly preferences?: string;
  readonly barriersAnswer?: BarriersAnswer;
  readonly barriersText?: string;
  readonly checklistState?: readonly DraftChecklistItem[];
  readonly sectionFieldResponses?: NoteResponses;
}

/** A section whose text was edited on the narrative sheet. */
export interface EditedText {
  /** Its position. */
  readonly index: number;
  readonly title: string | null;
  /** The text as it was generated. */
  readonly built: string;
  readonly text: string;
}

/** A configured field that was answered anew on the sheet. */
export interface EditedAnswer {
  /** Among the note's responses. */
  readonly key: string;
  /** The answer as the sheet was opened with it; absent without one, as `answer` is. */
  readonly built?: NoteResponse;
  readonly answer?: NoteResponse;
}

export type ReviewDraftEntry = EditedText | EditedAnswer;

export interface StoredReviewDraft {
  readonly accountKey?: AccountKey;
  readonly entries: readonly ReviewDraftEntry[];
}

const { SESSION_NOTE_DRAFT_PREFIX, SESSION_NOTE_DRAFT_REGISTRY } = STORAGE_KEYS;

export const draftKey = (sessionId: string): string => SESSION_NOTE_DRAFT_PREFIX + sessionId;
export const reviewDraftKey = (sessionId: string): string =>
  `${SESSION_NOTE_DRAFT_PREFIX}review_${sessionId}`;

export async function removeDrafts(sessionId: string): Promise<void> {
  await secureStorage.remove(draftKey(sessionId));
  await secureStorage.remove(reviewDraftKey(sessionId));
}

/** In the order in which the sessions first got a draft. */
export async function getRegistry(): Promise<string[]> {
  const text = await secureStorage.getStrict(SESSION_NOTE_DRAFT_REGISTRY);
  const registry: unknown = text === null ? [] : JSON.parse(text);
  if (!Array.isArray(registry) || registry.some((id) => typeof id !== 'string')) {
    throw new Error('the draft registry is malformed');
  }
  return registry;
}

export const updateRegistry = (sessionIds: readonly string[]): Promise<void> =>
  secureStorage.set(SESSION_NOTE_DRAFT_REGISTRY, JSON.stringify(sessionIds));

export const removeRegistry = (): Promise<void> => secureStorage.remove(SESSION_NOTE_DRAFT_REGISTRY);

/** Whether the session had none so far. */
export async function registerDraftOf(sessionId: string): Promise<boolean> {
  const registry = await getRegistry();
  const isNew = !registry.includes(sessionId);
  if (isNew) await updateRegistry([...registry, sessionId]);
  return isNew;
}
