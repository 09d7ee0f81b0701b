// How the learner is prompted, and how the prompts fade.
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { CollectionPromptLevel, TargetListItem } from '../../../services/observations/TargetListItem';
import { type KeyValue, KeyValueCard, KeyValueRow } from './InstructionCard';

/** Nothing for a target without any of it. */
export function PromptingDetailsCard({ target }: { readonly target: TargetListItem }) {
  const { promptDelaySeconds: delay, definedPromptLevels, promptLevels = [] } = target;
  // An empty definedPromptLevels still wins over promptLevels and shows no levels; just null or
  // undefined falls back.
  const levels = definedPromptLevels ?? promptLevels;
  // An empty label counts as missing, like undefined, and its row is left out.
  const row = (label: string, value: string | undefined): KeyValue | null => (value ? [label, value] : null);
  // What is missing is decided here and passed as null, because InstructionCard counts elements
  // and vanishes when none are left. The delay is compared with null, so a delay of 0 still shows
  // as "0s".
  return (
    <KeyValueCard
      rows={[
        row('Prompt fading', target.promptFadingLabel),
        row('Prompt strategy', target.promptStrategyLabel),
      ]}
    >
      {levels.length > 0 ? <PromptLevels levels={levels} /> : null}
      {target.isPromptAcrossSessions && target.activePromptLevelName ? (
        <KeyValueRow label="Active prompt" value={target.activePromptLevelName} />
      ) : null}
      {delay == null ? null : <KeyValueRow label="Prompt delay" value={`${delay}s`} />}
    </KeyValueCard>
  );
}

function PromptLevels({ levels }: { readonly levels: readonly CollectionPromptLevel[] }) {
  const { text } = usePalette();
  // Sorts a copy, so the array inside the target keeps its order.
  const ordered = levels.toSorted((first, second) => first.sortOrder - second.sortOrder);
  // The numbers are places in the sorted list, not sort orders: levels with the orders 10 and 20
  // read "1." and "2.". A level without a description repeats its name after the colon.
  return (
    <View style={styles.levels}>
      <Text style={[styles.bold, { color: text }]}>Prompt levels</Text>
      {ordered.map(({ id, name, description }, index) => (
        <Text key={id} style={[typography.subhead, { color: text }]}>
          {`${index + 1}. `}
          <Text style={styles.bold}>{`${name}: `}</Text>
          {description || name}
        </Text>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  levels: { gap: spacing.xs, padding: spacing.md },
  bold: { ...typography.subhead, fontWeight: '700' },
});
