// Connects the freeze of accounts with the gate that every write passes: a frozen account takes no write, one that is
// being frozen only those already under way. The user is told, at most every few seconds.
import { Alert } from 'react-native';
import { getAccountKey } from '../../ground/environment/environments';
import {
  type AdmissionOptions,
  setAdmissionProbe,
  setCommandRefusalListener,
} from '../../ground/platform/commandGate';
import { freezeState, refreshFrozenCache } from './records/frozenAccounts';
import { FROZEN_WRITE_REFUSED_MESSAGE } from './records/removedAccess';

const ALERT_INTERVAL_MS = 5_000;

let lastAlertAt = Number.NEGATIVE_INFINITY;

function refusalOf({ dataWrite }: AdmissionOptions): string | null {
  const state = freezeState(getAccountKey());
  return state === 'frozen' || (state === 'closing' && !dataWrite) ? FROZEN_WRITE_REFUSED_MESSAGE : null;
}

function showRefusal(message: string): void {
  if (message !== FROZEN_WRITE_REFUSED_MESSAGE || Date.now() - lastAlertAt < ALERT_INTERVAL_MS) return;
  lastAlertAt = Date.now();
  Alert.alert('Not saved', message);
}

export function installFrozenWriteRefusal(): void {
  setAdmissionProbe(refusalOf);
  setCommandRefusalListener(showRefusal);
  void refreshFrozenCache();
}
