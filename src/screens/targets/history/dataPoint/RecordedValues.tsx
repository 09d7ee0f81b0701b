// The single trials or episodes of a stored data point.
import { useState } from 'react';
import { View } from 'react-native';
import { formatTime } from '../../../../ground/dates/formatDates';
import { spacing } from '../../../../ground/theme/themeTokens';
import type { DataPoint } from '../../../../services/observations/manualEntries/loadDataPoint';
import type { ObservationComponent } from '../../../../services/observations/scores';
import type { TargetListItem } from '../../../../services/observations/TargetListItem';
import type { EntryKind } from '../../../../shared/measures/entries';
import { measureOf } from '../../../../shared/measures/MEASURES';
import { formatDurationMs } from '../../../../shared/time/durations';
import { ConfigurationRow } from '../../../behaviors/configuration/ConfigurationRow';
import { FormSection } from '../../../behaviors/configuration/FormSection';
import { TaskAnalysisTrialCard } from '../../../observations/taskAnalysis/TaskAnalysisTrialCard';
import { MethodLine } from './MethodLine';

interface RecordedValuesProps {
  readonly target: TargetListItem;
  readonly dataPoint: DataPoint;
}

/**
 * Steps are sorted out first, because their values lie in trials and not in entries. They are
 * shown even if entries is empty, while the other kinds then show nothing.
 */
export function RecordedValues(props: RecordedValuesProps) {
  const { target, dataPoint } = props;
  const { entry: kind } = measureOf(target);
  if (kind === 'steps') return <RecordedTrials {...props} />;
  // Each event is one, whatever else its entry holds.
  if (dataPoint.entries.length === 0 || kind === 'event') return null;
  // Chosen once for the whole list, so that title and rows agree: 'Trial' gives the title TRIALS
  // and the rows Trial 1, Trial 2. The added S suits each noun that nounOf returns.
  const noun = nounOf(kind, dataPoint.entries);
  return (
    <FormSection title={`${noun.toUpperCase()}S`}>
      {dataPoint.entries.map((entry, index) => (
        <ConfigurationRow key={entry.id} label={`${noun} ${index + 1}`} value={entryText(kind, entry)} />
      ))}
    </FormSection>
  );
}

/** A rate over the whole session counts single occurrences, which last no time. */
function nounOf(kind: EntryKind, entries: readonly ObservationComponent[]): string {
  // One entry with a duration above zero is enough to call all of them periods. Zero counts like a
  // missing duration.
  if (kind === 'period' && entries.some(({ durationMs }) => durationMs)) return 'Period';
  return kind === 'period' || kind === 'episode' ? 'Occurrence' : 'Trial';
}

function entryText(kind: EntryKind, entry: ObservationComponent): string {
  switch (kind) {
    case 'promptedTrial':
      // The name of the prompt level wins over the result. Without either, the trial reads as
      // incorrect.
      return entry.promptLevelName ?? (entry.isCorrect ? 'Correct' : 'Incorrect');
    case 'episode':
      return formatDurationMs(entry.durationMs);
    case 'period':
      // A value of 4 with a duration reads '4 in' and then the duration, and a missing value
      // counts as 0. Without a duration the time of day is shown instead.
      return entry.durationMs
        ? `${entry.value ?? 0} in ${formatDurationMs(entry.durationMs)}`
        : formatTime(entry.timestamp);
    // Steps and events don't get this far, since RecordedValues returns earlier for them. Their
    // cases keep the switch complete for EntryKind, so a string is returned for each kind.
    case 'trial':
    case 'steps':
    case 'event':
    case 'choices':
      return entry.isCorrect ? 'Yes' : 'No';
  }
}

function RecordedTrials({ target, dataPoint }: RecordedValuesProps) {
  // The first trial starts open. Just one id is held, so opening a card closes the other, and
  // pressing the open one leaves all closed.
  const [expandedId, setExpandedId] = useState(dataPoint.trials[0]?.id);
  return (
    <View style={{ gap: spacing.smd, padding: spacing.md }}>
      <MethodLine target={target} stored={dataPoint} />
      {dataPoint.trials.map((trial) => (
        <TaskAnalysisTrialCard
          key={trial.id}
          trial={trial}
          isExpanded={trial.id === expandedId}
          isEditMode={false}
          isLiveMode={false}
          allSteps={target.taAllSteps}
          onToggle={(id) => setExpandedId(id === expandedId ? undefined : id)}
        />
      ))}
    </View>
  );
}
