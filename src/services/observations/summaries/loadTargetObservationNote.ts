// The clinician's comment on a target in a session.
import { databaseService } from '../../../database/databaseService';
import { isTargetCommentsInNarrativeEnabled } from '../../../ground/flags/combinedFlags';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { combineGuids } from '../../../ground/ids/ids';
import { parseObservationNote, VALUE_TEXT_COLUMN } from '../../../shared/observations/observationNotes';

export interface TargetObservationNote {
  readonly text: string;
  readonly includeInNarrative: boolean;
}

/**
 * The note shares one observation row per target and session, found by an id that combineGuids
 * builds from both; the order of its two arguments must match the one used when storing.
 */
export async function loadTargetObservationNote(
  sessionId: string,
  targetId: string,
): Promise<TargetObservationNote> {
  // With the flag off the database isn't asked at all.
  if (!featureFlagService.isEnabled('enableTargetComments')) return { text: '', includeInNarrative: false };
  const [row] = await databaseService.executeSql<{ text: unknown }>(
    `SELECT ${VALUE_TEXT_COLUMN} AS text FROM msemr_observation WHERE id = ?`,
    [combineGuids(targetId, sessionId)],
  );
  // Without a stored row the destructured row is undefined, so the parser gets undefined as its
  // text.
  const { text, includeInNarrative } = parseObservationNote(row?.text);
  // The stored choice counts only while the narrative flag is on too.
  return { text, includeInNarrative: includeInNarrative && isTargetCommentsInNarrativeEnabled() };
}
