// The observation tab of a target outside edit mode: what its form of measure is recorded with, or what was recorded.
import { useMemo } from 'react';
import { isCountDetail, isDurationDetail } from '../../../services/observations/scores';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import { isBeforeSession } from '../frame/collectionView';
import { FloatingScoreBadge } from '../score/FloatingScoreBadge';
import { NoDataCard } from '../score/NoDataCard';
import { TrialProgressBar } from '../score/TrialProgressBar';
import { CountCard } from './CountCard';
import { DurationCard } from './DurationCard';
import type { EntryProps } from './EntryProps';
import { entryFigures, isAveragedSkillDuration, isPercentScored } from './entryFigures';
import { PeriodRateCard } from './PeriodRateCard';
import { RecordedItems } from './RecordedItems';
import { DttCard, PromptingCard } from './TrialEntryCards';
import { UndoRow } from './UndoRow';
import { ZeroConfirmation } from './ZeroConfirmation';

type MeasureEntryProps = Pick<EntryProps, 'view' | 'target'> & { readonly sessionMinutes: number };

export function MeasureEntry({ view, target, sessionMinutes }: MeasureEntryProps) {
  const components = useDataCollectionStore((state) => state.currentComponents);
  const figures = useMemo(
    () => entryFigures(view, target, components, sessionMinutes),
    [view, target, components, sessionMinutes],
  );
  const entry = { view, target, figures };
  return (
    <>
      <Progress {...entry} />
      <SessionScore {...entry} />
      <EntryCardOf {...entry} />
      {view.cardMode === 'post_session_no_data' ? <NoDataCard /> : null}
      {view.isLiveMode ? <UndoRow {...entry} /> : null}
      <RecordedItems {...entry} />
    </>
  );
}

function EntryCardOf(entry: EntryProps) {
  const { view, target } = entry;
  const { formOfMeasureDetail: detail } = target;
  if (isPercentScored(detail)) {
    if (!view.isLiveMode && !isBeforeSession(view)) return null;
    return detail === 'dtt' ? <DttCard {...entry} /> : <PromptingCard {...entry} />;
  }
  if (view.cardMode === 'post_session_no_data') return null;
  if (view.cardMode === 'post_session_zero') return <ZeroConfirmation target={target} />;
  if (isCountDetail(detail)) return <CountCard {...entry} />;
  if (isDurationDetail(detail)) return <DurationCard {...entry} />;
  return detail === 'rate_observation_period' ? <PeriodRateCard {...entry} /> : null;
}

function Progress({ view, target, figures }: EntryProps) {
  const { formOfMeasureDetail: detail } = target;
  const { items, correct, expected, isMinimumMet } = figures;
  const hasTrials = isPercentScored(detail) || isAveragedSkillDuration(target);
  const isShown = view.isLiveMode || view.disabledReason === 'session_not_started';
  if (!hasTrials || !isShown || items.length >= expected) return null;
  return (
    <TrialProgressBar
      current={items.length}
      expected={expected}
      minimum={target.minTrials}
      isMinimumTrialsMet={isMinimumMet}
      correctTrials={isPercentScored(detail) ? correct : undefined}
      showScoreWhenComplete={isPercentScored(detail)}
    />
  );
}

function SessionScore({ view, target, figures }: EntryProps) {
  const { items, correct, percent, isMinimumMet } = figures;
  const isShown = view.cardMode === 'post_session_data' && isPercentScored(target.formOfMeasureDetail);
  if (!isShown || items.length === 0) return null;
  return (
    <FloatingScoreBadge
      scorePercent={percent}
      correctSteps={correct}
      totalSteps={items.length}
      stepNoun="Trials"
      isMinTrialsMet={isMinimumMet}
    />
  );
}
