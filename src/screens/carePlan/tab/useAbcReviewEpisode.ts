/*
 * Settles which episode of care is offered for ABC review. The feature flag comes first: while it
 * is off, the entry is reported as hidden, no lookup starts and the result is null. Otherwise the
 * route's episode wins, and only without one is it looked up from the patient. A change of learner
 * or route episode forgets what was reported.
 */
import { useEffect, useState } from 'react';
import { useFeatureFlagRevision } from '../../../components/hooks/useFeatureFlagRevision';
import { forgetAbcReviewEntry, reportAbcReviewEntry } from '../../../ground/analytics/abcReviewEntries';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { toLoggableError } from '../../../ground/logger/errorMessage';
import { logger } from '../../../ground/logger/logger';
import { getEpisodeOfCareIdForPatient } from '../../../queries/learners/authorizations';

const log = logger.child('StudentDetailsScreen');

/** The episode whose ABC observations are offered for review; null while it isn't known or when nothing is offered. */
export function useAbcReviewEpisode(patientId: string, routeEpisodeId: string | undefined): string | null {
  useFeatureFlagRevision();
  const isEnabled = featureFlagService.isEnabled('enableAbcObservation');
  // Kept together with its patient, because after a change of learner the old episode stays in
  // state until the new lookup lands.
  const [found, setFound] = useState<{ readonly patientId: string; readonly episodeId: string | null }>();

  useEffect(() => {
    if (!isEnabled) {
      reportAbcReviewEntry('student', { state: 'hidden', reason: 'flag_off' });
      return undefined;
    }
    if (routeEpisodeId) return undefined;
    // Cleared on cleanup, so that a slow answer for an earlier learner can't replace a newer one.
    let isCurrent = true;
    getEpisodeOfCareIdForPatient(patientId)
      .then((episodeId) => {
        if (isCurrent) setFound({ patientId, episodeId });
      })
      .catch((error: unknown) => {
        log.error('Failed to resolve the ABC review episode', { error: toLoggableError(error) });
      });
    return () => {
      isCurrent = false;
    };
  }, [isEnabled, patientId, routeEpisodeId]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: what was reported belongs to this learner and episode
  useEffect(() => () => forgetAbcReviewEntry('student'), [patientId, routeEpisodeId]);

  if (!isEnabled) return null;
  return routeEpisodeId ?? (found?.patientId === patientId ? found.episodeId : null);
}
