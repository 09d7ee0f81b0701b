/*
 * Checks against a test database how a session's note is saved, merged and signed, how the names
 * of people present wait for their concept, and which template a session gets. The tests write
 * through the functions under test or put rows in directly, then compare what is stored or
 * returned. Nearly all work on one seeded session and share the clinical helper, which is reset
 * before each test. Where calls are awaited one after another, their order is part of what is
 * tested.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { databaseService } from '../../database/databaseService';
import { mergeNoteTexts } from '../../shared/observations/mergeNoteTexts';
import { getObservationDataForEncounters } from '../sessions/sessionDataState';
import {
  loadAssignedTemplate,
  loadConfiguredFields,
  loadConfiguredSections,
  loadConfiguredTemplate,
} from './noteTemplates';
import {
  flushPendingOtherIndividualsPresent,
  keptOtherIndividualsPresent,
  saveOtherIndividualsPresentObservation,
  saveSessionNarrativeObservation,
} from './sessionNotes';
import { createSignedSessionNoteSnapshot, getSignedSessionNoteSnapshot } from './signedNoteSnapshots';

const clinical = setUpClinicalDb();
beforeEach(async () => {
  // Comes first because the last test leaves databaseService.executeSql rejecting, and the
  // clean-up shouldn't run into that.
  vi.restoreAllMocks();
  await clinical.reset();
  // Names that are waiting and signed snapshots must not pass from one test to the next. As the
  // first snapshot of a session is the one that stays, a leftover would hide the one that a test
  // creates.
  await clinical.rows('DELETE FROM AppLocalVariable');
  await clinical.rows('DELETE FROM session_note_signed_snapshot');
});

const TRAIL_LINE = '[Excluded from analysis] drill — Ana Ruiz on 2026-03-02T10:00:00.000Z';
const session = () => clinical.id('session-today-1300');
/**
 * Not limited to a kind of observation, so a second row of any sort for the session makes the
 * comparisons with a single row fail.
 */
const notes = () =>
  clinical.rows<{ text: string; json: string | null }>(
    'SELECT kvtemr_valuetext AS text, kvt_valuejson AS json FROM msemr_observation WHERE kvt_encounterservice_id = ?',
    session(),
  );

describe('the narrative of a session', () => {
  const save = (text: string, json?: string) =>
    saveSessionNarrativeObservation(session(), text, null, clinical.id('clinician'), json);

  it('is one row, however many saves come at once', async () => {
    // Three saves without waiting in between. Only the one that creates the row answers true;
    // false doesn't mean that the words were lost, as the last text and its JSON are what the row
    // holds.
    expect(await Promise.all([save('First'), save('Second'), save('Second', '{}')])).toEqual([
      true,
      false,
      false,
    ]);
    expect(await notes()).toEqual([{ text: 'Second', json: '{}' }]);
    // Emptied so that only the next save can fill it. Saving what is already stored must queue
    // nothing.
    await clinical.clearQueue();
    await save('Second', '{}');
    expect(await clinical.queued()).toEqual([]);
  });

  it('loses nothing behind a line that reads like the trail of an exclusion, when two devices change it', async () => {
    await save(`Good day\n${TRAIL_LINE}\nCalm\n[seen-by:u]`);
    const [stored] = await notes();
    // The first and third texts are equal, so the only change is the line "Late" in the second,
    // and the result has to be that text. "Calm" and "Late" stand behind lines that look like a
    // trail and must survive. Such lines carry a leading space in the result.
    const merged = mergeNoteTexts(`${stored?.text} here`, `${stored?.text}\nLate`, `${stored?.text} here`);
    expect(merged).toBe(`Good day\n ${TRAIL_LINE}\nCalm\n [seen-by:u]\nLate`);
  });

  it('is the same row on every device that writes the first one', async () => {
    const rowIds = async () => {
      await save('First');
      return clinical.rows('SELECT id FROM msemr_observation WHERE kvt_encounterservice_id = ?', session());
    };
    const here = await rowIds();
    // The reset plays the part of a second device that knows nothing of the first. A random id
    // would differ there, and the two devices would end up with two rows.
    await clinical.reset();
    expect(await rowIds()).toEqual(here);
  });

  it('is signed as it is shown, also when older devices have written two', async () => {
    for (const id of ['a', 'b']) {
      // Put in directly, because the save function keeps to one row and couldn't produce this
      // state.
      await clinical.put('msemr_observation', {
        id,
        kvt_encounterservice_id: session(),
        msemr_code_id: OBSERVATION_CODE_IDS.SessionNarrative,
        kvtemr_valuetext: `Note ${id}`,
      });
    }
    await createSignedSessionNoteSnapshot(session(), '2026-03-02 10:00:00');
    const shown = (await getObservationDataForEncounters([session()])).get(session());
    // Doesn't lay down which of the two notes wins, only that the signed one and the displayed one
    // are the same.
    expect((await getSignedSessionNoteSnapshot(session()))?.narrativeText).toBe(shown?.narrativeText);
  });

  it('is kept as it was first signed', async () => {
    await save('Signed text', '{"outline":1}');
    const template = { templateId: 'template', templateRevision: null };
    await createSignedSessionNoteSnapshot(session(), '2026-03-02 10:00:00', template);
    await save('Changed afterwards');
    // The second signing has a later date and a changed text, yet neither shows up below: the
    // text, the JSON and the time are all those of the first.
    await createSignedSessionNoteSnapshot(session(), '2026-03-03 10:00:00');
    expect(await getSignedSessionNoteSnapshot(session())).toEqual({
      assignmentId: session(),
      narrativeText: 'Signed text',
      narrativeJson: '{"outline":1}',
      signedAt: '2026-03-02 10:00:00',
      signedByName: 'Ada Moss',
      locationName: expect.any(String),
      locationStreet: expect.any(String),
      locationCity: expect.any(String),
      locationState: expect.any(String),
      locationZip: expect.any(String),
      startLatitude: null,
      startLongitude: null,
      endLatitude: null,
      endLongitude: null,
    });
    expect(await getSignedSessionNoteSnapshot('gone')).toBeNull();
  });
});

it('keeps the names of people present until their concept has arrived', async () => {
  const save = (...names: string[]) =>
    saveOtherIndividualsPresentObservation(session(), names, null, clinical.id('clinician'));
  // Without this concept the observation can't be written, so the save answers false and the names
  // are kept. The flush then has nothing it can deliver and counts 0.
  await clinical.rows("DELETE FROM msemr_codeableconcept WHERE msemr_code = 'Other-Individuals-Present'");
  expect(await save('Ann', 'Bob')).toBe(false);
  expect(await flushPendingOtherIndividualsPresent()).toBe(0);
  // Names waiting for a session that doesn't exist. The flush counts only the one it wrote, hence
  // 1 and not 2, but it clears this entry too, as the empty list further down shows.
  await databaseService.setLocalVariable('OtherIndividualsPresentPending:gone', '{"names":["Cy"]}');
  await clinical.put('msemr_codeableconcept', { id: 'present', msemr_code: 'Other-Individuals-Present' });
  expect(await flushPendingOtherIndividualsPresent()).toBe(1);
  expect(await notes()).toEqual([{ text: '[{"name":"Ann"},{"name":"Bob"}]', json: null }]);
  expect(await keptOtherIndividualsPresent()).toEqual([]);
  // The array evaluates its saves in order. The same names again change nothing and give false; an
  // empty list is a change and gives true. The row stays and then holds "[]".
  expect([await save('Ann', 'Bob'), await save()]).toEqual([false, true]);
  expect((await notes())[0]?.text).toBe('[]');
});

describe('the note template of a session', () => {
  // The values are spread last, so a test can replace the active state, as the one for sections
  // does.
  const put = (table: string, id: string, values: Record<string, string | number | null>) =>
    clinical.put(table, { id, statecode: 'Active', ...values });

  beforeEach(async () => {
    // Leaves the three templates below as the only candidates; a seeded one with a later
    // publishing date would otherwise win.
    for (const table of ['kvt_sessionnotetemplate', 'kvt_templateservicetype', 'kvt_templateassignment']) {
      await clinical.rows(`DELETE FROM ${table}`);
    }
    for (const [id, publishedOn] of [
      ['older', '2026-01-01'],
      ['newer', '2026-02-01'],
      ['draft', null],
    ] as const) {
      // The codes are stored with ".0" on purpose, while the tests ask with plain numbers, so both
      // matches depend on isCodeSql accepting that form.
      await put('kvt_sessionnotetemplate', id, {
        kvt_publishedon: publishedOn,
        kvt_templatetype: '862590000.0',
      });
      await put('kvt_templateservicetype', id, { kvt_template_id: id, kvt_servicetype: '862590002.0' });
    }
  });

  it('is the newest that is published for the kind of service', async () => {
    expect((await loadConfiguredTemplate(862590002))?.id).toBe('newer');
    expect(await loadConfiguredTemplate(862590003)).toBeNull();
  });

  it('is the one of the payer before the one for everybody', async () => {
    // Takes the procedure and the payer from the seeded benefit and plan, so that the assignments
    // made below fit the session.
    const [benefit] = await clinical.rows<{ procedureId: string; payerId: string; serviceId: string }>(
      `SELECT kvt_procedurecode_id AS procedureId, kvt_service_id AS serviceId,
         (SELECT kvtemr_ownedby_id FROM kvtemr_insuranceplan WHERE id = ?) AS payerId
       FROM kvt_insuranceplanbenefit WHERE id = ?`,
      clinical.id('plan'),
      clinical.id('benefit-direct'),
    );
    // The row id is made of the template and the payer, so the general assignment and the one for
    // another payer are two rows.
    const assign = (template: string, payerId: string | null, serviceId: string | null = null) =>
      put('kvt_templateassignment', `${template}-${payerId}`, {
        kvt_template_id: template,
        kvt_procedurecode_id: benefit?.procedureId ?? null,
        kvt_payer_id: payerId,
        kvt_healthcareservice_id: serviceId,
      });
    await assign('newer', null);
    await assign('newer', 'somebody else');
    expect((await loadAssignedTemplate(session(), 862590000, true))?.id).toBe('newer');
    // Fits the payer but names a service that isn't the session's. When the service counts, it
    // drops out and the general "newer" remains; when it doesn't, the payer's own "older" comes
    // first.
    await assign('older', benefit?.payerId ?? null, 'another service');
    expect((await loadAssignedTemplate(session(), 862590000, true))?.id).toBe('newer');
    expect((await loadAssignedTemplate(session(), 862590000, false))?.id).toBe('older');
    // All three templates have the type 862590000, so another type finds none although the
    // assignments fit.
    expect(await loadAssignedTemplate(session(), 862590001, false)).toBeNull();
  });

  it('has its active sections and fields in order', async () => {
    // "b" is written before "a", so the expected order can only come from the sequence or the id
    // and not from the order of writing. "c" is inactive and must be absent from both lists.
    for (const [id, sequence, statecode] of [
      ['b', 2, 'Active'],
      ['a', 1, 'Active'],
      ['c', 3, 'Inactive'],
    ] as const) {
      await put('kvt_section', id, { kvt_regarding_id: 'newer', kvt_sequence: sequence, statecode });
      await put('kvt_sectionfield', id, { kvt_section_id: 'a', kvt_sequence: sequence, statecode });
    }
    expect((await loadConfiguredSections('newer')).map(({ id, prompt }) => [id, prompt])).toEqual([
      ['a', null],
      ['b', null],
    ]);
    expect((await loadConfiguredFields(['a'])).map(({ id }) => id)).toEqual(['a', 'b']);
    // From here on each read fails. loadConfiguredFields has to pass that on, where
    // loadConfiguredSections would return an empty list.
    vi.spyOn(databaseService, 'executeSql').mockRejectedValue(new Error('closed'));
    await expect(loadConfiguredFields(['a'])).rejects.toThrow('closed');
  });
});
