// One record as the server holds it now, under its server column names; a deleted one says `deleted`.

import type { ServerRecord } from '../../../../database/tables/serverRowWriter';
import { apiClient } from '../../../api/apiClient';
import { assertNotEmpty } from '../../../http/refuseForeignAnswers';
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
    assertNotEmpty(answer);
    const { data } = answer;
    return typeof data === 'object' && !Array.isArray(data) ? (data as ServerRecord | null) : null;
  } catch (error) {
    if (httpStatusOf(error) === 404) return null;
    throw error;
  }
}
