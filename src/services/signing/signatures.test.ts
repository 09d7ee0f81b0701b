/*
 * Checks what recording a signature leaves in the local database, and what is read back from it
 * before the server has confirmed anything. A record and its queued drawing are written as one;
 * delivery state, refusals and "already signed" are then worked out from the attestation records,
 * the pending changes and the upload queue. Tests reach the later stages by changing those tables
 * directly, with no server involved. The end covers which signatures a note template asks for, and
 * what applies when its text or the draft can't be used.
 */
import { beforeEach, describe, expect, it, test, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { getRecordById } from '../../queries/records';
import { sessionNotePersister } from '../notes/drafts/SessionNotePersister';
import { parseCaptureContext } from '../sync/push/signatures/captureContext';
import {
  recordCaregiverSignature,
  recordSubmitSignatures,
  recordSupervisorCosignature,
} from './recordSignatures';
import {
  hasLaterActiveSignature,
  isSignedLocally,
  listRefusedSignatures,
  localCaregiverSignatures,
  localSupervisorSignatureKeys,
  signatureDeliveryState,
} from './signatureRecords';
import {
  DEFAULT_SIGNATURE_REQUIREMENTS,
  parseSignatureRequirements,
  resolveSignatureRequirements,
} from './signatureRequirements';

const clinical = setUpClinicalDb();
beforeEach(async () => {
  vi.restoreAllMocks();
  await clinical.reset();
  // Tests compare the full contents of these two tables, so rows from an earlier test would spoil
  // them.
  await clinical.rows('DELETE FROM kvt_attestation');
  await clinical.rows('DELETE FROM signature_upload_queue');
});

const drawing = { paths: ['M1 1 L2 2'], canvasWidth: 320, canvasHeight: 120 };
const signed = (savedAtIso: string) => ({ ...drawing, savedAtIso });
const session = () => clinical.id('session-ready');
const capture = {
  location: { status: 'captured' },
  device: { appVersion: '1', platform: 'web', osVersion: null, deviceId: null, networkType: 'wifi' },
} as const;
/**
 * Puts a drawing into the state that a refusal by the server leaves. The 'now' is plain text and
 * not a time: only a filled `refusedAt` is needed.
 */
const refuse = (id: string) =>
  clinical.rows(
    "UPDATE signature_upload_queue SET refusedAt = 'now', refusalCode = 'already_signed' WHERE attestationId = ?",
    id,
  );

describe('the signatures of a submit', () => {
  it('are records with the time of the drawing, each with its drawing to upload', async () => {
    const caregiver = {
      ...signed('2026-03-02T11:00:00.000Z'),
      contactId: null,
      signerName: ' Ann Stone ',
      capture,
    };
    // The ids come back with the provider's first and the caregiver's second, and the
    // destructuring below relies on that.
    const ids = await recordSubmitSignatures(session(), {
      provider: signed('2026-03-02T10:59:00.000Z'),
      caregiver,
    });
    const [provider, guardian] = await Promise.all(ids.map((id) => getRecordById('kvt_attestation', id)));
    // `kvt_occurredon` is the moment of drawing, not of recording. The payload is compared as
    // text, so the order of its keys counts as well. No note version is known at a submit, hence
    // the null.
    expect(provider).toMatchObject({
      kvt_name: 'Service Provider Live Signature',
      kvt_regardingobjectid: session(),
      kvt_actorid: clinical.id('clinician'),
      kvt_occurredon: '2026-03-02T10:59:00.000Z',
      kvt_actiontype_id: expect.any(String),
      kvt_method_id: expect.any(String),
      kvt_recordversion: null,
      kvt_payload:
        '{"signatureType":"ServiceProvider","signerName":"Ada Moss","credentials":null,"role":"ServiceProvider"}',
    });
    // The blanks around the name given above are gone.
    expect(guardian?.kvt_payload).toContain('"Ann Stone"');
    expect(parseCaptureContext(String(guardian?.captureContext))).toEqual(capture);
    expect(await clinical.queued()).toEqual(['insert kvt_attestation', 'insert kvt_attestation']);
    expect(await clinical.rows('SELECT svg FROM signature_upload_queue')).toHaveLength(2);
  });

  it('are written together or not at all', async () => {
    // The provider's signature needs the signed-in user, so the call fails and the caregiver's may
    // not be written alone.
    clinical.signIn(null);
    const caregiver = { ...drawing, contactId: null, signerName: 'Ann' };
    await expect(recordSubmitSignatures(session(), { provider: drawing, caregiver })).rejects.toThrow(
      'no logged-in user',
    );
    // With its table renamed, the drawing can't be stored. Only a caregiver signs here, because a
    // provider would already fail for want of a user.
    await clinical.rows('ALTER TABLE signature_upload_queue RENAME TO elsewhere');
    await expect(recordSubmitSignatures(session(), { caregiver })).rejects.toThrow();
    await clinical.rows('ALTER TABLE elsewhere RENAME TO signature_upload_queue');
    // Neither the record nor its pending change has survived the failed insert of the drawing.
    expect(await clinical.rows('SELECT id FROM kvt_attestation')).toEqual([]);
    expect(await clinical.queued()).toEqual([]);
    // With nothing drawn there is nothing to write, and the missing user doesn't matter.
    expect(await recordSubmitSignatures(session(), {})).toEqual([]);
  });
});

describe('how far signatures have got', () => {
  it('is pending until record and drawing have left, and refused when either was', async () => {
    const [id = ''] = await recordSubmitSignatures(session(), { provider: drawing });
    expect(await signatureDeliveryState([id])).toBe('pending');
    // The record has left, but its drawing still waits in the upload queue, so the signature
    // remains pending.
    await clinical.clearQueue();
    expect(await signatureDeliveryState([id])).toBe('pending');
    await refuse(id);
    // One refused signature decides for the whole list, whatever the other ids are.
    expect(await signatureDeliveryState([id, 'other'])).toBe('refused');
    await clinical.rows('DELETE FROM signature_upload_queue');
    // Leaves another signature pending, to show that only the ids asked about count.
    await recordSubmitSignatures(clinical.id('session-pending'), { provider: drawing });
    // An id with no trace in either queue counts as delivered, and so does an empty list.
    expect([await signatureDeliveryState([id]), await signatureDeliveryState([])]).toEqual([
      'delivered',
      'delivered',
    ]);
  });

  it('shows refusals, the newest first, and whether somebody signed again', async () => {
    for (const time of ['2026-03-02T10:00:00Z', '2026-03-02T12:00:00Z']) {
      const [id = ''] = await recordSubmitSignatures(session(), { provider: signed(time) });
      await refuse(id);
    }
    // The id is passed in capitals: sessions are found whatever the case of their id.
    const refusals = await listRefusedSignatures(session().toUpperCase());
    expect(refusals.map(({ occurredOn, code }) => [occurredOn, code])).toEqual([
      ['2026-03-02T12:00:00Z', 'already_signed'],
      ['2026-03-02T10:00:00Z', 'already_signed'],
    ]);
    expect(await listRefusedSignatures('another')).toEqual([]);
    const older = refusals[1] as (typeof refusals)[0];
    // The signature of 12:00 is later than this one of 10:00, but it was refused as well and so
    // doesn't replace it.
    expect(await hasLaterActiveSignature(older)).toBe(false);
    // Signed at 11:00 and not refused, so it is later than 10:00 and settles the older refusal.
    await recordSubmitSignatures(session(), { provider: signed('2026-03-02T11:00:00Z') });
    expect(await hasLaterActiveSignature(older)).toBe(true);
  });

  it('keeps a note from being signed twice while the server does not know yet', async () => {
    const note = { encounterAssignmentId: session().toUpperCase(), noteVersion: '3' };
    await recordSupervisorCosignature({ ...drawing, ...note, supervisorId: clinical.id('supervisor') });
    await recordCaregiverSignature({ ...drawing, ...note, contactId: null, signerName: null });
    const keys = () => localSupervisorSignatureKeys(clinical.id('supervisor').toUpperCase());
    // The key has the session id in its stored form, although it was recorded in capitals. The
    // caregiver's signature of the same note adds no key.
    expect(await keys()).toEqual(new Set([`${session()}|3`]));
    // A record that has failed ten times no longer blocks the note, so the supervisor can sign
    // again.
    await clinical.rows('UPDATE __pending_changes SET attempts = 10');
    expect(await keys()).toEqual(new Set());

    await clinical.clearQueue();
    // A caregiver signature from a submit carries no note version, so only its time can tell which
    // submission it belongs to.
    await recordSubmitSignatures(session(), { caregiver: { ...drawing, contactId: null, signerName: null } });
    const local = await localCaregiverSignatures();
    const row = { encounterServiceId: session(), noteVersion: '3', submittedOn: '2999-01-01T00:00:00Z' };
    // Matches by version 3 alone: the signature without a version is older than a submission in
    // 2999. With version 4 neither fits, so the next line gives false.
    expect(isSignedLocally(local, row)).toBe(true);
    expect(isSignedLocally(local, { ...row, noteVersion: '4' })).toBe(false);
    // Version 4 again, but submitted in 2020, before the signature without a version was made, so
    // that one covers it. A row with no submission time is covered too.
    expect(isSignedLocally(local, { ...row, noteVersion: '4', submittedOn: '2020-01-01T00:00:00Z' })).toBe(
      true,
    );
    expect(isSignedLocally(local, { ...row, noteVersion: '4', submittedOn: null })).toBe(true);
  });
});

// An empty list is valid and asks for no signature, while null means that the text can't be used.
// An unknown type is skipped beside a known one, but makes the text unusable when nothing else is
// left. A flag that isn't a boolean, or a type named twice, spoils the whole text.
test.each([
  ['[]', []],
  ['[{"type":"caregiver","blocksSubmit":true},{"type":"notary","blocksSubmit":true}]', ['caregiver']],
  ['[{"type":"notary","blocksSubmit":true}]', null],
  ['[{"type":"supervising_bcba","blocksSubmit":true}]', null],
  ['[{"type":"caregiver","blocksSubmit":"yes"}]', null],
  ['[{"type":"caregiver","blocksSubmit":true},{"type":"caregiver","blocksSubmit":true}]', null],
  ['["caregiver"]', null],
  ['{}', null],
])('the stored requirements %s ask for %j', (text, types) => {
  expect(parseSignatureRequirements(text)?.map(({ type }) => type) ?? null).toEqual(types);
});

test('the template that the note was begun with sets the signatures', async () => {
  const signedSession = {
    encounterAssignmentId: session(),
    serviceType: 'DirectTreatment',
    encounterClass: null,
  };
  await clinical.put('kvt_sessionnotetemplate', {
    id: 'strict',
    kvt_signaturerequirements: '[{"type":"caregiver","blocksSubmit":true}]',
  });
  // The draft names the template it was begun with; that id leads to the `strict` record above.
  const draft = { encounterAssignmentId: session(), templateId: 'strict', templateType: 'directTreatment' };
  const restore = vi.spyOn(sessionNotePersister, 'restoreDraft').mockResolvedValue(draft);
  vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(true);
  expect(await resolveSignatureRequirements(signedSession)).toEqual([
    { type: 'caregiver', blocksSubmit: true },
  ]);
  restore.mockRejectedValue(new Error('locked'));
  // `toBe` asks for the default object itself. A draft that can't be read must not make the call
  // reject or leave the session without requirements.
  expect(await resolveSignatureRequirements(signedSession)).toBe(DEFAULT_SIGNATURE_REQUIREMENTS);
});
