import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../../components/hooks/usePalette';
import { useReadableColumnStyle } from '../../../../components/page/layoutHooks';
import { ABOVE_CARD_AREA_STYLE } from '../../../../ground/theme/layoutConstants';
import { spacing, typography } from '../../../../ground/theme/themeTokens';

/** Why a form can't be saved. It stands above what scrolls: the reason may be far from where the form is edited. */
export function SavingProblem({ problem }: { readonly problem: string | null }) {
  const palette = usePalette();
  const readableColumn = useReadableColumnStyle();
  if (!problem) return null;
  return (
    <View style={ABOVE_CARD_AREA_STYLE}>
      <Text role="alert" style={[styles.problem, readableColumn, { color: palette.errorTextStrong }]}>
        {problem}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  problem: { ...typography.subhead, paddingHorizontal: spacing.lg, paddingVertical: spacing.sm },
});
