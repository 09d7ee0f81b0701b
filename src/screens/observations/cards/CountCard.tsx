// Counts events one press at a time; over a session they also make a rate.
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { isSkillCountTarget } from '../../../services/observations/targetRules';
import { rateUnitLabel } from '../../../shared/targets/rates';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import { isBeforeSession } from '../frame/collectionView';
import { accentColor, accentTextColor, EntryButton } from './EntryButton';
import { ButtonRow, CardLabel, Figure, SdText } from './EntryCard';
import type { EntryProps } from './EntryProps';
import { ScoredEntryCard } from './ScoredEntryCard';
import { ConfirmZeroLink } from './ZeroConfirmation';

/**
 * Draws the card of a target that is measured by counting, as a plain count or as a rate over the
 * session. During a session the figure is the count, with the rate below it; in a summary a rate
 * takes the place of the count. Before the session the same controls are shown covered and
 * disabled. A press goes straight to the store, and the card changes when new figures come in
 * through its props.
 */
export function CountCard(props: EntryProps) {
  const { view, target, figures } = props;
  const isRate = target.formOfMeasureDetail === 'rate_session_duration';
  const isAhead = isBeforeSession(view);
  // Offered to the session's owner for a skill count with nothing recorded and no zero confirmed
  // yet. The first counted event therefore removes the link.
  const hasZeroLink =
    (view.isLiveMode || isAhead) &&
    view.isSessionOwner &&
    isSkillCountTarget(target) &&
    figures.items.length === 0 &&
    !target.confirmedZero;
  return (
    <ScoredEntryCard {...props} isCovered={isAhead}>
      <SdText text={target.sdInstructions} />
      {figures.isSummary && !(isRate && showsSessionRate(props)) ? (
        <CardLabel text={isRate ? 'Average rate' : 'Total count'} />
      ) : null}
      <CountFigure {...props} />
      {view.isLiveMode || isAhead ? <CountButton {...props} /> : null}
      {hasZeroLink ? <ConfirmZeroLink target={target} disabled={isAhead} /> : null}
      {isRate ? <SessionRate {...props} /> : null}
    </ScoredEntryCard>
  );
}

/**
 * When true, a summary drops its label, as the figure is then this session's own rate and not an
 * average.
 */
const showsSessionRate = ({ figures }: EntryProps) =>
  figures.countText !== '-' && figures.sessionRate !== null;

/**
 * In a summary with sessionRate 2.5 the figure is 2.5. Without a session rate it falls back to the
 * score, say 1.2 under the label Average rate, and to 0 if that is null too. A count text of '-'
 * is shown lightly and without a unit.
 */
function CountFigure({ target, figures }: EntryProps) {
  const { countText, isSummary, sessionRate } = figures;
  const isRate = isSummary && target.formOfMeasureDetail === 'rate_session_duration' && countText !== '-';
  if (!isRate) return <Figure text={countText} isLight={countText === '-'} />;
  return (
    <Figure
      text={String(sessionRate ?? target.score ?? 0)}
      unit={rateUnitLabel(target.ratePeriod, 'lower')}
    />
  );
}

/**
 * Also drawn before the session, where it is visible but can't be pressed.
 */
function CountButton({ view, target }: EntryProps) {
  const isBehaviorRate = isBehaviorSessionRate(target);
  const count = () => {
    const { addRateObservation, addCountObservation } = useDataCollectionStore.getState();
    // Must follow the same condition as the spoken label, as the two kinds of event go to
    // different store methods.
    if (isBehaviorRate) addRateObservation(target.id, 1, 0);
    else addCountObservation(target.id);
  };
  return (
    <ButtonRow>
      <EntryButton
        icon="add"
        label="Count"
        accessibilityLabel={isBehaviorRate ? 'Add Occurrence' : 'Add count'}
        color={accentColor(target, usePalette())}
        disabled={!view.isLiveMode}
        onPress={count}
      />
    </ButtonRow>
  );
}

/** Its events are stored as rates, those of a skill as counts. */
const isBehaviorSessionRate = ({ type, formOfMeasureDetail }: EntryProps['target']): boolean =>
  type === 'behavior' && formOfMeasureDetail === 'rate_session_duration';

/**
 * Empty in a summary, where CountFigure already shows the rate.
 */
function SessionRate({ view, target, figures }: EntryProps) {
  const palette = usePalette();
  const { sessionRate, isSummary } = figures;
  if (isSummary) return null;
  if (sessionRate !== null) {
    // Every period other than perHour reads as a minute.
    const unit = target.ratePeriod === 'perHour' ? 'hour' : 'minute';
    return (
      <View style={styles.rate}>
        <CardLabel text="Rate" />
        <Text style={[typography.headline, { color: accentTextColor(target, palette) }]}>
          {`${sessionRate} / ${unit}`}
        </Text>
      </View>
    );
  }
  // The announcement is for skills in a running session; a behaviour without a rate yet shows
  // nothing here.
  if (target.type !== 'skill' || !view.isLiveMode) return null;
  return (
    <View style={styles.rate}>
      <Icon name="calculator-outline" size={18} color={palette.textSecondary} />
      <CardLabel text="Rate will be calculated when the session ends" />
    </View>
  );
}

const styles = StyleSheet.create({
  rate: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
});
