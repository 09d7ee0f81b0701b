// The history of a target, narrowed to the people whose data the user wants to see.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import { useEffect, useMemo } from 'react';
import { isPlottableHistoryItem } from '../../../../components/charts/chartScores';
import { useMultiSelectChips } from '../../../../components/hooks/useMultiSelectChips';
import { useIsDesktop } from '../../../../components/page/layoutHooks';
import { type HistoryItem, isDataPointType } from '../../../../queries/targets/historyItem';
import type { StudentsParams } from '../../../../routes/routes';
import { idsEqual } from '../../../../shared/ids/idsEqual';
import { ProviderChips } from '../../../behaviors/objective/ProviderChips';
import type { CarePlanNavigation } from '../../../carePlan/CarePlanNavigation';
import { TargetHistoryTab } from '../../history/TargetHistoryTab';
import { useCommentReading } from '../../history/useCommentReading';
import { chartDetailsOf } from '../history/chartDetails';
import { addableMeasure } from './addableMeasure';
import type { TargetForm } from './useTargetForm';

interface HistoryTabProps {
  /**
   * Only the stored part is read here, so unsaved edits change neither the chart nor the list of
   * names.
   */
  readonly form: TargetForm;
  readonly reload: () => Promise<void>;
  readonly canEditCarePlan: boolean;
}

export function HistoryTab({ form: { saved, savedStatus }, reload, canEditCarePlan }: HistoryTabProps) {
  const { form, historyItems } = saved;
  const hideAddAffordance = useIsDesktop();
  const markRead = useCommentReading(reload);
  // Memoised because the effect behind useInitialProviders depends on this array: it is a new one
  // only when the history items are.
  const names = useMemo(() => performerNames(historyItems), [historyItems]);
  const chips = useMultiSelectChips(names);
  const { selected } = chips;
  useInitialProviders(historyItems, names, chips.toggle);
  // An empty choice means everyone, not no one. Otherwise only data points are filtered: with Ann
  // chosen out of Ann and Ben, Ben's data points go, while his items of other types stay. A data
  // point without a performer name is looked up as an empty string, which is never among the
  // names, so it goes as soon as someone is chosen.
  const items = useMemo(
    () =>
      selected.size === 0
        ? historyItems
        : historyItems.filter(
            ({ type, performerName }) => !isDataPointType(type) || selected.has(performerName ?? ''),
          ),
    [historyItems, selected],
  );
  // Derived from the narrowed items and not from the whole history, so that the details follow the
  // chips.
  const details = useMemo(() => chartDetailsOf(saved, items), [saved, items]);
  return (
    <TargetHistoryTab
      {...details}
      targetId={form.id}
      targetName={form.name}
      addedMeasure={addableMeasure(form) ?? undefined}
      patientName={form.patientName}
      patientId={form.patientId ?? undefined}
      canEditCarePlan={canEditCarePlan}
      normalisedStatus={savedStatus}
      hideAddAffordance={hideAddAffordance}
      showAddComment
      onMarkBtCommentRead={canEditCarePlan ? markRead : undefined}
      headerComponent={chips.showChips ? <ProviderChips names={names} chips={chips} /> : null}
    />
  );
}

/** Chooses the people that the screen was opened for; once, as the user goes on from there. */
function useInitialProviders(
  items: readonly HistoryItem[],
  names: readonly string[],
  choose: (name: string) => void,
): void {
  const navigation = useNavigation<CarePlanNavigation>();
  const { selectedProviderIds } = useRoute<RouteProp<StudentsParams, 'TargetConfiguration'>>().params;
  useEffect(() => {
    if (!selectedProviderIds) return;
    // Cleared before anyone is chosen. The effect also runs when a reload brings new items, and
    // has to find nothing to do then: the function it calls is the chips' toggle, and the user may
    // have chosen others meanwhile.
    navigation.setParams({ selectedProviderIds: undefined });
    const isWanted = (item: HistoryItem) => selectedProviderIds.some((id) => idsEqual(id, item.performerId));
    for (const name of names) {
      // Providers are asked for by id, but the chips go by name, so a name is chosen when at least
      // one item under it was recorded by a wanted id. Two people of the same name share one chip.
      // An id whose name has no plottable data has no chip and is passed over.
      if (items.some((item) => item.performerName === name && isWanted(item))) choose(name);
    }
  }, [selectedProviderIds, navigation, items, names, choose]);
}

/** Of those whose data the chart can show. */
const performerNames = (items: readonly HistoryItem[]): string[] =>
  [
    ...new Set(
      items
        .filter((item) => isPlottableHistoryItem(item, item.type))
        .flatMap(({ performerName }) => performerName || []),
    ),
  ].sort();
