// Features that need more than one flag, or that are asked for in many places.
import { featureFlagService } from './featureFlagService';

export function isBrevanPushEnabled(): boolean {
  return featureFlagService.isEnabled('enableBrevanPush');
}

export function isDarkModeEnabled(): boolean {
  return featureFlagService.isEnabled('enableDarkMode');
}

export function isPhaseProgressionEnabled(): boolean {
  // Phase progression works only together with sending changes to Brevan 3.0, so with
  // enableBrevanPush off this is false even when enablePhaseProgression itself is on.
  return isBrevanPushEnabled() && featureFlagService.isEnabled('enablePhaseProgression');
}

export function isTaPromptingStepRulesEnabled(): boolean {
  return isBrevanPushEnabled() && featureFlagService.isEnabled('enableTaPromptingStepRules');
}

export function isTargetCommentsInNarrativeEnabled(): boolean {
  // Both must be on: enableTargetComments defaults to true and enableTargetCommentsInNarrative to
  // false, so by defaults alone this is false.
  return (
    featureFlagService.isEnabled('enableTargetComments') &&
    featureFlagService.isEnabled('enableTargetCommentsInNarrative')
  );
}
