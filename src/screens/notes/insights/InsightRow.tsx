// How one target or behaviour fared in the session.
import { memo } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { goalStatusDisplay } from '../../../components/icons/goalStatusDisplay';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { CategorizedInsight } from '../../../services/notes/insights/CategorizedInsight';

/**
 * With memo, a parent that renders again doesn't redraw the row while it passes the same insight
 * object, so a changed insight has to arrive as a new object.
 */
export const InsightRow = memo(({ insight }: { readonly insight: CategorizedInsight }) => {
  const palette = usePalette();
  const { name, category, scoreString, targetStatus } = insight;
  // Only 'incomplete' gets the warning colour; the other categories share the secondary one.
  const scoreColor = category === 'incomplete' ? palette.warningTextOnTint : palette.textSecondary;
  // A behaviour carries 'behavior' in place of a phase, so its row starts with the name.
  return (
    <View style={styles.row}>
      {targetStatus === 'behavior' ? null : <PhaseIcon status={targetStatus} />}
      <Text numberOfLines={2} style={[styles.name, { color: palette.text }]}>
        {name}
      </Text>
      <Text style={[typography.callout, { color: scoreColor }]}>{scoreString}</Text>
    </View>
  );
});

function PhaseIcon({ status }: { readonly status: string }) {
  // 'active' is looked up as 'in-progress'; any other status is passed on unchanged.
  const { Icon, color } = goalStatusDisplay(status === 'active' ? 'in-progress' : status);
  return <Icon size={18} color={color} />;
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm, minHeight: 40, paddingVertical: 6 },
  name: { ...typography.subhead, flex: 1 },
});
