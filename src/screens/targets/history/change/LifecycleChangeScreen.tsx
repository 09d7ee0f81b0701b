// A change of a target's phase or prompt level. An editor can move it to the day on which it really happened, between the
// changes before and after it.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { useCallback, useState } from 'react';
import { useLoaded } from '../../../../components/hooks/useLoaded';
import { usePalette } from '../../../../components/hooks/usePalette';
import { GroupedList } from '../../../../components/lists/GroupedList';
import { confirmLeavePage } from '../../../../components/page/confirmLeavePage';
import { formatDate } from '../../../../ground/dates/formatDates';
import { spacing } from '../../../../ground/theme/themeTokens';
import type { HistoryItem, HistoryItemType } from '../../../../queries/targets/historyItem';
import { loadTargetHistoryItems } from '../../../../queries/targets/targetHistory';
import { updateLifecycleChangeDate } from '../../../../queries/targets/updateLifecycleChangeDate';
import type { StudentsParams } from '../../../../routes/routes';
import { idsEqual } from '../../../../shared/ids/idsEqual';
import { parseDateMs } from '../../../../shared/time/dates';
import { ConfigurationRow } from '../../../behaviors/configuration/ConfigurationRow';
import { EditScreen } from '../../config/EditScreen';
import { LoadingScreen } from '../../config/LoadingScreen';
import type { HistoryNavigation } from '../dataPointRoutes';
import { HistoryItemColumn } from '../HistoryItemColumn';
import { openHistoryItem } from '../openHistoryItem';
import { PickedDateField } from '../PickedDateField';
import { QualifyingSessionList } from './QualifyingSessionList';
import { type Neighbours, withDay } from './withDay';

/**
 * Each kind maps to the type of its history items, the texts on the screen and the name that
 * useLoaded and EditScreen get.
 */
const CHANGES = {
  phase: { type: 'phaseChange', title: 'Phase Change', label: 'Phase', name: 'PhaseChangeScreen' },
  prompt: { type: 'promptChange', title: 'Prompt Change', label: 'Prompt', name: 'PromptChangeScreen' },
} as const;

/** Data count anew from a change of the taught steps, too: it stays in the phase in which it was made. */
const NEIGHBOUR_TYPES: Readonly<Record<ChangeKind, readonly HistoryItemType[]>> = {
  phase: ['phaseChange', 'stepChange'],
  prompt: ['promptChange'],
};

const LEAVE_FOR_EARLIER_CHANGE = {
  title: 'Discard your date change?',
  message: 'The date you picked has not been saved. It will be lost if you open the earlier phase change.',
  discard: 'Discard',
};

/**
 * Taken from the keys of CHANGES, so a kind added there makes the compiler ask for its entry in
 * NEIGHBOUR_TYPES as well.
 */
type ChangeKind = keyof typeof CHANGES;

interface ShownChange {
  readonly item: HistoryItem;
  /**
   * The nearest older change of the same type, offered as a link. It can be older than
   * neighbours.earlier, since a step change may lie between two phase changes.
   */
  readonly earlier: HistoryItem | undefined;
  /**
   * The limits within which the date may move, taken from the items directly next to this one.
   */
  readonly neighbours: Neighbours;
}

export const PhaseChangeScreen = () => <LifecycleChangeScreen kind="phase" />;
export const PromptChangeScreen = () => <LifecycleChangeScreen kind="prompt" />;

/** Both changes take the same parameters. */
const useChangeParams = () => useRoute<RouteProp<StudentsParams, 'PhaseChange'>>().params;

/**
 * Loads the change and its surroundings, and leaves the editing to ChangeForm, which is mounted
 * once there is a change to start its state from.
 */
function LifecycleChangeScreen({ kind }: { readonly kind: ChangeKind }) {
  const { targetId, activityId, historyListsInactive } = useChangeParams();
  const { title, name } = CHANGES[kind];
  const load = useCallback(async (): Promise<ShownChange | null> => {
    // Whether inactive phase changes are listed matters beyond the display: it decides which items
    // stand next to this one, and so how far its date can move.
    const items = await loadTargetHistoryItems(targetId, {
      listsInactivePhaseChanges: historyListsInactive,
    });
    const row = items.filter((item) => NEIGHBOUR_TYPES[kind].includes(item.type));
    const index = row.findIndex(({ id }) => idsEqual(id, activityId));
    const item = row[index];
    // An id that isn't in the row gives index -1, and row[-1] is undefined, so the load ends in
    // null and the screen says that the change was not found.
    if (!item) return null;
    // This relies on the items coming newest first: the next index is the older neighbour, the
    // previous one the newer. For the newest change, row[-1] is undefined and there is no later
    // limit. Take the row phase C, step change, phase B, phase A and open C: the step change
    // limits the date, while the link below leads to phase B.
    const neighbours = { earlier: timeOf(row[index + 1]), later: timeOf(row[index - 1]) };
    return { item, earlier: row.slice(index + 1).find((other) => other.type === item.type), neighbours };
  }, [targetId, activityId, historyListsInactive, kind]);
  const { value, ...loaded } = useLoaded(name, load);
  if (!value) return <LoadingScreen title={title} loaded={loaded} notFound="Change not found." />;
  // The key mounts a fresh form when another change is shown. Without it the dates held in state
  // would stay those of the change before.
  return <ChangeForm key={value.item.id} kind={kind} change={value} />;
}

function ChangeForm({ kind, change }: { readonly kind: ChangeKind; readonly change: ShownChange }) {
  const { item, earlier, neighbours } = change;
  const params = useChangeParams();
  const { targetId, targetName, canEdit = false } = params;
  const navigation = useNavigation<HistoryNavigation>();
  const palette = usePalette();
  // Parsed once and kept, so that a later render doesn't shift the date that edits are measured
  // against.
  const [savedDate] = useState(() => new Date(parseDateMs(item.date)));
  const [date, setDate] = useState(savedDate);
  const { title, label, name } = CHANGES[kind];
  // Compared by time, because withDay returns a new Date at each pick. Picking the saved day again
  // makes the form clean, provided the saved time lies within the limits.
  const isDirty = date.getTime() !== savedDate.getTime();
  const openEarlier = () => {
    if (!earlier) return;
    const open = () => {
      // The picked date is put back first, so that the form is clean when the other change opens
      // and no longer shows the dropped date on return.
      setDate(savedDate);
      openHistoryItem(navigation, earlier, {
        targetId,
        targetName,
        canEditCarePlan: canEdit,
        listsInactivePhaseChanges: params.historyListsInactive,
      });
    };
    if (isDirty) confirmLeavePage(open, LEAVE_FOR_EARLIER_CHANGE);
    else open();
  };
  // Each pick starts from savedDate, not from the date picked last, so a time that was pushed to a
  // limit doesn't stick. Say the change was saved at 14:30 and the earlier neighbour is from 16:00
  // two days before: picking that day gives 16:00:01, and picking the day after it gives 14:30
  // again. The sessions are listed for a phase change made automatically, as a prompt change or
  // one made by a person has no phase rule to explain.
  return (
    <EditScreen
      name={name}
      title={title}
      isDirty={isDirty}
      isEditable={canEdit}
      onSave={() => updateLifecycleChangeDate(kind, item.id, date)}
    >
      <HistoryItemColumn targetName={targetName}>
        <GroupedList separatorInset={spacing.md}>
          <ConfigurationRow label={label} value={item.changeLabel ?? '—'} valueColor={palette.text} />
          {canEdit ? (
            <PickedDateField
              label="Date of change"
              date={date}
              minimumDate={neighbours.earlier}
              maximumDate={neighbours.later}
              onChange={(day) => setDate(withDay(savedDate, day, neighbours))}
            />
          ) : (
            <ConfigurationRow label="Date" value={item.date ? formatDate(item.date) : '—'} />
          )}
          <ConfigurationRow label="Changed by" value={changedBy(item)} valueFlex />
          {earlier ? (
            <ConfigurationRow
              label={`Earlier ${title.toLowerCase()}`}
              value={earlier.changeLabel ?? ''}
              onPress={openEarlier}
            />
          ) : null}
        </GroupedList>
        {kind === 'phase' && item.isAutoChange ? (
          <QualifyingSessionList targetId={targetId} activityId={item.id} />
        ) : null}
      </HistoryItemColumn>
    </EditScreen>
  );
}

/**
 * No item, or one without a date, gives undefined. In withDay that leaves the earlier side open,
 * and makes the present moment the limit on the later side.
 */
const timeOf = (item: HistoryItem | undefined): Date | undefined =>
  item?.date ? new Date(parseDateMs(item.date)) : undefined;

/**
 * Missing parts are dropped before joining, so a name without a title has no stray comma, and a
 * dash stands where both are missing.
 */
const changedBy = ({ isAutoChange, performerName, performerTitle }: HistoryItem): string =>
  isAutoChange ? 'Automatic' : [performerName, performerTitle].filter(Boolean).join(', ') || '—';
