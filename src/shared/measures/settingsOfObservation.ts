import { OBSERVATION_CODE_IDS, type ObservationCodeId } from '../../config/clinicalIds';
import type { DurationType } from '../time/durations';

const CODES = OBSERVATION_CODE_IDS;

interface SettingsOfObservation {
  readonly durationType?: DurationType;
  readonly ratePeriod?: 'perHour' | 'perMinute';
}

const SETTINGS: Readonly<Record<string, SettingsOfObservation>> = {
  [CODES.Count]: {},
  [CODES.AverageDuration]: { durationType: 'AverageDuration' },
  [CODES.TotalDuration]: { durationType: 'TotalDuration' },
  [CODES.Prompt]: {},
  [CODES.DTTGoal]: {},
  [CODES.TaskAnalysis]: {},
  [CODES.RatePerMinute]: { ratePeriod: 'perMinute' },
  [CODES.RatePerHour]: { ratePeriod: 'perHour' },
  [CODES.SessionNarrative]: {},
  [CODES.AbcObservation]: {},
} satisfies Record<ObservationCodeId, SettingsOfObservation>;

/**
 * How a target was set up when its data were taken, as far as the observation's code, in lower case, tells. It may be set up
 * anew by now.
 */
export const settingsOfObservation = (codeId: string): SettingsOfObservation => SETTINGS[codeId] ?? {};
