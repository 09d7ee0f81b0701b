// The note template that the organisation configured for a session. Where there is none, or it can't be read, the note
// screens use their built-in form.
import { SESSION_DATA_ITEMS } from '../../../config/sessionCodes';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { logger } from '../../../ground/logger/logger';
import { loadConfiguredFields, loadConfiguredSections } from '../../../queries/notes/noteTemplates';
import type { StoredOption } from '../../../shared/text/optionLabels';
import { isBuildSkippedConfigOwed } from '../../sync/initial/buildSkippedTables';
import type { ConfiguredNoteTemplate, ConfiguredSection } from './configuredNoteTemplate';
import { type NoteTemplateContext, resolveNoteTemplate } from './resolveNoteTemplate';
import { toConfiguredSections } from './toConfiguredSections';
import { upgradeSystemSections } from './upgradeSystemSections';

const log = logger.child('sessionNoteSectionConfigService');

/**
 * Kept for the whole module and not reset here, so repeated loading logs the pending download
 * once.
 */
let isDownloadReported = false;

/**
 * Null stands for every way of having no template: flag off, download pending, none assigned, no
 * sections, or a failed read. Callers can't tell these apart. Sections are read before fields
 * because their ids select the fields.
 */
export async function loadConfiguredNoteTemplate(
  serviceType: StoredOption,
  context: NoteTemplateContext,
): Promise<ConfiguredNoteTemplate | null> {
  if (!featureFlagService.isEnabled('enableBrevanNoteTemplates')) return null;
  try {
    // Asked before the template is looked up, since tables that are still being filled could yield
    // none or only part of one.
    if (await isBuildSkippedConfigOwed()) {
      reportDownload();
      return null;
    }
    const template = await resolveNoteTemplate(serviceType, context);
    const sections = template ? await loadConfiguredSections(template.id) : [];
    // A template without sections counts as none, so that the built-in form appears instead of an
    // empty note.
    if (!template || sections.length === 0) return null;
    // One query fetches the fields of all sections together.
    const fields = await loadConfiguredFields(sections.map(({ id }) => id));
    return {
      templateId: template.id,
      templateRevision: template.publishedOn,
      sections: upgradeSystemSections(toConfiguredSections(sections, fields)),
    };
  } catch (error) {
    // A failure at any step drops the whole template, so no note is begun with half of its fields.
    log.warn('Failed to load configured session-note sections', error);
    return null;
  }
}

function reportDownload(): void {
  if (isDownloadReported) return;
  isDownloadReported = true;
  log.note('template configuration still downloading — no template until it lands');
}

// --- What a template offers -------------------------------------------------------------------------

/** Of the first field that shows the data item and has options. */
export function configuredSessionDataOptions(
  sections: readonly ConfiguredSection[] | null | undefined,
  code: number,
): readonly string[] | null {
  // Sections and fields keep their given order, which decides which field is the first.
  const fields = (sections ?? []).flatMap((section) => section.fields);
  // A field that shows the item without options is passed over, so a later one with options can
  // still answer.
  const field = fields.find(
    ({ type, dataParts, options }) => type === 'sessionData' && dataParts?.includes(code) && options?.length,
  );
  // Null when no field fits; an empty list is not returned.
  return field?.options ?? null;
}

/** For callers outside this program. */
export const loadConfiguredParticipantRoles = async (
  serviceType: StoredOption,
  context: NoteTemplateContext,
): Promise<readonly string[] | null> =>
  configuredSessionDataOptions(
    (await loadConfiguredNoteTemplate(serviceType, context))?.sections,
    SESSION_DATA_ITEMS.participantRoles,
  );

/** For callers outside this program. */
export const loadConfiguredSummaryChecklist = async (
  serviceType: StoredOption,
  context: NoteTemplateContext,
): Promise<readonly string[] | null> =>
  configuredSessionDataOptions(
    (await loadConfiguredNoteTemplate(serviceType, context))?.sections,
    SESSION_DATA_ITEMS.sessionSummaryChecklist,
  );

/**
 * Looks at the data parts whatever the type of the field, so a composed sentence that names the
 * contacts counts as well. configuredSessionDataOptions is stricter and wants a sessionData field.
 * Without sections the answer is false.
 */
export function sectionsCollectParticipantContacts(
  sections: readonly ConfiguredSection[] | null | undefined,
): boolean {
  return (sections ?? []).some(({ fields }) =>
    fields.some(({ dataParts }) => dataParts?.includes(SESSION_DATA_ITEMS.participantContacts)),
  );
}

/** For callers outside this program. */
export const templateCollectsParticipantContacts = async (
  serviceType: StoredOption,
  context: NoteTemplateContext,
): Promise<boolean> =>
  sectionsCollectParticipantContacts((await loadConfiguredNoteTemplate(serviceType, context))?.sections);
