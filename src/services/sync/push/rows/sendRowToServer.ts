// Sends one row to the server as a create or an update. Where the record API answers that the row exists already, or
// doesn't exist, the other kind of request is tried: once for each row in a push.

import type { AxiosResponse } from 'axios';
import { DEFAULT_ETAG_VERSION } from '../../../../config/constants';
import { logger } from '../../../../ground/logger/logger';
import { isUsableEtag, isWellFormedEtag } from '../../../../shared/ids/entityTags';
import { idsEqual } from '../../../../shared/ids/idsEqual';
import { apiClient } from '../../../api/apiClient';
import { cycleVerifiedSubject } from '../../../auth/identity/cycleSubject';
import { SlotIdentityMismatchError } from '../../../auth/identity/identityErrors';
import { unansweredError } from '../../../http/refuseForeignAnswers';
import { httpStatusOf, isMissingRecordError, rethrowIfCancelled } from '../../../http/requestErrors';
import { failureKindOf } from '../../status/failureKinds';
import { VersionConflictError } from '../../status/VersionConflictError';
import { markCreateRetriedAsUpdate } from '../order/createRetries';
import type { PushHold } from '../order/pushHolds';
import { brevanPushOrgId } from '../platform/brevanPushRoute';
import { deepestServerMessage } from '../platform/deepestServerMessage';
import { upsertThroughPlatform } from '../platform/platformRowPush';
import { columnsNotHeld } from '../refusals/compareWithServerCopy';
import { isQuestionRefused } from '../refusals/pushVerdict';
import { NO_SERVER_COPY, readRefusedCopy, rowOf } from '../refusals/serverCopies';
import { assignedVersionOf } from './assignedVersionOf';
import type { PushMethod } from './cleanRecordForPush';
import { versionConflictFromBody } from './versionConflicts';

type Row = Record<string, unknown>;

interface RowSend {
  method: PushMethod;
  table: string;
  body: Row;
  signal: AbortSignal;
  /** The other kind of request may still be tried. */
  mayChangeMethod: boolean;
  /** The body builds on the version that the server has just named. */
  isCurrent: boolean;
}

const REPRESENTATION = { Prefer: 'return=representation' };
const VERSION_DEMAND = /If-Match|If-None-Match|EntityTagHeaderValue|UnescapeETag/;

const log = logger.child('Sync');
/** Rows whose request has changed between create and update in their push. */
const changedMethod = new WeakSet<PushHold>();

/** The server's answer, if it gave one. A version conflict throws `VersionConflictError`. */
export function sendRowToServer(
  method: PushMethod,
  table: string,
  body: Row,
  signal: AbortSignal,
  hold?: PushHold,
  isCurrent = false,
): Promise<Row | null> {
  const orgId = brevanPushOrgId();
  if (orgId !== null) return upsertThroughPlatform(table, body, { orgId, signal, hold });
  const mayChangeMethod = !(hold && changedMethod.has(hold));
  return sendToRecordApi({ method, table, body, signal, mayChangeMethod, isCurrent }, () => {
    if (hold) changedMethod.add(hold);
  });
}

async function sendToRecordApi(send: RowSend, onMethodChanged: () => void): Promise<Row | null> {
  const { method, table, body, signal, mayChangeMethod } = send;
  try {
    return await request(send);
  } catch (error) {
    rethrowIfCancelled(error, signal);
    if (error instanceof VersionConflictError) throw error;
    const status = httpStatusOf(error);
    const answer = answerOf(error);
    const changeTo = (other: PushMethod) => {
      onMethodChanged();
      log.info(
        `${method} ${status === 409 ? 'conflict' : '404'} for ${table}/${body.id}, retrying as ${other}`,
      );
      return sendToRecordApi({ ...send, method: other, mayChangeMethod: false }, onMethodChanged);
    };
    if (method === 'POST' && status === 409 && mayChangeMethod) {
      try {
        return await changeTo('PATCH');
      } catch (retryError) {
        markCreateRetriedAsUpdate(retryError);
        throw retryError;
      }
    }
    if (method === 'PATCH' && status === 404 && mayChangeMethod) return changeTo('POST');
    const demandsVersion = status === 428 || VERSION_DEMAND.test(textOf(answer));
    if (method === 'PATCH' && demandsVersion && body.version !== '*') {
      log.info(
        `[sync] ${status ?? 'error'} — server demands If-Match for ${table}/${body.id} — retrying with wildcard ETag`,
      );
      return sendToRecordApi({ ...send, body: { ...body, version: '*' } }, onMethodChanged);
    }
    if (status === 412) throw versionConflictFromBody(answer);
    if (
      !isMissingRecordError(error, table, String(body.id)) &&
      !(error instanceof SlotIdentityMismatchError)
    ) {
      log.note(
        `[sync] ${method} failed for ${table}/${body.id}: HTTP ${failureKindOf(error).toUpperCase()} — ${deepestServerMessage(error)}`,
      );
    }
    throw error;
  }
}

async function request(send: RowSend): Promise<Row | null> {
  const { method, table, body, signal } = send;
  const options = { signal, expectSubject: cycleVerifiedSubject(signal) };
  if (method === 'POST') {
    const answer = await apiClient.post(`/tables/${table}`, body, { ...options, headers: REPRESENTATION });
    return rowOfAnswer(answer, send);
  }
  const headers = { ...REPRESENTATION, 'If-Match': ifMatchOf(table, body.version) };
  return rowOfAnswer(
    await apiClient.patch(`/tables/${table}/${body.id}`, body, { ...options, headers }),
    send,
  );
}

/**
 * The server may take a change without naming the row, and somebody on the way may answer in its place: then the row itself
 * tells. Where the server refuses that question its first word has to do, or the change would wait for ever.
 */
async function rowOfAnswer(answer: AxiosResponse<unknown>, send: RowSend): Promise<Row | null> {
  const { table, body, signal } = send;
  const id = String(body.id);
  const word = wordOf(answer.data);
  // Nobody else knows of versions.
  if (idsEqual(String(word?.id), id) || assignedVersionOf(word, null) !== null) return word;
  const copy = await readRefusedCopy(table, id, signal).catch((error) =>
    isQuestionRefused(error) ? null : NO_SERVER_COPY,
  );
  if (!copy) return word;
  const row = rowOf(copy);
  if (!row || !(await hasArrived(send, row))) throw unansweredError(answer, 'no word of the row');
  return row;
}

/** A list and an object without a field say as little as an empty answer. */
const wordOf = (data: unknown): Row | null =>
  typeof data === 'object' && data && !Array.isArray(data) && Object.keys(data).length > 0
    ? (data as Row)
    : null;

async function hasArrived({ table, body, isCurrent }: RowSend, row: Row): Promise<boolean> {
  const hasNewVersion = assignedVersionOf(row, body.version) !== null;
  if (hasNewVersion && isCurrent && isUsableEtag(body.version)) return true;
  // An earlier request may have made the row, and others may have changed it: then its version says nothing of this change.
  // And a row that holds all of it already may have kept its version.
  if ((await columnsNotHeld(table, body, row)).length === 0) return true;
  if (hasNewVersion) throw versionConflictFromBody(row);
  return false;
}

function ifMatchOf(table: string, version: unknown): string {
  if (typeof version === 'string' && isWellFormedEtag(version)) {
    return version === '*' ? DEFAULT_ETAG_VERSION : version;
  }
  if (typeof version === 'string') {
    log.warn('[sync] version is not a usable ETag — sending the never-synced default as If-Match', {
      table,
      version,
    });
  }
  return DEFAULT_ETAG_VERSION;
}

const answerOf = (error: unknown): unknown => (error as { response?: { data?: unknown } }).response?.data;

const textOf = (answer: unknown): string =>
  typeof answer === 'string' ? answer : (JSON.stringify(answer) ?? '');
