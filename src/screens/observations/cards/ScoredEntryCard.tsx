// An entry card that gets a ring over its top edge once the expected trials are recorded. It then grows upwards, into the
// room above it (see MeasureEntry): its buttons stay where the finger is.
import type { ReactNode } from 'react';
import { usePalette } from '../../../components/hooks/usePalette';
import { ScoreCircleFrame } from '../score/ScoreCircleFrame';
import { EntryCard } from './EntryCard';
import type { EntryProps } from './EntryProps';
import { isPercentScored } from './entryFigures';

interface ScoredEntryCardProps extends EntryProps {
  readonly isRingHidden?: boolean;
  readonly isCovered?: boolean;
  readonly children: ReactNode;
}

/** What ring and percentage take of the card. */
const RING_HEADROOM = 8;
const PERCENT_HEADROOM = 26;

export function ScoredEntryCard(props: ScoredEntryCardProps) {
  const { view, target, figures, isRingHidden = false } = props;
  const palette = usePalette();
  const { isExpectedReached, isMinimumMet, percent } = figures;
  const isRinged = view.isLiveMode && !view.isEditMode && isExpectedReached && !isRingHidden;
  const hasPercent = isPercentScored(target.formOfMeasureDetail);
  const headroom = isRinged ? (hasPercent ? PERCENT_HEADROOM : RING_HEADROOM) : 0;
  return (
    <ScoreCircleFrame
      show={isRinged}
      accent={isMinimumMet ? palette.successTextOnTint : palette.warningTextOnTint}
      icon={isMinimumMet ? 'checkmark-sharp' : 'warning'}
      percent={hasPercent ? `${percent}%` : undefined}
      outerStyle={{ marginTop: -headroom }}
    >
      <EntryCard isCovered={props.isCovered} headroom={headroom}>
        {props.children}
      </EntryCard>
    </ScoreCircleFrame>
  );
}
