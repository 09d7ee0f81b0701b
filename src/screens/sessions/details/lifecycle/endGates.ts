// What keeps a session from ending: a time that still runs, and an ABC observation that was never finished. Both would be
// lost or left half done. Such an observation also keeps it from its submit: another device may have begun it.

import { Alert } from 'react-native';
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import { logger } from '../../../../ground/logger/logger';
import { ask } from '../../../../ground/platform/ask';
import { listUnfinishedAbcObservations } from '../../../../services/behaviors/abcObservations';
import { isDirectTreatmentClass } from '../../../../services/sessions/status/sessionStatusRules';
import { abcStartedSuffix } from '../observations/abcStartedSuffix';
import type { ActiveStopwatch } from '../stopwatches/readStoredStopwatches';

const RUNNING_TIMERS_TITLE = 'Running timers';
const UNREACHABLE_TIMERS_TEXT =
  'These targets are no longer on this session, so their timers cannot be stopped or saved. ' +
  'Ending the session will discard their elapsed time.';

const log = logger.child('SessionDetailsScreen');

export function showRunningTimers(stopwatches: readonly ActiveStopwatch[]): void {
  Alert.alert(RUNNING_TIMERS_TITLE, runningTimersText(stopwatches), [{ text: 'OK' }]);
}

/** For stopwatches that no row offers any more. True when their time may be dropped. */
export function askToDropTimers(stopwatches: readonly ActiveStopwatch[]): Promise<boolean> {
  return ask(RUNNING_TIMERS_TITLE, `${runningTimersText(stopwatches)}\n\n${UNREACHABLE_TIMERS_TEXT}`, [
    { text: 'Cancel', answer: false, style: 'cancel' },
    { text: 'End Without Timers', answer: true, style: 'destructive' },
  ]);
}

/** Whether the session has no unfinished ABC observation. A failed read lets it go on. */
export async function hasNoUnfinishedAbc(
  sessionId: string,
  encounterClass: string,
  step: 'ending' | 'submitting' = 'ending',
): Promise<boolean> {
  if (!featureFlagService.isEnabled('enableAbcObservation') || !isDirectTreatmentClass(encounterClass)) {
    return true;
  }
  try {
    const unfinished = await listUnfinishedAbcObservations(sessionId);
    if (unfinished.length === 0) return true;
    log.info('End blocked — session has unfinished ABC observations', { count: unfinished.length, step });
    const list = numbered(unfinished.map((item) => item.behaviorName + abcStartedSuffix(item)));
    Alert.alert(
      'Unfinished ABC observations',
      `An ABC observation is still unfinished. Please finish or discard it on the Observations tab before ${step} ` +
        `your session.\nUnfinished observations for the following behaviors:\n${list}`,
      [{ text: 'OK' }],
    );
    return false;
  } catch (error) {
    log.warn(`Failed to check unfinished ABC observations before ${step}`, error);
    return true;
  }
}

function runningTimersText(stopwatches: readonly ActiveStopwatch[]): string {
  const list = numbered(stopwatches.map(({ targetId, targetName }) => targetName || targetId));
  return (
    'A timer is still running. Please stop the timer before ending your session.\n' +
    `Running stopwatches for the following targets:\n${list}`
  );
}

const numbered = (texts: readonly string[]): string =>
  texts.map((text, index) => `${index + 1}. ${text}`).join(',\n');
