// One record as the server holds it now, under its server column names; a deleted one says `deleted`.

import type { ServerRecord } from '../../../../database/tables/serverRowWriter';
import { apiClient } from '../../../api/apiClient';
import { httpStatusOf } from '../../../http/requestErrors';

export async function fetchPullRecord(
  kind: string,
  id: string,
  brevanOrgId: string,
  options: { signal?: AbortSignal; timeout?: number } = {},
): Promise<ServerRecord | null> {
  try {
    const { data } = await apiClient.get<unknown>(`/api/v1/pull/${kind}/${encodeURIComponent(id)}`, {
      ...options,
      brevanOrgId,
    });
    return typeof data === 'object' && !Array.isArray(data) ? (data as ServerRecord | null) : null;
  } catch (error) {
    if (httpStatusOf(error) === 404) return null;
    throw error;
  }
}
