// The guidance that is being written, and whether it may be saved.

import { generateId } from '../../../ground/ids/ids';
import type { CareTeamNote } from '../../../queries/learners/careTeamNotes';
import { idsEqual } from '../../../shared/ids/idsEqual';

export interface GuidanceDraft {
  /** Null for a new note. */
  readonly noteId: string | null;
  /** The same for every attempt to save from one open form. */
  readonly requestId: string;
  readonly title: string;
  readonly body: string;
}

export const GUIDANCE_TITLE_MAX_LENGTH = 200;
export const GUIDANCE_TEXT_MAX_LENGTH = 100_000;

export const newGuidanceDraft = (note?: CareTeamNote): GuidanceDraft => ({
  noteId: note?.id ?? null,
  requestId: generateId(),
  title: note?.title ?? '',
  body: note?.noteText ?? '',
});

export const asNewGuidance = (draft: GuidanceDraft): GuidanceDraft => ({
  ...draft,
  noteId: null,
  requestId: generateId(),
});

/** For the user; null when there is none. Something that is still missing is no problem yet. */
export function guidanceDraftProblem({ title, body }: GuidanceDraft): string | null {
  if (title.trim().length > GUIDANCE_TITLE_MAX_LENGTH) {
    return `The title can be at most ${GUIDANCE_TITLE_MAX_LENGTH} characters.`;
  }
  if (body.trim().length > GUIDANCE_TEXT_MAX_LENGTH) {
    return `The guidance can be at most ${GUIDANCE_TEXT_MAX_LENGTH.toLocaleString('en-US')} characters.`;
  }
  return null;
}

export const canSaveGuidanceDraft = (draft: GuidanceDraft): boolean =>
  draft.title.trim() !== '' && draft.body.trim() !== '' && guidanceDraftProblem(draft) === null;

export const isOwnCareTeamNote = (note: CareTeamNote, currentContactId: string | null): boolean =>
  idsEqual(note.authorContactId, currentContactId);
