// Signatures on submitted notes: recording them, the address for their drawings, and the lists of
// notes that wait for a supervisor or a caregiver.

import type { PracticeWorld } from '../PracticeWorld';
import { episodeOf, isSubmitted, listSupervisions, supervisorsOf } from '../sessions/sessionFacts';
import type { Organisation, Row } from '../store/Organisation';
import { contactOf, jsonBody, type PracticeApp, platformOrganisation, Refusal } from './PracticeApi';

const CAREGIVER = 'Caregiver Live Signature';
const SUPERVISOR = 'Supervising BCBA Live Signature';
const SIGNATURE_NAMES = ['Service Provider Live Signature', CAREGIVER, SUPERVISOR];
/**
 * How far ahead of the server's clock a signature may be dated: with the clock at noon, an
 * occurredOn up to noon of the next day still passes.
 */
const DAY_MS = 86_400_000;

export function addSignatureRoutes(app: PracticeApp, world: PracticeWorld): void {
  app.post('/api/v1/pull/attestations', async (c) => {
    const organisation = platformOrganisation(c, world);
    const body = await jsonBody(c);
    // Lower-cased so that a repeat whose id differs only in its letters' case meets the row
    // written under the lower-case form.
    const id = String(body.id).toLowerCase();
    // A repeat of a recorded signature is answered here, before any other check. Further down it
    // would find itself as the earlier signature of a submitted note and be refused with 409.
    if (organisation.find('kvt_attestation', id)) return c.json({ id, status: 'already_recorded' });
    const session = organisation.find('kvt_encounterassignment', body.regardingObjectId as string);
    const occurredOn = Date.parse(String(body.occurredOn));
    // An occurredOn that can't be parsed gives NaN, and a comparison with NaN is false, so an
    // unreadable date is refused like one too far ahead.
    const isValid = SIGNATURE_NAMES.includes(String(body.name)) && occurredOn <= world.clock.now() + DAY_MS;
    if (!session || !isValid) throw new Refusal(400, { code: 'attestation_invalid' });
    // Runs once the session is known to exist, and before the write, so a refused signature leaves
    // no row and its id can still be used.
    refuseSignature(organisation, session, body, contactOf(c, world, organisation).id);
    const values = {
      kvt_name: body.name,
      kvt_regardingobjectid: session.id,
      kvt_actorid: body.actorId,
      kvt_actiontype_id: body.actionTypeId,
      kvt_method_id: body.methodId,
      kvt_occurredon: body.occurredOn,
      kvt_recordversion: body.recordVersion ?? noteVersionOf(organisation, session),
      kvt_payload: body.payload,
    };
    const change = { table: 'kvt_attestation', id, values, base: null };
    const result = world.write(organisation, change, c.get('report'));
    if (result.kind !== 'written') throw new Refusal(400, { code: 'attestation_invalid' });
    return c.json({ id, status: 'recorded' }, 201);
  });

  app.post('/api/v1/pull/attestations/:id/signature-upload-url', (c) => {
    const organisation = platformOrganisation(c, world);
    const attestation = organisation.find('kvt_attestation', c.req.param('id'));
    // The signature has to be recorded before its drawing can get an address. The blob is named
    // after the attestation id, so asking again gives the same address.
    if (!attestation) throw new Refusal(404, { code: 'attestation_not_found' });
    return c.json({
      url: `${world.url}/blob/signatures/${attestation.id}.svg?sig=practice`,
      method: 'PUT',
      headers: { 'x-ms-blob-type': 'BlockBlob', 'content-type': 'image/svg+xml' },
    });
  });

  app.get('/api/v1/pull/supervisor-signatures', (c) => {
    const organisation = platformOrganisation(c, world);
    const caller = contactOf(c, world, organisation).id;
    // The episodes that the caller supervises. They are gathered once into a set, so that the
    // filter below needn't search the supervisions for every session.
    const episodes = new Set(
      listSupervisions(organisation)
        .filter(({ contactId }) => contactId === caller)
        .map(({ episodeId }) => episodeId),
    );
    // Left over are submitted notes of other providers, in a supervised episode, without a
    // co-signature on the present version. When a signed note moves from version 1 to 2, the
    // signature on 1 no longer counts and the session is listed again.
    const waiting = organisation
      .live('kvt_encounterassignment')
      .filter((session) => isSubmitted(session) && session.values.kvt_encounterpractitioner_id !== caller)
      .filter((session) => episodes.has(episodeOf(organisation, session)?.id))
      .filter((session) => !signatureOf(organisation, session, SUPERVISOR));
    return c.json({
      items: listItems(organisation, waiting).map((item) => ({ ...item, supervisorId: caller })),
    });
  });

  app.get('/api/v1/pull/caregiver-signatures', (c) => {
    const organisation = platformOrganisation(c, world);
    const caller = contactOf(c, world, organisation).id;
    // The mirror image of the supervisor's list: here the caller must be the session's own
    // provider, and no supervision is looked up.
    const waiting = organisation
      .live('kvt_encounterassignment')
      .filter((session) => isSubmitted(session) && session.values.kvt_encounterpractitioner_id === caller)
      .filter((session) => !signatureOf(organisation, session, CAREGIVER));
    return c.json({ items: listItems(organisation, waiting) });
  });

  app.get('/api/v1/pull/supervisor-signatures/expected', (c) => {
    const organisation = platformOrganisation(c, world);
    const session = organisation.find('kvt_encounterassignment', c.req.query('sessionId'));
    if (!session) throw new Refusal(404, { code: 'not_found' });
    // A supervisor without a contact row gives undefined, which stands as null in the JSON, so the
    // list keeps its length.
    const names = supervisorsOf(organisation, session).map(
      (id) => organisation.find('contact', id)?.values.fullname,
    );
    return c.json({ names });
  });
}

/**
 * The version is text, and a session without an entry counts as version "1". The signatures, the
 * check of recordVersion and the lists all use this one rule.
 */
const noteVersionOf = (organisation: Organisation, session: Row) =>
  String(organisation.noteVersions.get(session.id) ?? 1);

/** The signature of that kind on the present version of the note. */
function signatureOf(organisation: Organisation, session: Row, name: string): Row | undefined {
  // Both sides are compared as text. A signature on an earlier version is not found, which is what
  // reopens a note for signing after its version changes.
  const version = noteVersionOf(organisation, session);
  return organisation
    .live('kvt_attestation')
    .find(
      ({ values }) =>
        values.kvt_regardingobjectid === session.id &&
        values.kvt_name === name &&
        String(values.kvt_recordversion) === version,
    );
}

/**
 * The signatures of a submit may arrive before the submit itself, so only a co-signature asks for a
 * submitted note.
 */
function refuseSignature(
  organisation: Organisation,
  session: Row,
  { name, recordVersion }: Record<string, unknown>,
  caller: string,
): void {
  if (name === SUPERVISOR && !isSubmitted(session)) throw new Refusal(409, { code: 'note_not_submitted' });
  // A request without recordVersion skips this check, and the route then stores the present
  // version for it. One that is given must equal the version's text, such as "1".
  if (recordVersion && recordVersion !== noteVersionOf(organisation, session)) {
    throw new Refusal(409, { code: 'note_version_changed' });
  }
  if (name === SUPERVISOR && session.values.kvt_encounterpractitioner_id === caller) {
    throw new Refusal(403, { code: 'self_supervision_refused' });
  }
  // Before the submit no earlier signature is looked for, so signatures of the provider or
  // caregiver may be repeated under new ids. A co-signature gets here only for a submitted note,
  // so it is compared with an earlier one.
  const earlier = isSubmitted(session) ? signatureOf(organisation, session, String(name)) : undefined;
  if (!earlier) return;
  if (name !== SUPERVISOR) throw new Refusal(409, { code: 'already_signed' });
  // The refusal of a second co-signature says who signed and when. The name is null when the
  // signer's contact row isn't found.
  throw new Refusal(409, {
    code: 'already_cosigned',
    cosignerName: organisation.find('contact', earlier.values.kvt_actorid)?.values.fullname ?? null,
    cosignedOn: earlier.values.kvt_occurredon,
  });
}

/** The newest session first: what was submitted just now stands where people look for it. */
const listItems = (organisation: Organisation, sessions: Row[]) =>
  sessions
    .map((session) => ({
      encounterServiceId: session.id,
      providerId: session.values.kvt_encounterpractitioner_id,
      sessionStart: session.values.kvt_periodstart,
      submittedOn: session.values.kvt_submittedon,
      noteVersion: noteVersionOf(organisation, session),
    }))
    .sort((one, other) => Date.parse(String(other.sessionStart)) - Date.parse(String(one.sessionStart)));
