/*
 * Follows an organisation's note template from its stored rows to the note tab: rows become
 * sections and fields, older system sections are upgraded, a template is loaded from a clinical
 * test database, kept in a draft and read back, and a view mode is chosen from the state of a
 * session. Flags are mocked anew before each test with two of them on, and a test that needs
 * others calls switchOn itself. Within a database test the steps build on one another, so their
 * order matters.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { setUpClinicalDb } from '../../../../tests/support/database/clinicalDb';
import { DIR_BUSINESS_UNIT_ID } from '../../../config/clinicalIds';
import { SESSION_DATA_ITEMS } from '../../../config/sessionCodes';
import { databaseService } from '../../../database/databaseService';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import type { FeatureFlag } from '../../../ground/flags/featureFlags';
import type { ConfiguredFieldRow } from '../../../queries/notes/noteTemplates';
import type { ConfiguredField, ConfiguredSection } from './configuredNoteTemplate';
import { SessionNoteTemplateService } from './SessionNoteTemplateService';
import {
  configuredSessionDataOptions,
  loadConfiguredNoteTemplate,
  loadConfiguredParticipantRoles,
} from './sessionNoteSectionConfigService';
import { carryOverSectionPrompts, templateFromDraft, templateSnapshotFields } from './templateSnapshot';
import { toConfiguredField, toConfiguredSections } from './toConfiguredSections';
import { upgradeSystemSections } from './upgradeSystemSections';
import { readIsDirClient, usesDirAssessmentNote } from './usesDirAssessmentNote';

const { interventionTechniques, participantContacts, participantRoles, skillTargetCount } =
  SESSION_DATA_ITEMS;

/**
 * Replaces the earlier choice instead of adding to it: a flag that isn't named is off, and a call
 * without arguments turns them all off.
 */
function switchOn(...flags: FeatureFlag[]) {
  vi.spyOn(featureFlagService, 'isEnabled').mockImplementation((flag) => flags.includes(flag));
}
beforeEach(() => {
  // Comes before switchOn, which would otherwise lose its mock again. It also takes back the
  // failing executeSql that one of the tests installs.
  vi.restoreAllMocks();
  // The flag for assignment by payer stays off, so resolveNoteTemplate looks templates up by
  // service type here.
  switchOn('enableBrevanNoteTemplates', 'enableAssessmentSessionNote');
});

/**
 * Nearly everything is null, so a test sees the defaults unless it overrides a column. The spaces
 * around the name show that labels are trimmed.
 */
const fieldRow = (more: Partial<ConfiguredFieldRow>): ConfiguredFieldRow => ({
  id: 'f',
  sectionId: 's',
  name: ' Mood ',
  fieldType: null,
  fieldOptions: null,
  sequence: null,
  isRequired: null,
  canDelete: null,
  canRename: null,
  dataParts: null,
  sentence: null,
  detailOptions: null,
  prompt: null,
  ...more,
});

describe('a stored field', () => {
  // A type may be stored as a number, as a text with a decimal part, or as a name in any spelling
  // of case and hyphen. An unknown code, an inherited property name and null all end as free text.
  test.each([
    ['862590003.0', 'multiSelect'],
    [862590003, 'multiSelect'],
    [' Multi-Select ', 'multiSelect'],
    ['862590099', 'freeText'],
    ['constructor', 'freeText'],
    [null, 'freeText'],
  ])('of the type %j is a %s', (fieldType, type) => {
    // The row has no sequence, so the position passed in, 3, becomes the order.
    expect(toConfiguredField(fieldRow({ fieldType }), 3)).toMatchObject({ type, order: 3, label: 'Mood' });
  });

  test('keeps what its type has use for', () => {
    // The options ' a ,, b' become 'a' and 'b', without spaces or the empty entry. Of the details
    // 'b,c' only 'b' stays, since 'c' is no option, and the prompt is dropped for a dropdown.
    const choice = { fieldType: 'dropdown', fieldOptions: ' a ,, b', detailOptions: 'b,c', prompt: 'x' };
    expect(toConfiguredField(fieldRow(choice), 0)).toEqual({
      id: 'f',
      label: 'Mood',
      type: 'dropdown',
      order: 0,
      canDelete: true,
      canRename: true,
      isRequired: false,
      options: ['a', 'b'],
      detailOptions: ['b'],
    });
    // Of the four entries one is left: the repeated code counts once, while 12 and 'word' are
    // dropped.
    const dataParts = `${participantRoles}, 12,${participantRoles},word`;
    expect(toConfiguredField(fieldRow({ fieldType: 'session data', dataParts }), 0).dataParts).toEqual([
      participantRoles,
    ]);
    // The row stores no data parts here: they are taken from the tags of the sentence, and the tag
    // with 7 is left out.
    const sentence = `{{${skillTargetCount}}} of {{7}}`;
    expect(toConfiguredField(fieldRow({ fieldType: 'composedsentence', sentence }), 0).dataParts).toEqual([
      skillTargetCount,
    ]);
  });

  test('hides its label where it is the only one, unless stated otherwise', () => {
    // Blank or missing values on purpose: the name falls back to a title, the empty system key
    // becomes null, and the first section without a sequence gets the order 1.
    const section = {
      id: 's',
      name: ' ',
      systemKey: '',
      sequence: null,
      canDelete: 0,
      canRename: null,
      canReorder: 1,
      hideFieldLabelWhenSingleField: null,
      prompt: null,
    };
    // Null leaves the choice about the label to the number of fields; 0 or 1 is a stored choice.
    const hides = (fields: ConfiguredFieldRow[], hide: number | null = null) =>
      toConfiguredSections([{ ...section, hideFieldLabelWhenSingleField: hide }], fields)[0];
    expect(hides([fieldRow({})])).toMatchObject({
      title: 'Untitled section',
      order: 1,
      systemKey: null,
      canDelete: false,
      hideFieldLabelWhenSingleField: true,
    });
    expect(hides([fieldRow({}), fieldRow({})])?.hideFieldLabelWhenSingleField).toBe(false);
    // A stored 0 wins even though the section has a single field.
    expect(hides([fieldRow({})], 0)?.hideFieldLabelWhenSingleField).toBe(false);
  });
});

describe('a system section of an older template', () => {
  const field = (more: Partial<ConfiguredField>) => ({ ...toConfiguredField(fieldRow({}), 0), ...more });
  // Can be neither deleted nor renamed, which is what marks the field that an upgrade replaces. It
  // is required, so the tests can see where that goes.
  const locked = field({ id: 'locked', canDelete: false, canRename: false, isRequired: true });
  const upgrade = (systemKey: string, ...fields: ConfiguredField[]) => {
    // The section is built without field rows, because the finished fields are put in just before
    // the upgrade.
    const [section] = toConfiguredSections(
      [
        {
          id: 's',
          name: '',
          systemKey,
          sequence: 1,
          canDelete: 1,
          canRename: 1,
          canReorder: 1,
          hideFieldLabelWhenSingleField: 1,
          prompt: null,
        },
      ],
      [],
    );
    return upgradeSystemSections([{ ...(section as ConfiguredSection), fields }])[0]?.fields;
  };

  test('shows its session data in the place of the locked field', () => {
    // The field keeps its id and stays required, but now shows session data and is no longer
    // locked.
    expect(upgrade('participants', locked)).toEqual([
      { ...locked, type: 'sessionData', canDelete: true, canRename: true, dataParts: [participantRoles] },
    ]);
    const contacts = field({ id: 'contacts', type: 'sessionData', dataParts: [participantContacts] });
    // Another field already shows session data, so the locked one goes and hands on its being
    // required: contacts had false before.
    expect(upgrade('participants', locked, contacts)).toEqual([{ ...contacts, isRequired: true }]);
    // This section loses its locked field without a replacement, whereas a section with an unknown
    // key is left as it is.
    expect(upgrade('sessionInsights', locked)).toEqual([]);
    expect(upgrade('anything else', locked)).toEqual([locked]);
  });
});

describe('the template of a session', () => {
  const clinical = setUpClinicalDb();
  const direct = () =>
    ({ encounterAssignmentId: clinical.id('session-ready'), templateType: 'directTreatment' }) as const;
  const load = () => loadConfiguredNoteTemplate('DirectTreatment', direct());

  test('is read with its sections and fields', async () => {
    const template = await load();
    expect(template?.sections.map(({ title, fields }) => [title, fields.length])).toEqual([
      ['Participants', 1],
      ['Techniques', 1],
      ['Summary', 8],
    ]);
    expect(template?.sections[1]?.fields[0]?.dataParts).toEqual([interventionTechniques]);
    // Both ways to the roles have to agree: reading them from loaded sections, and loading the
    // template just for them.
    expect(configuredSessionDataOptions(template?.sections, participantRoles)).toEqual(
      await loadConfiguredParticipantRoles('DirectTreatment', direct()),
    );
    expect(await loadConfiguredParticipantRoles('DirectTreatment', direct())).toEqual([
      'Client',
      'Parent',
      'Teacher',
    ]);
    // A service without a template gives null here, whereas getTemplateType throws for the same 5.
    expect(await loadConfiguredNoteTemplate(5, direct())).toBeNull();
    switchOn();
    expect(await load()).toBeNull();
  });

  test('is none while its fields can not be read', async () => {
    // Taken before the spy is set, so that the other queries reach the real method and not the
    // mock again.
    const read = databaseService.executeSql;
    // Only the query for fields fails, after template and sections were read. The result has to be
    // null, not a template whose sections are empty.
    vi.spyOn(databaseService, 'executeSql').mockImplementation((sql, params) =>
      sql.includes('FROM kvt_sectionfield') ? Promise.reject(new Error('timed out')) : read(sql, params),
    );
    expect(await load()).toBeNull();
  });

  test('is kept in the draft of its note, with the prompts of today', async () => {
    const template = await load();
    // Goes through JSON so that the snapshot is checked as plain data, the way it looks once
    // written out and parsed again.
    const draft = JSON.parse(
      JSON.stringify({ templateType: 'directTreatment', ...templateSnapshotFields(template) }),
    );
    expect(templateFromDraft(draft, 'directTreatment')).toEqual(template);
    expect(templateFromDraft(draft, 'supervision')).toBeNull();
    // A single text among the numeric codes makes the whole snapshot unreadable, not just its
    // field.
    draft.templateSections[0].fields[0].dataParts = ['a text'];
    expect(templateFromDraft(draft, 'directTreatment')).toBeNull();

    if (!template) throw new Error('The template is missing');
    // Without an argument no prompt is written, and the sections stay as they were loaded.
    const withPrompt = (prompt?: string) => ({
      ...template,
      sections: template.sections.map((section) => ({ ...section, ...(prompt && { prompt }) })),
    });
    expect(carryOverSectionPrompts(withPrompt('older'), withPrompt('newer'))).toEqual(withPrompt('newer'));
    // A prompt that is no longer configured disappears from the draft's template too.
    expect(carryOverSectionPrompts(withPrompt('older'), template)).toEqual(template);
    const another = { ...template, templateId: 'another' };
    // Prompts are carried over only between copies of the same template, so another id leaves the
    // older ones in place.
    expect(carryOverSectionPrompts(withPrompt('older'), another)).toEqual(withPrompt('older'));
  });

  test('outweighs the plain assessment note of developmental programmes', async () => {
    const session = {
      encounterAssignmentId: clinical.id('session-ready'),
      encounterClass: null,
      serviceType: 'InitialAssessment',
    };
    // The last argument hands over the draft through a function; by default there is none.
    const uses = (serviceType = 'InitialAssessment', draft: object | null = null) =>
      usesDirAssessmentNote({ ...session, serviceType }, true, async () => draft as never);
    expect(await readIsDirClient(session.encounterAssignmentId)).toBe(false);
    // The answer of readIsDirClient follows the unit that owns the authorization, so this update
    // alone turns it from false to true.
    await clinical.rows('UPDATE kvtemr_authorization SET owningbusinessunit_id = ?', DIR_BUSINESS_UNIT_ID);
    expect(await readIsDirClient(session.encounterAssignmentId)).toBe(true);
    // An unknown service gives false and doesn't throw.
    expect([await uses(), await uses('DirectTreatment'), await uses('no such service')]).toEqual([
      true,
      false,
      false,
    ]);
    // A draft that already holds a template of the assessment kind keeps it, even though the
    // database has none for that service yet.
    const pinned = { templateType: 'assessment', ...templateSnapshotFields(await load()) };
    expect(await uses('InitialAssessment', pinned)).toBe(false);
    // From here on the service has a configured template, so the plain note gives way without any
    // draft.
    await clinical.put('kvt_templateservicetype', {
      id: 'assessments',
      kvt_template_id: clinical.id('template'),
      kvt_servicetype: '862590000',
    });
    expect(await uses()).toBe(false);
    const type = SessionNoteTemplateService.getSessionTemplateType;
    // The plain note replaces assessments only; family training keeps its kind with the same
    // argument.
    expect([type(null, 'InitialAssessment', true), type(null, 'FamilyTraining', true)]).toEqual([
      'noTemplate',
      'familyTraining',
    ]);
  });
});

describe('the note tab', () => {
  const treatment = { hasNarrative: false, hasData: false, templateType: 'directTreatment' } as const;
  const supervision = { ...treatment, templateType: 'supervision' } as const;
  // Can be taken off its object because getViewMode doesn't use "this".
  const view = SessionNoteTemplateService.getViewMode;

  // The modes are worked out while the table is built, before any beforeEach has run. That works
  // because getViewMode depends on its arguments alone and asks no flag. Where isOwner is left
  // out, the session counts as the user's own.
  test.each([
    ['shows no canceled note', view('canceled', { ...treatment, hasData: true }), 'canceled'],
    ['waits for data', view('scheduled', { ...treatment, isDayReached: true }), 'empty'],
    ['offers the form once there are data', view('scheduled', { ...treatment, hasData: true }), 'noteForm'],
    ['waits for the end of a treatment', view('in-progress', { ...treatment, hasData: true }), 'empty'],
    [
      'doesn’t wait for the end of a supervision',
      view('in-progress', { ...supervision, isDayReached: true }),
      'noteForm',
    ],
    [
      'waits for the day of a supervision',
      view('submitted', { ...supervision, hasNarrative: true }),
      'empty',
    ],
    [
      'has nothing to show of a treatment without a note',
      view('submitted', { ...treatment, hasData: true }),
      'empty',
    ],
    [
      'shows a submitted note',
      view('submitted', { ...treatment, hasData: true, hasNarrative: true }),
      'readOnly',
    ],
    [
      'shows the own note',
      view('incomplete', { ...treatment, hasData: true, hasNarrative: true }),
      'narrativeView',
    ],
    [
      'keeps others from writing a treatment',
      view('incomplete', { ...treatment, hasData: true, isOwner: false }),
      'empty',
    ],
    [
      'shows others a plain note',
      view('incomplete', { hasData: true, hasNarrative: false, isOwner: false }),
      'readOnly',
    ],
  ])('%s', (_case, mode, expected) => {
    expect(mode).toBe(expected);
  });
});
