// The configuration with which a target starts.
import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Spinner } from '../../../components/display/Spinner';
import { usePalette } from '../../../components/hooks/usePalette';
import { logger } from '../../../ground/logger/logger';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import {
  loadLibraryTargetConfig,
  loadTargetConfig,
  type TargetConfig,
} from '../../../queries/targets/targetConfig';
import { getMasteryRuleBasis } from '../../../services/targets/phases/phaseRuleStorage';
import type { PhaseRule } from '../../../services/targets/phases/phaseRules';
import { targetDefaultDetails } from './targetDefaultDetails';
import { isCustomPlanTarget, type TargetListItem } from './targetListItems';

interface Defaults {
  readonly row: TargetListItem;
  readonly config: TargetConfig | null;
  readonly basis: PhaseRule['basis'] | null;
}

const log = logger.child('TargetsScreen');

export function TargetDefaults({ row }: { readonly row: TargetListItem }) {
  const palette = usePalette();
  const defaults = useDefaults(row);
  if (!defaults) return <Spinner size="small" color={palette.primary} style={styles.loading} />;
  const details = targetDefaultDetails(row, defaults.config, defaults.basis);
  if (details.length === 0) {
    return (
      <Text style={[styles.nothing, { color: palette.textSecondary }]}>
        This target has no default configurations.
      </Text>
    );
  }
  return details.map(({ label, value }, index) => (
    <ConfigDetailRow key={label} label={label} value={value} isLast={index === details.length - 1} />
  ));
}

/** Null until they were read. */
function useDefaults(row: TargetListItem): Defaults | null {
  const [defaults, setDefaults] = useState<Defaults | null>(null);
  useEffect(() => {
    let isCurrent = true;
    readDefaults(row).then((read) => {
      if (isCurrent) setDefaults(read);
    });
    return () => {
      isCurrent = false;
    };
  }, [row]);
  return defaults?.row.id === row.id ? defaults : null;
}

async function readDefaults(row: TargetListItem): Promise<Defaults> {
  const libraryId = row.planDefGoalId ?? row.id;
  const isCustom = isCustomPlanTarget(row);
  const [config, basis] = await Promise.all([
    (isCustom ? loadTargetConfig(row.id) : loadLibraryTargetConfig(libraryId)).catch((error: unknown) => {
      log.warn('setTargets', { error });
      return null;
    }),
    getMasteryRuleBasis(
      isCustom
        ? { kind: 'target', targetId: row.id }
        : { kind: 'libraryTarget', planDefinitionGoalId: libraryId },
    ).catch((error: unknown) => {
      log.warn('loadMasteryCountBasis', { error });
      return null;
    }),
  ]);
  return { row, config, basis };
}

interface ConfigDetailRowProps {
  readonly label: string;
  readonly value: string;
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
