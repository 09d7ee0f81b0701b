// Fields and sections of a configured session note, as plain as they come; a test names what matters to it.
import type {
  ConfiguredField,
  ConfiguredSection,
} from '../../../src/services/notes/template/configuredNoteTemplate';

export const noteField = (id: string, more: Partial<ConfiguredField> = {}): ConfiguredField => ({
  id,
  label: id,
  type: 'longText',
  order: 1,
  canDelete: true,
  canRename: true,
  isRequired: false,
  ...more,
});

export const noteSection = (
  title: string,
  fields: readonly ConfiguredField[],
  more: Partial<ConfiguredSection> = {},
): ConfiguredSection => ({
  id: title,
  title,
  order: 1,
  systemKey: null,
  canDelete: true,
  canRename: true,
  canReorder: true,
  hideFieldLabelWhenSingleField: false,
  fields,
  ...more,
});
