// What the rows of a session's targets record without opening a target, and what a swipe takes back.
import { useMemo, useState } from 'react';
import { useEventCallback } from '../../../../components/hooks/useEventCallback';
import { announceForAccessibility } from '../../../../components/page/announceForAccessibility';
import type { TargetListItem } from '../../../../services/observations/TargetListItem';
import { objectiveName } from '../../../../services/observations/targetRules';
import { measureOf } from '../../../../shared/measures/MEASURES';
import { useDataCollectionStore } from '../../../../stores/observations/useDataCollectionStore';
import { itemNoun } from '../../../observations/cards/measureWords';
import type { SessionStopwatches } from '../stopwatches/SessionStopwatches';
import { isConfirmedZeroCount, isTimed } from '../targetRow/quickEntryRules';
import type { TargetRowCallbacks } from '../targetRow/SessionTargetRow';
import { readSessionTargetList } from './sessionTargetList';

export interface QuickEntry {
  /** Targets that the clinician has begun with on this screen. */
  readonly startedIds: ReadonlySet<string>;
  readonly callbacks: TargetRowCallbacks;
}

/**
 * The flag is set only when a swipe undoes a target recorded in steps; other ways of opening leave
 * it out.
 */
export type OpenTarget = (target: TargetListItem, undoLastTaskAnalysisStep?: boolean) => void;

/**
 * A row calls a callback with its target's id; the target is then looked up in the store, and the
 * entry goes either to the store, to the stopwatches or, where the row can't record it, to the
 * target's own screen. The started ids live in this hook alone and cover what has begun without a
 * record yet.
 */
export function useQuickEntry(
  sessionId: string,
  stopwatches: SessionStopwatches,
  openTarget: OpenTarget,
): QuickEntry {
  const [startedIds, setStartedIds] = useState<ReadonlySet<string>>(new Set());
  const open = useEventCallback(openTarget);
  // Asked through a callback, so that startedIds needn't be a dependency of the memo below.
  const isStarted = useEventCallback((id: string) => startedIds.has(id));

  const callbacks = useMemo((): TargetRowCallbacks => {
    // Read anew at each call: the callbacks outlive a render, and a state caught once would grow
    // old.
    const store = () => useDataCollectionStore.getState();
    // Makes a new set instead of adding to the old one, because React skips the redraw when it is
    // given the same object.
    const markStarted = (id: string) => setStartedIds((ids) => new Set([...ids, id]));
    const unmarkStarted = (id: string) =>
      setStartedIds((ids) => new Set([...ids].filter((started) => started !== id)));
    // Finds nothing while the store holds another session, since the list of targets is then
    // empty.
    const find = (id: string) => readSessionTargetList(sessionId).targets.find((listed) => listed.id === id);
    /** Does nothing for a target that has left the list. */
    const withTarget = (act: (target: TargetListItem) => void) => (id: string) => {
      const target = find(id);
      if (target) act(target);
    };

    /** The row shows what it has recorded; whoever can't see it hears that, and nothing when the entry was refused. */
    const recordAloud = (record: (id: string) => void) => (id: string) => {
      // The total is compared before and after, so the record has to be in the store by the time
      // record returns. A total going from 2 to 3 is announced; one that stays at 2 was refused
      // and is passed over. The second lookup is needed to get the target as it is after the
      // entry.
      const before = find(id)?.totalTrials;
      record(id);
      const target = find(id);
      if (target && target.totalTrials !== before) announceForAccessibility(collectedText(target));
    };

    // A pressed button only changes its name, which screen readers don't tell.
    const startPeriod = (target: TargetListItem) => {
      stopwatches.startPeriod(target);
      announceForAccessibility('Timer started');
    };
    const pause = (id: string) => {
      stopwatches.pause(id);
      announceForAccessibility('Timer paused');
    };
    const resume = (id: string) => {
      stopwatches.resume(id);
      announceForAccessibility('Timer resumed');
    };
    // With nothing recorded, only the stopwatch and the started mark are dropped and the store is
    // left alone. Otherwise the store takes back the last record first, and the stopwatch follows.
    const undoTiming = (target: TargetListItem) => {
      const { id, hasObservations, totalTrials } = target;
      if (!hasObservations) {
        stopwatches.forget(id);
        unmarkStarted(id);
        return;
      }
      store().undoInlineObservation(id);
      // The total is from before the undo. With 3, two records remain and the stopwatch is reset;
      // with 1, none remains, so it is forgotten unless the target was started on this screen.
      if (totalTrials > 1 || isStarted(id)) stopwatches.reset(id);
      else stopwatches.forget(id);
    };
    // The order of the cases matters. Steps are undone on the target's own screen, and timed
    // targets need their stopwatch handled as well, so both are sorted out before the plain cases.
    const undo = (target: TargetListItem) => {
      const { id } = target;
      if (measureOf(target).entry === 'steps') open(target, true);
      else if (isTimed(target)) undoTiming(target);
      else if (!target.hasObservations && !isConfirmedZeroCount(target)) unmarkStarted(id);
      else store().undoInlineObservation(id);
    };

    return {
      onInlineCount: recordAloud((id) => store().addInlineCountObservation(id)),
      onInlineDttYes: recordAloud((id) => store().addInlineDttObservation(id, true)),
      onInlineDttNo: recordAloud((id) => store().addInlineDttObservation(id, false)),
      onSwipeFlagStart: markStarted,
      onSwipeStart: withTarget((target) => {
        // Only a period can be started from the row by this swipe; other measures open the target.
        if (measureOf(target).entry === 'period') startPeriod(target);
        else open(target);
      }),
      onSwipeUndo: withTarget(undo),
      onDurationStart: withTarget((target) => {
        stopwatches.start(target);
        // Unlike a period, a duration is marked as started, which makes a later undo reset its
        // stopwatch instead of forgetting it.
        markStarted(target.id);
        announceForAccessibility('Timer started');
      }),
      onDurationPause: pause,
      onDurationResume: resume,
      onDurationStop: recordAloud(withTarget((target) => stopwatches.stopDuration(target))),
      onRateOpStart: withTarget(startPeriod),
      onRateOpCount: (id) => {
        stopwatches.count(id);
        // The count is read back after the press has been added, so the second press says "Count
        // 2".
        announceForAccessibility(`Count ${stopwatches.countOf(id)}`);
      },
      onRateOpPause: pause,
      onRateOpResume: resume,
      onRateOpStop: recordAloud(withTarget((target) => stopwatches.stopPeriod(target))),
    };
  }, [sessionId, stopwatches, open, isStarted]);
  return { startedIds, callbacks };
}

/** "Names colors, Trial 3, Yes". */
function collectedText(target: TargetListItem): string {
  // Empty parts fall out: without an objective name the text runs from the name straight to the
  // item. The last response is added only for measures entered by trial, so a count ends with its
  // number, as in "Occurrence 1".
  const { name, totalTrials, lastResponse } = target;
  const isAnswered = measureOf(target).entry === 'trial';
  const item = `${itemNoun(target)} ${totalTrials}`;
  return [name, objectiveName(target), item, isAnswered && lastResponse].filter(Boolean).join(', ');
}
