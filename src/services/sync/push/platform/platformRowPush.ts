// Sends one row through the platform's push endpoint, and turns its answer into what a request to the record API gives.

import { cycleVerifiedSubject } from '../../../auth/identity/cycleSubject';
import { BrevanPushRowError } from '../../../http/brevanPushErrors';
import type { PushChange, PushResult } from '../../../http/pushLines';
import { rethrowIfCancelled } from '../../../http/requestErrors';
import { serverRowToLocal } from '../../conflict/localForm';
import type { VersionConflictError } from '../../status/VersionConflictError';
import { markPushHoldSent, type PushHold } from '../order/pushHolds';
import { takeWave } from '../order/waveSeats';
import { submittedSessionConflict, versionConflictFromBody } from '../rows/versionConflicts';
import {
  enqueueBrevanPushChange,
  enqueueBrevanPushChanges,
  type PushAnswer,
  type WaveSeat,
} from './brevanPushBatches';
import { rowVersionFromEtag } from './brevanPushRoute';

type Row = Record<string, unknown>;

interface RowRequest {
  orgId: string;
  signal: AbortSignal;
  hold?: PushHold;
  /** The seat of several rows; else the one that the hold was given. */
  seat?: WaveSeat | null;
}

/** The row's id and new version; null when the answer names no version. */
export async function upsertThroughPlatform(
  table: string,
  body: Row,
  request: RowRequest,
): Promise<Row | null> {
  return readUpsertAnswer(body, table, await sendToPlatform(upsertOf(table, body), request));
}

export async function deleteThroughPlatform(table: string, id: string, request: RowRequest): Promise<void> {
  const result = await sendToPlatform({ t: table, op: 'delete', id }, request);
  if (!isApplied(result)) throw refusalOf(result);
}

export const upsertOf = (table: string, { id, version, ...row }: Row): PushChange => ({
  t: table,
  op: 'upsert',
  id: String(id),
  base: rowVersionFromEtag(version),
  row,
});

/** As `upsertThroughPlatform`, for an answer that came back. */
export async function readUpsertAnswer(
  { id }: Row,
  table: string,
  result: PushResult | null,
): Promise<Row | null> {
  if (isApplied(result)) return result?.version ? { id, version: result.version } : null;
  if (result?.conflict) throw await platformConflict(table, result.row);
  throw refusalOf(result);
}

export async function sendToPlatform(
  change: PushChange,
  { orgId, signal, hold, seat }: RowRequest,
): Promise<PushResult | null> {
  try {
    return await enqueueBrevanPushChange(change, {
      orgId,
      signal,
      expectSubject: cycleVerifiedSubject(signal),
      stillHeld: hold && (() => markPushHoldSent(hold)),
      wave: seat ?? takeWave(hold),
    });
  } catch (error) {
    rethrowIfCancelled(error, signal);
    throw error;
  }
}

/** Rows of one table, under their holds; one answer for each, in order. */
export function sendUpsertsToPlatform(
  table: string,
  rows: readonly { body: Row; hold: PushHold }[],
  { orgId, signal, seat }: Omit<RowRequest, 'hold'>,
): Promise<PushAnswer[]> {
  const changes = rows.map(({ body, hold }) => ({
    change: upsertOf(table, body),
    stillHeld: () => markPushHoldSent(hold),
  }));
  const expectSubject = cycleVerifiedSubject(signal);
  return enqueueBrevanPushChanges(changes, { orgId, signal, expectSubject, wave: seat });
}

/** What the server holds already is as good as written. */
export const isApplied = (result: PushResult | null): boolean => Boolean(result?.ok || result?.unchanged);

const refusalOf = (result: PushResult | null): Error =>
  result?.refused === 'submitted_session' ? submittedSessionConflict() : new BrevanPushRowError(result);

/** `row` is what the server holds. */
export const platformConflict = async (table: string, row: Row | undefined): Promise<VersionConflictError> =>
  versionConflictFromBody(row && (await serverRowToLocal(table, row)));
