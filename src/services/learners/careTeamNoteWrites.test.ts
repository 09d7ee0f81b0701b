/*
 * Runs the three note writes against a local test database while the methods of the API client are
 * replaced by prepared answers or refusals. Each test then looks at two sides: what was sent or
 * thrown, and which notes the device holds afterwards. Before each test the database is reset to a
 * single known note, so that whole lists can be compared. Mocks and the active account are put
 * back after each test, because one test switches the account in the middle of a request.
 */
import { AxiosError, type AxiosResponse } from 'axios';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import * as brevanApi from '../../ground/environment/brevanApi';
import { setActiveAccount } from '../../ground/environment/environments';
import { listCareTeamNotes, upsertLocalCareTeamNote } from '../../queries/learners/careTeamNotes';
import { apiClient } from '../api/apiClient';
import { createCareTeamNote, deleteCareTeamNote, updateCareTeamNote } from './careTeamNoteWrites';

const clinical = setUpClinicalDb();
const ORGANIZATION = 'https://north.practice.example';

beforeEach(async () => {
  vi.spyOn(brevanApi, 'getBrevanPullOrgId').mockReturnValue(ORGANIZATION);
  await clinical.reset();
  // Clears the notes that the reset may leave, so that the one stored next is the only one.
  await clinical.rows('DELETE FROM annotation');
  await upsertLocalCareTeamNote({
    id: 'known',
    patientId: clinical.id('mia'),
    title: 'Mornings',
    noteText: 'Give a warning before changes.',
    authorContactId: clinical.id('supervisor'),
  });
});
afterEach(() => {
  vi.restoreAllMocks();
  setActiveAccount('production', 'production~clinician');
});

const localTexts = async () => (await listCareTeamNotes(clinical.id('mia'))).map(({ noteText }) => noteText);

const answers = (method: 'post' | 'put' | 'delete', data: unknown) =>
  vi.spyOn(apiClient, method).mockResolvedValue({ data });

/**
 * Without a status the error carries no response, as when the server can't be reached.
 */
const refuses = (method: 'post' | 'put' | 'delete', status?: number) =>
  vi
    .spyOn(apiClient, method)
    .mockRejectedValue(
      new AxiosError(
        'refused',
        undefined,
        undefined,
        undefined,
        status ? ({ status } as AxiosResponse) : undefined,
      ),
    );

describe('a saved note', () => {
  it('is sent trimmed in the name of the organization and kept on the device without a queued change', async () => {
    // The answer has no title and no patient. A missing title doesn't count as a difference, so no
    // PUT follows, and the patient is taken from the call. The time 10:00+01:00 is expected back
    // as 09:00 UTC.
    const post = answers('post', {
      id: 'new',
      noteText: 'Offer a choice.',
      createdOn: '2026-01-02T10:00:00+01:00',
    });
    const note = await createCareTeamNote(clinical.id('mia'), 'request', ' Choices ', 'Offer a choice. ');
    expect(note).toMatchObject({ patientId: clinical.id('mia'), createdOn: '2026-01-02T09:00:00.000Z' });
    expect(post).toHaveBeenCalledWith(
      `/api/v1/pull/patients/${clinical.id('mia')}/care-team-notes`,
      { requestId: 'request', noteText: 'Offer a choice.', title: 'Choices' },
      { brevanOrgId: ORGANIZATION },
    );
    expect(await localTexts()).toContain('Offer a choice.');
    expect(await clinical.queued()).toEqual([]);
  });

  // Every POST here is answered with the first text, as a server does that knows the request id
  // already.
  it('holds what was changed after an attempt whose answer was lost', async () => {
    answers('post', { id: 'first', noteText: 'Offer a choice.', title: 'Choices' });
    const put = answers('put', { id: 'first', noteText: 'Offer two choices.', title: 'Choices' });
    const save = (text: string) => createCareTeamNote(clinical.id('mia'), 'request', 'Choices', text);
    // The double space is on purpose: texts that differ only in white space count as the same, so
    // nothing is sent after the POST.
    await save('Offer a  choice.');
    expect(put).not.toHaveBeenCalled();
    // Now the words differ from the answer, so the note "first" is updated with the new text. The
    // result is the answer to the PUT, not that to the POST.
    expect(await save('Offer two choices.')).toMatchObject({ id: 'first', noteText: 'Offer two choices.' });
    expect(put.mock.lastCall?.[1]).toEqual({ noteText: 'Offer two choices.', title: 'Choices' });
    expect(await localTexts()).toContain('Offer two choices.');
  });

  it('never reaches the database of an account that was opened meanwhile', async () => {
    // The account changes while the request is under way, after the write has noted which one was
    // open. The note must then stay out of the local database, although the call itself succeeds.
    vi.spyOn(apiClient, 'post').mockImplementation(async () => {
      setActiveAccount('production', 'production~somebody-else');
      return { data: { id: 'new', noteText: 'Of another person' } };
    });
    await createCareTeamNote(clinical.id('mia'), 'request', 'Title', 'Of another person');
    expect(await localTexts()).toEqual(['Give a warning before changes.']);
  });

  it('takes the place of the old one also when the server writes ids in capitals', async () => {
    // Were the ids stored as answered, a second note could appear beside "known", or the note
    // could miss its learner. One text in the list shows that the old row was replaced.
    answers('put', { id: 'KNOWN', patientId: clinical.id('mia').toUpperCase(), noteText: 'Text' });
    await updateCareTeamNote(clinical.id('mia'), 'known', 'Mornings', 'Text');
    expect(await localTexts()).toEqual(['Text']);
  });

  it('names its author also when the server writes ids in capitals', async () => {
    // The write passes the author id on as the server spelled it; the name and roles must be found
    // all the same.
    const authorContactId = clinical.id('clinician').toUpperCase();
    answers('post', { id: 'new', noteText: 'Offer a choice.', authorContactId });
    await createCareTeamNote(clinical.id('mia'), 'request', '', 'Offer a choice.');
    expect(await listCareTeamNotes(clinical.id('mia'))).toContainEqual(
      expect.objectContaining({ id: 'new', authorName: 'Ada Moss', authorRoles: ['RBT'] }),
    );
  });

  it('counts as failed when the answer carries no note', async () => {
    // An id without a text is refused before anything is stored, so the old note stays as it was.
    answers('put', { id: 'known' });
    await expect(updateCareTeamNote(clinical.id('mia'), 'known', 'Mornings', 'Text')).rejects.toMatchObject({
      reason: 'failed',
    });
    expect(await localTexts()).toEqual(['Give a warning before changes.']);
  });
});

describe('a refused write', () => {
  // These are the reasons for a create. A 404 means something else for a delete, as the next test
  // shows.
  it.each([
    [undefined, 'unreachable'],
    [400, 'invalid'],
    [403, 'notAuthor'],
    [404, 'offTeam'],
    [501, 'unavailable'],
    [500, 'failed'],
  ])('with status %s tells why', async (status, reason) => {
    refuses('post', status);
    await expect(createCareTeamNote('mia', 'request', 'Title', 'Text')).rejects.toMatchObject({ reason });
  });

  it('removes a note from the device that the server no longer has', async () => {
    // The delete still rejects, so that the caller learns of it, but the local row is gone by
    // then.
    refuses('delete', 404);
    await expect(deleteCareTeamNote(clinical.id('mia'), 'known')).rejects.toMatchObject({ reason: 'gone' });
    expect(await localTexts()).toEqual([]);
  });

  it('is not even sent without an organization', async () => {
    // The organization is looked up before the request is made, so the prepared POST must stay
    // unused.
    vi.spyOn(brevanApi, 'getBrevanPullOrgId').mockReturnValue(undefined);
    const post = answers('post', {});
    await expect(createCareTeamNote('mia', 'request', 'Title', 'Text')).rejects.toMatchObject({
      reason: 'failed',
    });
    expect(post).not.toHaveBeenCalled();
  });
});
