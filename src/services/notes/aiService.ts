// Asks the organisation's service for ideas for a session. Failures reach the caller.
import { getConfig } from '../../ground/environment/environments';
import { apiClient } from '../api/apiClient';

/**
 * Goals and sessions are typed unknown because they are passed on as they come, without being
 * looked into.
 */
export interface SessionIdeasRequest {
  readonly patientId: string;
  readonly carePlanGoals: readonly unknown[];
  readonly recentSessions: readonly unknown[];
}

export interface SessionIdea {
  readonly title: string;
  readonly description: string;
  readonly targetGoals: readonly string[];
  readonly suggestedActivities: readonly string[];
}

export const aiService = {
  // The type of the answer is declared but not checked at run time, so callers get the response
  // body as the service sent it.
  async generateSessionIdeas(request: SessionIdeasRequest): Promise<{ ideas: SessionIdea[] }> {
    const { data } = await apiClient.post<{ ideas: SessionIdea[] }>(
      getConfig().aiSessionIdeasEndpoint,
      request,
      { readsOnly: true },
    );
    return data;
  },
};
