// Decides for the gate that every write passes: a frozen account takes no write, one that is being frozen only those
// already under way, and a support session changes nothing but what a sync brings. The user is told, at most every few
// seconds.
import { Alert } from 'react-native';
import { getAccountKey } from '../../ground/environment/environments';
import {
  type AdmissionOptions,
  setAdmissionProbe,
  setCommandRefusalListener,
} from '../../ground/platform/commandGate';
import { freezeState, refreshFrozenCache } from './records/frozenAccounts';
import { FROZEN_WRITE_REFUSED_MESSAGE } from './records/removedAccess';
import { SUPPORT_READ_ONLY_MESSAGE } from './records/supportSession';
import { mayWrite } from './records/whoIsHere';

const ALERT_INTERVAL_MS = 5_000;
/** Each press of a support engineer gets its answer; one press may be refused several times. */
const SUPPORT_ALERT_INTERVAL_MS = 1_000;
const TOLD: ReadonlySet<string> = new Set([FROZEN_WRITE_REFUSED_MESSAGE, SUPPORT_READ_ONLY_MESSAGE]);

let lastAlertAt = Number.NEGATIVE_INFINITY;

function refusalOf({ dataWrite, isQueued = false }: AdmissionOptions): string | null {
  if ((!dataWrite || isQueued) && !mayWrite()) return SUPPORT_READ_ONLY_MESSAGE;
  const state = freezeState(getAccountKey());
  return state === 'frozen' || (state === 'closing' && !dataWrite) ? FROZEN_WRITE_REFUSED_MESSAGE : null;
}

function showRefusal(message: string): void {
  const interval = message === SUPPORT_READ_ONLY_MESSAGE ? SUPPORT_ALERT_INTERVAL_MS : ALERT_INTERVAL_MS;
  if (!TOLD.has(message) || Date.now() - lastAlertAt < interval) return;
  lastAlertAt = Date.now();
  Alert.alert('Not saved', message);
}

export function installFrozenWriteRefusal(): void {
  setAdmissionProbe(refusalOf);
  setCommandRefusalListener(showRefusal);
  void refreshFrozenCache();
}
