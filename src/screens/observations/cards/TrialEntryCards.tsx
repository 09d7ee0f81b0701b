// Discrete trials: each press records one, as correct or not, or at a prompt level.
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { useNarrowColumnStyle } from '../../../components/page/layoutHooks';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import { PromptLevelButton } from '../taskAnalysis/PromptLevelButton';
import { EntryButton } from './EntryButton';
import { ButtonRow, SdText } from './EntryCard';
import type { EntryProps } from './EntryProps';
import { ScoredEntryCard } from './ScoredEntryCard';

/**
 * Yes and No share the one `record` and differ only in the boolean they pass. The card keeps no
 * state of its own: all its props go on to ScoredEntryCard, which works out ring and percentage
 * from `figures`.
 */
export function DttCard(props: EntryProps) {
  const { view, target } = props;
  // The action is looked up at the press, so the card doesn't subscribe to the store.
  const record = (isCorrect: boolean) =>
    useDataCollectionStore.getState().addDttObservation(target.id, isCorrect);
  // A hook is called inside this literal, so it has to stay above any conditional return.
  const common = { color: usePalette().statusInProgress, disabled: !view.isLiveMode };
  return (
    <ScoredEntryCard {...props}>
      <SdText text={target.sdInstructions} />
      <ButtonRow>
        <EntryButton
          {...common}
          label="Yes"
          accessibilityLabel="Record correct trial"
          onPress={() => record(true)}
        />
        <EntryButton
          {...common}
          label="No"
          accessibilityLabel="Record incorrect trial"
          onPress={() => record(false)}
        />
      </ButtonRow>
    </ScoredEntryCard>
  );
}

/**
 * Shows one button for each prompt level, in the order of the target's list; without a list there
 * are none. A press hands over the level's name along with its id, and promptLevelText in
 * recordedValue.ts falls back on an item's own name once the id matches no level.
 */
export function PromptingCard(props: EntryProps) {
  const { view, target } = props;
  const narrowColumn = useNarrowColumnStyle();
  const { addPromptObservation } = useDataCollectionStore.getState();
  return (
    <ScoredEntryCard {...props}>
      <SdText text={target.sdInstructions} />
      <PromptingLines {...props} />
      <View style={[styles.levels, narrowColumn]}>
        {target.promptLevels?.map((level) => (
          <PromptLevelButton
            key={level.id}
            level={level}
            accessibilityLabel={`Record ${level.name} prompt`}
            disabled={!view.isLiveMode}
            onPress={() => addPromptObservation(target.id, level.id, level.name, level.isIndependent)}
          />
        ))}
      </View>
    </ScoredEntryCard>
  );
}

/**
 * The two lines are independent, so both, one or neither may show. The delay is compared with null
 * so that a delay of 0 still reads "0s Prompt Delay"; a check for truthiness would drop it.
 */
function PromptingLines({ target }: EntryProps) {
  const style = [typography.footnote, { color: usePalette().textSecondary }];
  const { promptDelaySeconds, isPromptAcrossSessions, activePromptLevelName } = target;
  // Appears only within the line on fading across sessions, so "no active level set" is never
  // shown for other targets.
  const active = activePromptLevelName ? `active level: ${activePromptLevelName}` : 'no active level set';
  return (
    <>
      {promptDelaySeconds == null ? null : <Text style={style}>{`${promptDelaySeconds}s Prompt Delay`}</Text>}
      {isPromptAcrossSessions ? <Text style={style}>{`Fading across sessions · ${active}`}</Text> : null}
    </>
  );
}

const styles = StyleSheet.create({ levels: { alignSelf: 'stretch', gap: spacing.sm } });
