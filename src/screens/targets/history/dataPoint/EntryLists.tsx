// Trials and episodes that are entered one by one.
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { SmallButton } from '../../../../components/buttons/SmallButton';
import { usePalette } from '../../../../components/hooks/usePalette';
import { announceForAccessibility } from '../../../../components/page/announceForAccessibility';
import { DurationWheel } from '../../../../components/pickers/DurationWheel';
import { PromptLevelSelect } from '../../../../components/pickers/PromptLevelSelect';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import { notOfferedPromptLevels } from '../../../../services/observations/loading/addPromptWorkflow';
import type { DataPointValues } from '../../../../services/observations/manualEntries/dataPointValues';
import type { ObservationComponent } from '../../../../services/observations/scores';
import type { TargetListItem } from '../../../../services/observations/TargetListItem';
import { FormSection } from '../../../behaviors/configuration/FormSection';
import { itemNoun } from '../../../observations/cards/measureWords';
import { OptionChipRow } from '../../../observations/inputs/OptionChipRow';
import { RemoveCircleButton } from '../../../observations/RemoveCircleButton';
import { newEntry } from './newEntry';

/**
 * The editors keep no values of their own. Each edit hands a complete new DataPointValues to
 * onChange, and the parent must pass it back in for the edit to show.
 */
export interface ValuesEditorProps {
  readonly target: TargetListItem;
  readonly values: DataPointValues;
  readonly onChange: (values: DataPointValues) => void;
}

/**
 * The fields an edit sets. The rest come from the entry as it stands, or from newEntry when one is
 * added.
 */
type EntryPart = Partial<ObservationComponent>;

/**
 * The chips select by id, so the yes or no is turned into the boolean isCorrect on the way in and
 * back out.
 */
const ANSWERS = [
  { id: 'yes', label: 'Yes' },
  { id: 'no', label: 'No' },
];

/** Each press of an answer is a trial. */
export function DttEntries(props: ValuesEditorProps) {
  const palette = usePalette();
  const { add, change } = useEntries(props);
  return (
    <EntryList
      {...props}
      noun="Trial"
      renderValue={(entry) => (
        <OptionChipRow
          options={ANSWERS}
          selectedId={entry.isCorrect ? 'yes' : 'no'}
          onSelect={(answer) => change(entry.id, { isCorrect: answer === 'yes' })}
          theme={palette}
        />
      )}
    >
      <SmallButton
        label="Yes"
        accessibilityLabel="Add a trial with Yes"
        onPress={() => add({ isCorrect: true })}
      />
      <SmallButton
        label="No"
        accessibilityLabel="Add a trial with No"
        onPress={() => add({ isCorrect: false })}
      />
    </EntryList>
  );
}

/**
 * Adding a trial sets no level: the entry starts as newEntry makes it, and the level is picked in
 * its row.
 */
export function PromptEntries(props: ValuesEditorProps) {
  const { add, change } = useEntries(props);
  const { target } = props;
  // The day may be one on which another level was in force.
  const levels = [...(target.promptLevels ?? []), ...notOfferedPromptLevels(target)];
  // Picking a level writes its id, its name and isCorrect together, so the three can't drift
  // apart. Whether the trial is correct isn't asked: it follows from the level being an
  // independent one.
  return (
    <EntryList
      {...props}
      noun="Trial"
      renderValue={(entry) => (
        <PromptLevelSelect
          id={entry.id}
          currentLevelId={entry.promptLevelId}
          levels={levels}
          onSelect={(id, level) =>
            change(id, {
              promptLevelId: level.id,
              promptLevelName: level.name,
              isCorrect: level.isIndependent,
            })
          }
        />
      )}
    >
      <SmallButton label="Add trial" onPress={() => add({})} />
    </EntryList>
  );
}

export function DurationEntries(props: ValuesEditorProps) {
  const palette = usePalette();
  const { add, change } = useEntries(props);
  // The wheel works in whole seconds, the entry in milliseconds. A stored 2500 ms shows as 2
  // seconds and keeps its half second until the wheel reports a change, when a pick of 3 is stored
  // as 3000.
  return (
    <EntryList
      {...props}
      noun="Occurrence"
      renderValue={(entry) => (
        <DurationWheel
          valueSecs={Math.floor((entry.durationMs ?? 0) / 1000)}
          onChange={(seconds) => change(entry.id, { durationMs: seconds * 1000 })}
          theme={palette}
        />
      )}
    >
      <SmallButton label="Add occurrence" onPress={() => add({ durationMs: 0 })} />
    </EntryList>
  );
}

/**
 * Both functions build on the values of the current render. Two calls without a render between
 * them would start from the same entries, and the second would undo the first.
 */
function useEntries({ target, values, onChange }: ValuesEditorProps) {
  const { entries } = values;
  return {
    /** A percentage that was typed before gives way to trials. */
    add: (part: EntryPart) => {
      // The given part is spread last, so it wins over the defaults of newEntry. The new entry
      // goes to the end, which keeps the array oldest first and the numbers of the others
      // unchanged.
      onChange({
        ...values,
        total: null,
        entries: [...entries, { ...newEntry(target, entries.length), ...part }],
      });
      // Here entries is still the list from before the addition, hence the plus one: with three
      // trials present, the fourth is announced.
      announceForAccessibility(`${itemNoun(target)} ${entries.length + 1}`);
    },
    // The one entry with this id is replaced by a merged copy. The others keep their identity and
    // their place, and total is left as it is.
    change: (id: string, part: EntryPart) =>
      onChange({
        ...values,
        entries: entries.map((entry) => (entry.id === id ? { ...entry, ...part } : entry)),
      }),
  };
}

interface EntryListProps extends ValuesEditorProps {
  /**
   * Singular and capitalised. The heading is made by adding an S, so the word must form its plural
   * that way.
   */
  readonly noun: string;
  readonly renderValue: (entry: ObservationComponent) => ReactNode;
  /** What adds entries. */
  readonly children: ReactNode;
}

/** The newest entry stands first: what adds one stays where the finger is, and the entry is seen. */
function EntryList({ values, onChange, noun, renderValue, children }: EntryListProps) {
  const palette = usePalette();
  const { entries } = values;
  // Numbers follow the order of the array, not the ids, so removing trial 2 of three turns trial 3
  // into trial 2. The key is the entry's id, which keeps each row's input tied to its own entry
  // through such a shift.
  const rows = entries.map((entry, index) => (
    <View key={entry.id} style={styles.row}>
      <RemoveCircleButton
        accessibilityLabel={`Remove ${noun.toLowerCase()} ${index + 1}`}
        onPress={() => onChange({ ...values, entries: entries.filter(({ id }) => id !== entry.id) })}
      />
      <Text style={[styles.label, { color: palette.text }]}>{`${noun} ${index + 1}`}</Text>
      {renderValue(entry)}
    </View>
  ));
  // The rows are reversed after they were numbered, so three trials read 3, 2, 1 from the top. The
  // reversal concerns the display alone: the entries keep their order for saving.
  return (
    <FormSection title={`${noun.toUpperCase()}S`}>
      <View style={styles.actions}>{children}</View>
      {rows.toReversed()}
    </FormSection>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    alignContent: 'center',
    gap: spacing.sm,
    minHeight: 52,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.xs,
  },
  label: { ...typography.body, flexGrow: 1 },
  actions: { gap: spacing.sm, padding: spacing.md },
});
