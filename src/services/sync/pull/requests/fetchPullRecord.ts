// One record as the server holds it now, under its server column names; a deleted one says `deleted`.

import type { ServerRecord } from '../../../../database/tables/serverRowWriter';
import { apiClient } from '../../../api/apiClient';
import { unansweredError } from '../../../http/refuseForeignAnswers';
import { httpStatusOf } from '../../../http/requestErrors';

export async function fetchPullRecord(
  kind: string,
  id: string,
  brevanOrgId: string,
  options: { signal?: AbortSignal; timeout?: number } = {},
): Promise<ServerRecord | null> {
  try {
    const path = `/api/v1/pull/${kind}/${encodeURIComponent(id)}`;
    const answer = await apiClient.get<unknown>(path, { ...options, brevanOrgId });
    const { data, status } = answer;
    if (data === null || Array.isArray(data) || status === 204) return null;
    // Whoever asks would take its missing columns for emptied ones.
    if (!isRecord(data, id)) throw unansweredError(answer, 'another record or none');
    return data;
  } catch (error) {
    if (httpStatusOf(error) === 404) return null;
    throw error;
  }
}

const isRecord = (data: unknown, id: string): data is ServerRecord =>
  String((data as ServerRecord).id).toLowerCase() === id.toLowerCase();
