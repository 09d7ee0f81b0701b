// The template that a note was begun with stays in its draft, so that a template changed meanwhile doesn't tear the note
// apart.

import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { isFields } from '../../../shared/text/parseJson';
import type { SessionNoteDraft } from '../drafts/sessionNoteDrafts';
import type { ConfiguredNoteTemplate, ConfiguredSection } from './configuredNoteTemplate';
import type { NoteTemplateType } from './noteTemplateType';
import { isConfigurableTemplateType } from './resolveNoteTemplate';
import { upgradeSystemSections } from './upgradeSystemSections';

/** What a draft keeps of its template. */
export function templateSnapshotFields(
  template: ConfiguredNoteTemplate | null,
): Pick<SessionNoteDraft, 'templateId' | 'templateRevision' | 'templateSections'> {
  // Spread into a draft, an empty object adds no key, and it removes none either.
  if (!template) return {};
  const { templateId, templateRevision, sections } = template;
  // A revision of null is left out; templateFromDraft puts the null back, so a template comes out
  // of its draft unchanged.
  return { templateId, ...(templateRevision && { templateRevision }), templateSections: sections };
}

/** Null when the draft was written for another kind of note, or keeps no template that can be read. */
export function templateFromDraft(
  draft: SessionNoteDraft | null,
  templateType: NoteTemplateType,
): ConfiguredNoteTemplate | null {
  if (!featureFlagService.isEnabled('enableBrevanNoteTemplates')) return null;
  // A missing draft fails here as well, since its undefined type equals no kind. "noTemplate" has
  // no code and so can't have a snapshot.
  if (!isConfigurableTemplateType(templateType) || draft?.templateType !== templateType) return null;
  const { templateId, templateRevision = null, templateSections } = draft;
  // One malformed section or field rejects the whole snapshot.
  if (!templateId || !isSectionList(templateSections)) return null;
  // Upgraded on every read, because a draft may hold sections in their older shape. Sections
  // already upgraded have to pass through unchanged.
  return { templateId, templateRevision, sections: upgradeSystemSections(templateSections) };
}

/** The draft's template with the prompts as they are configured now. */
export function carryOverSectionPrompts(
  template: ConfiguredNoteTemplate,
  current: ConfiguredNoteTemplate | null,
): ConfiguredNoteTemplate {
  // Also true when there is no current template: the draft then keeps the prompts it has.
  if (current?.templateId !== template.templateId) return template;
  // Sections and fields get separate maps, so an id that occurs in both can't mix up their
  // prompts.
  const sectionPrompts = promptsById(current.sections);
  const fieldPrompts = promptsById(current.sections.flatMap(({ fields }) => fields));
  const sections = template.sections.map((section) => ({
    ...withPrompt(section, sectionPrompts),
    fields: section.fields.map((field) => withPrompt(field, fieldPrompts)),
  }));
  // Only prompts are exchanged. Titles, fields and their order stay as the note was begun, even if
  // the configuration has moved on.
  return { ...template, sections };
}

interface Prompted {
  readonly id: string;
  readonly prompt?: string;
}

/**
 * An item without a prompt is stored as undefined, which reads the same as an id that isn't there.
 */
const promptsById = (items: readonly Prompted[]): ReadonlyMap<string, string | undefined> =>
  new Map(items.map(({ id, prompt }) => [id, prompt]));

/**
 * Takes the old prompt off first, so one that is now missing or empty leaves no trace: 'older'
 * with nothing configured today gives an item without the key.
 */
function withPrompt<Item extends Prompted>(
  { prompt: _older, ...item }: Item,
  prompts: ReadonlyMap<string, string | undefined>,
): Omit<Item, 'prompt'> & { readonly prompt?: string } {
  const prompt = prompts.get(item.id);
  return prompt ? { ...item, prompt } : item;
}

// --- What a stored template must look like ---------------------------------------------------------

function isSectionList(stored: unknown): stored is ConfiguredSection[] {
  // The stored value comes from a draft and may have any shape, so each level is checked before
  // its parts are read.
  return isListOf(stored, (section) => {
    if (!isFields(section)) return false;
    const hasTexts = isText(section.id) && isText(section.title) && isOptional(section.prompt, isText);
    return hasTexts && isListOf(section.fields, isField);
  });
}

/**
 * Lists and texts that may be missing are checked only when present. Data parts have to be numbers
 * throughout: ['a text'] fails.
 */
function isField(field: unknown): boolean {
  return (
    isFields(field) &&
    isText(field.id) &&
    isText(field.label) &&
    [field.options, field.detailOptions].every((list) => isOptional(list, isTextList)) &&
    isOptional(field.dataParts, (list) => isListOf(list, (code) => typeof code === 'number')) &&
    [field.sentence, field.prompt].every((text) => isOptional(text, isText))
  );
}

const isText = (value: unknown): boolean => typeof value === 'string';
/**
 * An empty list passes, so a section without fields is valid.
 */
const isListOf = (value: unknown, isItem: (item: unknown) => boolean): boolean =>
  Array.isArray(value) && value.every(isItem);
const isTextList = (value: unknown): boolean => isListOf(value, isText);
/**
 * Only undefined counts as left out. A null is handed to the check and fails there, so a prompt of
 * null would reject the template.
 */
const isOptional = (value: unknown, isValid: (value: unknown) => boolean): boolean =>
  value === undefined || isValid(value);
