// Decides conflicts group by group. The status of a session and its validation follow fixed rules; of any other group
// the server's values win as soon as it changed one of them, save for the times that only this device has measured.

import { optionSetLabelForConflict } from './optionSetLabels';
import type { PropertyConflict } from './PropertyConflict';
import { MEASURED_TIMES, propertyGroupsOf } from './propertyGroups';

type Side = 'local' | 'remote';
type Decision = Side | { customValue: string };

/** The status of the server over which a local one wins. */
const LOCAL_STATUS_WINS_OVER: Readonly<Record<string, readonly string[]>> = {
  InProgress: ['Scheduled'],
  ReadytoSubmit: ['Scheduled', 'Incomplete'],
  Incomplete: ['Scheduled'],
  Canceled: ['Scheduled', 'ReadytoSubmit', 'Incomplete'],
};

export function applyPropertyGroups(table: string, conflicts: readonly PropertyConflict[]): void {
  const groups = propertyGroupsOf(table);
  const open = conflicts.filter((conflict) => !conflict.handled);
  const isIn = (names: readonly string[]) => (conflict: PropertyConflict) =>
    names.includes(conflict.propertyName.toLowerCase());
  for (const { groupName, propertyNames } of groups) {
    const members = open.filter(isIn(propertyNames));
    const decision = groupDecision(groupName, members);
    for (const member of members) decide([member], isMeasuredHere(member) ? 'local' : decision);
  }
  // Columns outside the groups have nothing to do with each other.
  const isGrouped = isIn(groups.flatMap(({ propertyNames }) => propertyNames));
  for (const conflict of open) {
    if (!isGrouped(conflict)) decide([conflict], serverUnlessUnchanged([conflict]));
  }
}

/** Labels of the session status. */
function statusConflictDirection(
  local: string,
  remote: string,
  base: string | null,
  isLocalChanged = true,
  isRemoteChanged = true,
): Side {
  if (!isLocalChanged) return 'remote';
  if (!isRemoteChanged) return 'local';
  const isLocalStronger =
    remote === 'InProgress' ||
    local === 'Submitted' ||
    (LOCAL_STATUS_WINS_OVER[local]?.includes(remote) ?? false) ||
    // The session was canceled before, and somebody here brought it back.
    (local === 'Scheduled' && remote === 'Canceled' && base === 'Canceled');
  return isLocalStronger ? 'local' : 'remote';
}

function groupDecision(groupName: string, members: readonly PropertyConflict[]): Decision {
  const keyed = (column: string) => members.find(({ propertyName }) => propertyName.toLowerCase() === column);
  const status = groupName === 'Status' ? keyed('statuscode') : undefined;
  if (status) {
    const label = (value: unknown) => optionSetLabelForConflict('statuscode', value);
    const { localValue, remoteValue, baseValue, isLocalChanged, isRemoteChanged } = status;
    const base = baseValue === null || baseValue === undefined ? null : label(baseValue);
    return statusConflictDirection(
      label(localValue),
      label(remoteValue),
      base,
      isLocalChanged,
      isRemoteChanged,
    );
  }
  const validation = groupName === 'Validation' ? keyed('kvt_validationstatus') : undefined;
  return validation ? validationDecision(validation) : serverUnlessUnchanged(members);
}

function validationDecision(conflict: PropertyConflict): Decision {
  if (!conflict.isLocalChanged) return 'remote';
  if (!conflict.isRemoteChanged) return 'local';
  const [local, remote] = [conflict.localValue, conflict.remoteValue].map((value) =>
    optionSetLabelForConflict('kvt_validationstatus', value),
  );
  if (local === 'Pending') return 'local';
  // The server failed to validate what has changed since: it has to look again.
  return remote === 'Error' && local !== 'Error' ? { customValue: 'Pending' } : 'remote';
}

const isMeasuredHere = (conflict: PropertyConflict): boolean =>
  MEASURED_TIMES.includes(conflict.propertyName.toLowerCase()) &&
  conflict.isLocalChanged &&
  !conflict.isRemoteChanged &&
  Boolean(conflict.localValue);

const serverUnlessUnchanged = (conflicts: readonly PropertyConflict[]): Side =>
  conflicts.some(({ isRemoteChanged }) => isRemoteChanged) ? 'remote' : 'local';

function decide(conflicts: readonly PropertyConflict[], decision: Decision): void {
  for (const conflict of conflicts) {
    if (decision === 'local') conflict.takeLocal();
    else if (decision === 'remote') conflict.takeRemote();
    else conflict.updateValue(decision.customValue);
  }
}
