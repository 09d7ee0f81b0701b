// The configuration with which a target starts.
import { useCallback } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Spinner } from '../../../components/display/Spinner';
import { useLoaded } from '../../../components/hooks/useLoaded';
import { usePalette } from '../../../components/hooks/usePalette';
import { ReadFailure } from '../../../components/lists/ReadFailure';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { loadLibraryTargetConfig, loadTargetConfig } from '../../../queries/targets/targetConfig';
import { getMasteryRuleBasis } from '../../../services/targets/phases/phaseRuleStorage';
import { targetDefaultDetails } from './targetDefaultDetails';
import { type GoalTargetItem, isCustomPlanTarget } from './targetListItems';

/**
 * Kept outside the component so that useLoaded gets the same object at each render.
 */
const FAILURE = { name: 'TargetsScreen', message: 'setTargets', level: 'warn' } as const;

/**
 * A failure replaces the content only while nothing has been loaded; values already at hand stay
 * on screen. A read that succeeds can still yield no details, which gets a sentence of its own.
 */
export function TargetDefaults({ row }: { readonly row: GoalTargetItem }) {
  const palette = usePalette();
  const isCustom = isCustomPlanTarget(row);
  // A custom target is read by its own id, any other by the library target it stems from. A
  // library row with id g2 and planDefGoalId p1 is read as p1; without a planDefGoalId it is read
  // as g2.
  const id = isCustom ? row.id : (row.planDefGoalId ?? row.id);
  // Stays the same function until the id or the kind changes, so a new row object for the same
  // target does not give useLoaded a new loader.
  const load = useCallback(() => readDefaults(id, isCustom), [id, isCustom]);
  const { value: defaults, hasFailed, readAgain } = useLoaded(FAILURE, load);
  if (hasFailed && !defaults) return <ReadFailure onRetry={readAgain} />;
  if (!defaults) return <Spinner size="small" color={palette.primary} style={styles.loading} />;
  const details = targetDefaultDetails(row, defaults.config, defaults.basis);
  if (details.length === 0) {
    return (
      <Text style={[styles.nothing, { color: palette.textSecondary }]}>
        This target has no default configurations.
      </Text>
    );
  }
  // The label serves as key, so targetDefaultDetails must not return the same label twice for one
  // target.
  return details.map(({ label, value }, index) => (
    <ConfigDetailRow key={label} label={label} value={value} isLast={index === details.length - 1} />
  ));
}

/**
 * Both reads run side by side, and a failure of either fails the whole, so a configuration never
 * appears without its rule basis. The kind must pick the same side in both calls, as the id is
 * that of a target in one case and of a library target in the other.
 */
async function readDefaults(id: string, isCustom: boolean) {
  const [config, basis] = await Promise.all([
    isCustom ? loadTargetConfig(id) : loadLibraryTargetConfig(id),
    getMasteryRuleBasis(
      isCustom ? { kind: 'target', targetId: id } : { kind: 'libraryTarget', planDefinitionGoalId: id },
    ),
  ]);
  return { config, basis };
}

interface ConfigDetailRowProps {
  readonly label: string;
  readonly value: string;
  /**
   * The last row goes without the separating line.
   */
  readonly isLast: boolean;
}

function ConfigDetailRow({ label, value, isLast }: ConfigDetailRowProps) {
  const palette = usePalette();
  return (
    <View
      style={[styles.detail, !isLast && [styles.separated, { borderBottomColor: palette.separatorLight }]]}
    >
      <Text style={[styles.label, { color: palette.textSecondary }]}>{label}</Text>
      <Text selectable style={[typography.body, { color: palette.text }]}>
        {value}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  loading: { padding: spacing.md },
  nothing: { ...typography.subhead, paddingVertical: spacing.smd, paddingRight: spacing.md },
  detail: { gap: 2, paddingVertical: spacing.sm, paddingRight: spacing.md },
  separated: { borderBottomWidth: StyleSheet.hairlineWidth },
  label: { ...typography.caption1, fontWeight: '600' },
});
