// The observation tab of a target outside edit mode: what its form of measure is recorded with, or what was recorded.
import { type ReactNode, useMemo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { spacing } from '../../../ground/theme/themeTokens';
import { MEASURES } from '../../../shared/measures/MEASURES';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import { isBeforeSession } from '../frame/collectionView';
import { FloatingScoreBadge } from '../score/FloatingScoreBadge';
import { NoDataCard } from '../score/NoDataCard';
import { PROGRESS_BAR_HEIGHT, TrialProgressBar } from '../score/TrialProgressBar';
import type { EntryProps } from './EntryProps';
import { ENTRY_CARDS } from './entryCards';
import { entryFigures, isAveragedSkillDuration, isPercentScored } from './entryFigures';
import { RecordedItems } from './RecordedItems';
import { UndoRow } from './UndoRow';
import { useSpokenItems } from './useSpokenItems';
import { ZeroConfirmation } from './ZeroConfirmation';

/**
 * Puts together the observation tab from one set of figures. They are computed from the view, the
 * target, the current components and the session's minutes, and are then handed to each part:
 * progress, score, entry card, undo and recorded items. Which parts appear depends on the view's
 * mode and on whether the form of measure is scored in percent.
 */
type MeasureEntryProps = Pick<EntryProps, 'view' | 'target'> & { readonly sessionMinutes: number };

export function MeasureEntry({ view, target, sessionMinutes }: MeasureEntryProps) {
  // Selects just the components, so other changes in the store don't render the tab again through
  // this subscription.
  const components = useDataCollectionStore((state) => state.currentComponents);
  const figures = useMemo(
    () => entryFigures(view, target, components, sessionMinutes),
    [view, target, components, sessionMinutes],
  );
  const entry = { view, target, figures };
  useSpokenItems(entry);
  return (
    <>
      <Progress {...entry} />
      <SessionScore {...entry} />
      <EntryCardOf {...entry} />
      {view.cardMode === 'post_session_no_data' ? <NoDataCard /> : null}
      <KeptRoom>
        {view.isLiveMode ? <UndoRow {...entry} /> : null}
        <RecordedItems {...entry} />
      </KeptRoom>
    </>
  );
}

/** At the end of the page, an item that is taken back would otherwise bring other buttons under the finger. */
function KeptRoom({ children }: { readonly children: ReactNode }) {
  // Only ever grows while mounted. If the content was 300 high and an undo shrinks it to 250, the
  // minimum stays 300 and the page keeps its length.
  const [minHeight, setMinHeight] = useState(0);
  return (
    <View
      onLayout={({ nativeEvent: { layout } }) => setMinHeight((known) => Math.max(known, layout.height))}
      style={[styles.below, { minHeight }]}
    >
      {children}
    </View>
  );
}

/**
 * The order of the checks matters: percent-scored measures return before the card modes are looked
 * at, as SessionScore shows their result after the session.
 */
function EntryCardOf(entry: EntryProps) {
  const { view, target } = entry;
  const { formOfMeasureDetail: detail } = target;
  // May be missing for a form of measure; then no card is drawn.
  const Card = ENTRY_CARDS[detail];
  if (isPercentScored(detail)) {
    return Card && (view.isLiveMode || isBeforeSession(view)) ? <Card {...entry} /> : null;
  }
  // MeasureEntry draws the NoDataCard itself in this mode, so a card here would be a second one.
  if (view.cardMode === 'post_session_no_data') return null;
  // Takes the place of the measure's own card.
  if (view.cardMode === 'post_session_zero') return <ZeroConfirmation target={target} />;
  return Card && <Card {...entry} />;
}

/** Its room stays when the bar goes. The ring of the card below comes there, and no button moves under the finger. */
function Progress({ view, target, figures }: EntryProps) {
  const { formOfMeasureDetail: detail } = target;
  const { items, correct, expected, isMinimumMet } = figures;
  const hasBar = isPercentScored(detail) || isAveragedSkillDuration(target);
  const isShown = view.isLiveMode || view.disabledReason === 'session_not_started';
  // Without an expected number there is nothing to measure progress against. In these cases no
  // room is kept either.
  if (!isShown || expected === 0 || MEASURES[detail].entry === 'period') return null;
  // With 10 expected, the bar is there up to the ninth item. At the tenth it goes, and the empty
  // view keeps its height. Measures without a bar get just the small gap for the ring.
  return (
    <View style={hasBar ? styles.bar : styles.ring}>
      {hasBar && items.length < expected ? (
        <TrialProgressBar
          current={items.length}
          expected={expected}
          minimum={target.minTrials}
          isMinimumTrialsMet={isMinimumMet}
          correctTrials={isPercentScored(detail) ? correct : undefined}
          showScoreWhenComplete={isPercentScored(detail)}
        />
      ) : null}
    </View>
  );
}

function SessionScore({ view, target, figures }: EntryProps) {
  const { items, correct, percent, isMinimumMet } = figures;
  // The total is the number of recorded trials, not the expected one: 8 correct of 9 recorded
  // counts as 8 of 9, even if 10 were expected.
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

const styles = StyleSheet.create({
  bar: { minHeight: PROGRESS_BAR_HEIGHT },
  ring: { height: 10 },
  below: { gap: spacing.md },
});
