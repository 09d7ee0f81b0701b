// What the data of each measure are recorded with.
import type { ComponentType } from 'react';
import type { MeasureKind } from '../../../shared/measures/Measure';
import { CountCard } from './CountCard';
import { DurationCard } from './DurationCard';
import type { EntryProps } from './EntryProps';
import { PeriodRateCard } from './PeriodRateCard';
import { DttCard, PromptingCard } from './TrialEntryCards';

/** Null for a measure whose data take more than a card: the observation tab shows a section of its own for it. */
export const ENTRY_CARDS: Readonly<Record<MeasureKind, ComponentType<EntryProps> | null>> = {
  dtt: DttCard,
  dtt_prompting: PromptingCard,
  task_analysis: null,
  count: CountCard,
  duration_total: DurationCard,
  duration_average: DurationCard,
  rate_session_duration: CountCard,
  rate_observation_period: PeriodRateCard,
  abc_observation: null,
};
