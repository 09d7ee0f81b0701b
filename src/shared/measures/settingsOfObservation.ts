import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';

const { TotalDuration, AverageDuration, RatePerHour, RatePerMinute } = OBSERVATION_CODE_IDS;

interface SettingsOfObservation {
  readonly durationType?: 'TotalDuration' | 'AverageDuration';
  readonly ratePeriod?: 'perHour' | 'perMinute';
}

const SETTINGS: Readonly<Record<string, SettingsOfObservation>> = {
  [TotalDuration]: { durationType: 'TotalDuration' },
  [AverageDuration]: { durationType: 'AverageDuration' },
  [RatePerHour]: { ratePeriod: 'perHour' },
  [RatePerMinute]: { ratePeriod: 'perMinute' },
};

/**
 * How a target was set up when its data were taken, as far as the observation's code, in lower case, tells. It may be set up
 * anew by now.
 */
export const settingsOfObservation = (codeId: string): SettingsOfObservation => SETTINGS[codeId] ?? {};
