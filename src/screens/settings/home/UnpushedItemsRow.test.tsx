// @vitest-environment jsdom
import { screen, within } from '@testing-library/react';
import { beforeEach, expect, it } from 'vitest';
import { press, setUpClinicalScreens } from '../../../../tests/support/screens/clinicalScreens';
import { renderScreen } from '../../../../tests/support/screens/renderScreen';
import { KEPT_SIGNATURES_PREFIX } from '../../../database/custody/unsyncedWork';
import { databaseService } from '../../../database/databaseService';
import { countQueuedSignatureUploads } from '../../../services/signing/signatureUploadQueue';
import { connectSync, syncParts } from '../../../services/sync/syncParts';
import { useSyncStore } from '../../../stores/useSyncStore';
import { UnpushedItemsRow } from './UnpushedItemsRow';

const { clinical } = setUpClinicalScreens();
/**
 * One hour before the run, which is why the tests expect "about 1 hour ago".
 */
const MADE_AT = new Date(Date.now() - 60 * 60_000).toISOString();

beforeEach(async () => {
  // Keeps the other sync parts and puts in the real count of queued signatures, so that rows in
  // the upload queue reach the pending count.
  connectSync({ ...syncParts, countQueuedSignatureUploads });
  // Both tables feed the count and the list; a row left by an earlier test would turn an expected
  // 1 into 2.
  await clinical.rows('DELETE FROM signature_upload_queue');
  await clinical.rows('DELETE FROM AppLocalVariable');
});

/**
 * Opens the sheet as a user would and waits for its headline, since the list loads asynchronously.
 * The returned queries are bound to the modal, so text in the row behind it can't satisfy them.
 */
async function open() {
  await renderScreen(<UnpushedItemsRow />);
  await press(/^Unpushed items/);
  await screen.findByTestId('unpushed-items-headline');
  return within(screen.getByTestId('unpushed-items-modal'));
}

it('lists a signature whose drawing still has to be uploaded', async () => {
  // The 10 attempts make the entry read "Not going through"; the interrupted submit further down,
  // which has no attempts recorded, reads "Waiting to sync".
  await clinical.rows(
    `INSERT INTO signature_upload_queue (attestationId, svg, attempts, createdAt) VALUES ('signed', '<svg/>', 10, ?)`,
    MADE_AT,
  );
  // The row was written straight into the database, so the store has to recount before its number
  // can be checked.
  await useSyncStore.getState().refreshPendingChanges();
  const sheet = await open();
  // The full stop after the 1 belongs to the label: the note follows it only when something is
  // waiting. It also keeps 10 or 12 from matching.
  screen.getByRole('button', { name: /^Unpushed items: 1\./ });
  sheet.getByText(/^This change is not reaching the server/);
  sheet.getByText('about 1 hour ago · Not going through');
  sheet.getByText('kvt_attestation/signed');
});

it('lists the signatures of an interrupted submit: they count, too', async () => {
  // Stored as a local variable, not in the upload queue. Even an empty set of signatures counts as
  // one item, and its age comes from startedAtMs.
  await databaseService.setLocalVariable(
    `${KEPT_SIGNATURES_PREFIX}signed`,
    JSON.stringify({ signatures: {}, startedAtMs: Date.parse(MADE_AT) }),
  );
  await useSyncStore.getState().refreshPendingChanges();
  const sheet = await open();
  screen.getByRole('button', { name: /^Unpushed items: 1\./ });
  sheet.getByText('Signature');
  sheet.getByText('about 1 hour ago · Waiting to sync');
});

it('takes what has been sent off the open list', async () => {
  await clinical.rows(
    `INSERT INTO __pending_changes (id, tableName, recordId, operation, createdAt, attempts)
     VALUES ('change', 'msemr_observation', 'recorded', 'insert', ?, 0)`,
    MADE_AT,
  );
  await useSyncStore.getState().refreshPendingChanges();
  const sheet = await open();
  sheet.getByText('Data point');
  // Stands in for a successful push: the row goes and the recount falls from 1 to 0. That new
  // count reaches the list hook while the sheet is open, with no second press.
  await clinical.rows('DELETE FROM __pending_changes');
  await useSyncStore.getState().refreshPendingChanges();
  // Waits for the empty text first; checking at once for the missing entry could run before the
  // list has reloaded.
  await sheet.findByText('Everything on this device has reached the server.');
  expect(sheet.queryByText('Data point')).toBeNull();
});

// Each case pairs a refusal with a number of attempts and the advice expected for it. Attempts of
// both 0 and 1 occur, so the advice must not hinge on a failed try.
it.each([
  ['wrongIdentity', 0, /signed in as ada@example\.org, so this account can’t sync/],
  ['emailUnverified', 1, /needs a verified email address/],
  ['accessRevoked', 0, /turned off your Vima access/],
] as const)(
  'says what to do before the changes of an account can be sent: %s',
  async (pullRefusal, attempts, text) => {
    await clinical.rows(
      `INSERT INTO __pending_changes (id, tableName, recordId, operation, createdAt, attempts)
     VALUES ('change', 'msemr_observation', 'recorded', 'insert', ?, ?)`,
      MADE_AT,
      attempts,
    );
    await useSyncStore.getState().refreshPendingChanges();
    // Set after the recount, directly in the store, because no pull takes place here. The address
    // is the one that the first case expects in its text.
    useSyncStore.setState({ hasSyncError: true, pullRefusal, pullRefusalEmail: 'ada@example.org' });
    const sheet = await open();
    sheet.getByText(text);
    // Retrying alone can't lift these refusals, so the reassuring wording must be absent.
    expect(sheet.queryByText(/no action needed/)).toBeNull();
  },
);

it('draws no more of a queue of thousands than fits in reach', async () => {
  // The recursive query makes 3000 changes in one statement, with ids from change-1 to
  // change-3000.
  await clinical.rows(
    `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 3000)
     INSERT INTO __pending_changes (id, tableName, recordId, operation, createdAt, attempts)
     SELECT 'change-' || i, 'msemr_observation', i, 'insert', ?, 0 FROM n`,
    MADE_AT,
  );
  // The count isn't refreshed in this test; open() matches the label by its beginning, so it works
  // with any number.
  const sheet = await open();
  // Of the 3000 entries 100 are drawn, which bounds the work of opening the sheet.
  expect(sheet.getAllByText('Data point')).toHaveLength(100);
});
