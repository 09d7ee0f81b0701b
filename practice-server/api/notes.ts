// Notes: the printed note of a session, its saved versions, the notes of a care team, and the
// history of merged conflicts that devices hand in.

import { randomUUID } from 'node:crypto';
import { html } from 'hono/html';
import type { PracticeWorld } from '../PracticeWorld';
import { isSubmitted, learnerOf, NARRATIVE_CODE_ID, serviceOf } from '../sessions/sessionFacts';
import type { Organisation, Row } from '../store/Organisation';
import type { Value } from '../store/storedValue';
import {
  contactOf,
  jsonBody,
  type PracticeApp,
  type PracticeContext,
  platformOrganisation,
  Refusal,
} from './PracticeApi';

/**
 * Shared by creating, changing and deleting; the latter two append the note's id.
 */
const NOTES_PATH = '/api/v1/pull/patients/:learner/care-team-notes';

/**
 * Serves notes from the organisation's rows. A care team note is spread over two rows with one id,
 * the text in `annotation` and the title, patient and author in `kvt_careteamnote`, so each change
 * has to write both. `ownNote`, `noteContent` and `savedNote` hold the checks and the answer that
 * these routes share.
 */
export function addNoteRoutes(app: PracticeApp, world: PracticeWorld): void {
  app.get('/api/v1/pull/session-note-export/:session', async (c) => {
    const organisation = platformOrganisation(c, world);
    const session = organisation.find('kvt_encounterassignment', c.req.param('session'));
    if (!session) throw new Refusal(404, { code: 'not_found' });
    const recorded = organisation
      .live('msemr_observation')
      .filter(({ values }) => values.kvt_encounterservice_id === session.id);
    // The narrative is itself one of the session's observations, recognised by its code. Without
    // it the answer is 204, even if other data was recorded.
    const note = recorded.find(({ values }) => values.msemr_code_id === NARRATIVE_CODE_ID);
    if (!note) return c.body(null, 204);
    // An observation whose target isn't found yields an empty list, which `flatMap` drops, so it
    // leaves no row in the table.
    const data = recorded.flatMap(({ values }) => {
      const target = organisation.find('msemr_goal', values.kvt_target_id);
      const value = recordedValue(organisation, values);
      return target ? html`<tr><td>${target.values.msemr_name}</td><td>${value}</td></tr>` : [];
    });
    const provider = organisation.find('contact', session.values.kvt_encounterpractitioner_id);
    const start = new Date(String(session.values.kvt_periodstart));
    // Hono's `html` escapes the strings put into it but takes the results of other `html`
    // templates as markup. That is why the data rows are built with it too, and a name with an
    // angle bracket still shows as text.
    const document = html`<!doctype html><html lang="en"><head><title>Session note</title><style>
      body { font: 14px/1.5 Arial, sans-serif; color: #222; } h1 { font-size: 20px; } td { padding: 0; }
      p { white-space: pre-line; }
      </style></head><body>
      <h1>${serviceOf(organisation, session)?.values.msemr_name}</h1>
      <table class="details"><tbody><tr>
        <td><div><b>Learner</b></div><div><b>Provider</b></div><div><b>Date</b></div></td>
        <td>
          <div>${learnerOf(organisation, session)?.values.fullname}</div>
          <div>${provider?.values.fullname}</div>
          <div>${start.toLocaleString('en-US', { dateStyle: 'medium', timeStyle: 'short' })}</div>
        </td>
      </tr></tbody></table>
      <p>${note.values.kvtemr_valuetext}</p>
      <table class="data"><tbody>${data}</tbody></table></body></html>`;
    // The template may give a string or a promise of one; awaiting covers both, and `String` turns
    // the result into a plain string for JSON.
    return c.json({ html: String(await document) });
  });

  app.post('/api/v1/pull/session-note-versions/:session', (c) => {
    const organisation = platformOrganisation(c, world);
    const session = organisation.find('kvt_encounterassignment', c.req.param('session'));
    if (!session) throw new Refusal(404, { code: 'not_found' });
    // A version can be asked for only once the session is submitted; the answer then has no body.
    if (!isSubmitted(session)) throw new Refusal(400, { code: 'note_not_submitted' });
    return c.body(null, 204);
  });

  app.post('/api/v1/pull/sync-conflicts', async (c) => {
    platformOrganisation(c, world);
    const { conflicts } = await jsonBody(c);
    if (!Array.isArray(conflicts)) throw new Refusal(400, { code: 'invalid_body' });
    // Each conflict is acknowledged by its id so that the device can match the results to what it
    // sent. Nothing is stored.
    return c.json({ results: conflicts.map(({ id }) => ({ id, status: 'recorded' })) });
  });

  app.post(NOTES_PATH, async (c) => {
    const organisation = platformOrganisation(c, world);
    const learner = organisation.find('contact', c.req.param('learner'));
    if (!learner) throw new Refusal(404, { code: 'not_found' });
    // The request id makes creating repeatable: a device that got no answer can send the same
    // request again without a second note.
    const { requestId, ...content } = await jsonBody(c);
    if (typeof requestId !== 'string') throw new Refusal(400, { code: 'invalid_note' });
    const known = world.noteRequests.get(requestId);
    // A repeat answers with the note as it stands now and status 200 instead of 201. It comes
    // before the content is checked, so the content of a repeat isn't looked at.
    if (known) return c.json(savedNote(organisation, known));
    const author = contactOf(c, world, organisation).id;
    const { noteText, title } = noteContent(content);
    // One id for both rows, because `savedNote` finds the two halves by it.
    const id = randomUUID();
    const note = { kvt_patient_id: learner.id, kvt_authorcontact_id: author, kvt_title: title };
    world.writeAsServer(organisation, 'annotation', id, {
      objectid_id: learner.id,
      notetext: noteText,
      createdby_id: author,
    });
    world.writeAsServer(organisation, 'kvt_careteamnote', id, note);
    // Remembered only after both writes, so a request refused for its content can be corrected and
    // sent again under the same id.
    world.noteRequests.set(requestId, id);
    return c.json(savedNote(organisation, id), 201);
  });

  app.put(`${NOTES_PATH}/:note`, async (c) => {
    const { organisation, id } = ownNote(c, world);
    const { noteText, title } = noteContent(await jsonBody(c));
    world.writeAsServer(organisation, 'annotation', id, { notetext: noteText });
    // The title is written each time: a body without one sets it to null, it doesn't keep the old
    // title.
    world.writeAsServer(organisation, 'kvt_careteamnote', id, { kvt_title: title });
    return c.json(savedNote(organisation, id));
  });

  app.delete(`${NOTES_PATH}/:note`, (c) => {
    const { organisation, id } = ownNote(c, world);
    world.writeAsServer(organisation, 'annotation', id, null);
    world.writeAsServer(organisation, 'kvt_careteamnote', id, null);
    return c.body(null, 204);
  });
}

/** As the session shows it. */
function recordedValue(organisation: Organisation, values: Row['values']): Value | undefined {
  const quantity = values.msemr_valuetypequantityvalue;
  // The code of the observation's concept decides the form. Codes not listed here fall through to
  // the ratio below.
  switch (organisation.find('msemr_codeableconcept', values.msemr_code_id)?.values.msemr_code) {
    case 'Obs-TotalDuration':
    case 'Obs-AverageDuration':
      // Takes the quantity as seconds and cuts the time of day out of the ISO text, dropping hours
      // of zero: 95 gives "01:35" and 3725 gives "01:02:05".
      return new Date(Number(quantity ?? 0) * 1_000).toISOString().slice(11, 19).replace(/^00:/, '');
    case 'Obs-RatePerMinute':
      return `${quantity} Per Minute`;
    case 'Obs-RatePerHour':
      return `${quantity} Per Hour`;
  }
  const trials = Number(values.msemr_valueratiodenominatorvalue);
  // With trials the value is a rounded share, so 7 of 9 gives "78%". A denominator of zero or none
  // at all is falsy and leaves the plain quantity, which also avoids a division by zero.
  return trials ? `${Math.round((100 * Number(values.msemr_valuerationumeratorvalue)) / trials)}%` : quantity;
}

function noteContent({ noteText, title }: Record<string, unknown>): {
  noteText: string;
  title: string | null;
} {
  // Text of blanks only is refused, but accepted text is returned untrimmed. A title that is no
  // string becomes null.
  if (typeof noteText !== 'string' || !noteText.trim()) throw new Refusal(400, { code: 'invalid_note' });
  return { noteText, title: typeof title === 'string' ? title : null };
}

/** The note that the path names, when the caller wrote it. */
function ownNote(c: PracticeContext, world: PracticeWorld): { organisation: Organisation; id: string } {
  const organisation = platformOrganisation(c, world);
  const note = organisation.find('kvt_careteamnote', c.req.param('note'));
  if (!note) throw new Refusal(404, { code: 'not_found' });
  // Existence is checked first, so an unknown note gives 404 and someone else's 403.
  const isAuthor = note.values.kvt_authorcontact_id === contactOf(c, world, organisation).id;
  if (!isAuthor) throw new Refusal(403, { code: 'not_the_author' });
  return { organisation, id: note.id };
}

function savedNote(organisation: Organisation, id: string): object {
  const note = organisation.find('kvt_careteamnote', id);
  const text = organisation.find('annotation', id);
  // Both halves are needed for an answer; if either is missing, the note counts as not found.
  if (!note || !text) throw new Refusal(404, { code: 'not_found' });
  return {
    id,
    patientId: note.values.kvt_patient_id,
    title: note.values.kvt_title,
    noteText: text.values.notetext,
    createdOn: new Date(note.createdAt).toISOString(),
    authorContactId: note.values.kvt_authorcontact_id,
  };
}
