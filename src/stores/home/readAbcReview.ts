// The behaviours whose new ABC observations the practitioner has to review: those that reach them as a BCBA.
import { databaseService } from '../../database/databaseService';
import { type AbcReviewEntryState, reportAbcReviewEntry } from '../../ground/analytics/abcReviewEntries';
import { featureFlagService } from '../../ground/flags/featureFlagService';
import { logger } from '../../ground/logger/logger';
import { practitionerBCBAEpisodesOrThrow } from '../../queries/learners/careTeams';
import { listAbcReviewQueue } from '../../services/behaviors/abcReviewItems';
import { useAuthStore } from '../auth/useAuthStore';
import { ABC_REVIEW_HIDDEN, type AbcReviewQueue } from './HomeDashboardState';

const log = logger.child('HomeDashboardStore');
const report = (state: AbcReviewEntryState) => reportAbcReviewEntry('home', state);

/** Null when it can't be read. */
export async function readAbcReview(): Promise<AbcReviewQueue | null> {
  // The shared marker has to be returned here, not a new empty list: mergeAbcReview recognises a
  // hidden queue by identity.
  if (!featureFlagService.isEnabled('enableAbcObservation')) {
    report({ state: 'hidden', reason: 'flag_off' });
    return ABC_REVIEW_HIDDEN;
  }
  const { userId } = useAuthStore.getState();
  if (!databaseService.isReady() || !userId) return null;
  try {
    const items = await listAbcReviewQueue(userId);
    // Items may share an episode, so each is looked up once.
    const episodes = new Set(items.flatMap(({ episodeOfCareIds }) => episodeOfCareIds));
    // A rejection ends in the catch below and gives null, so a failed lookup isn't mistaken for a
    // queue without items.
    const reviewed = await practitionerBCBAEpisodesOrThrow(userId, [...episodes]);
    // With only episode B reviewed, an item of A and B stays with B alone, and an item of A is
    // dropped.
    const own = items
      .map((item) => ({
        ...item,
        episodeOfCareIds: item.episodeOfCareIds.filter((id) => reviewed.has(id)),
      }))
      .filter(({ episodeOfCareIds }) => episodeOfCareIds.length > 0);
    // Four items of which none is left report 'not_reviewer'; no items from the start report
    // 'caught_up'.
    if (own.length > 0) report({ state: 'shown', count: own.length });
    else if (items.length > 0) report({ state: 'hidden', reason: 'not_reviewer' });
    else report({ state: 'caught_up', count: 0 });
    return own;
  } catch (error) {
    log.note('Home ABC review queue load failed:', error);
    report({ state: 'hidden', reason: 'query_failed' });
    return null;
  }
}

/** The next list to show. An equal one keeps the list on screen; the time of the last observation is not shown there. */
export function mergeAbcReview(
  current: AbcReviewQueue | null,
  answer: AbcReviewQueue | null,
): AbcReviewQueue | null {
  // The hidden marker doesn't outlive a failed read, because a read gives null only while the flag
  // is on. Rows that were read stay.
  if (answer === null) return current === ABC_REVIEW_HIDDEN ? null : current;
  // The marker and a queue read as empty both serialise to "[]". Without the identity checks,
  // switching the flag would leave the old one in place.
  const isSame =
    current !== null &&
    current !== ABC_REVIEW_HIDDEN &&
    answer !== ABC_REVIEW_HIDDEN &&
    shownFields(current) === shownFields(answer);
  return isSame ? current : answer;
}

/**
 * A field that the screen starts to show has to be added here, or a change in it alone never
 * reaches the screen. The order of items and of episode ids counts too.
 */
const shownFields = (items: AbcReviewQueue): string =>
  JSON.stringify(
    items.map((item) => [
      item.behaviorId,
      item.behaviorName,
      item.abcGoalId,
      item.patientId,
      item.observationCount,
      item.lastPerformerName,
      item.patientName,
      item.onCarePlan,
      item.episodeOfCareIds,
    ]),
  );
