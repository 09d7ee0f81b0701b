import { StyleSheet, Text } from 'react-native';
import { usePalette } from '../../../../components/hooks/usePalette';
import { useReadableColumnStyle } from '../../../../components/page/layoutHooks';
import { spacing, typography } from '../../../../ground/theme/themeTokens';

/** Why a form can't be saved. It stands above what scrolls: the reason may be far from where the form is edited. */
export function SavingProblem({ problem }: { readonly problem: string | null }) {
  const palette = usePalette();
  const readableColumn = useReadableColumnStyle();
  if (!problem) return null;
  return (
    <Text role="alert" style={[styles.problem, readableColumn, { color: palette.errorTextStrong }]}>
      {problem}
    </Text>
  );
}

const styles = StyleSheet.create({
  problem: { ...typography.subhead, paddingHorizontal: spacing.lg, paddingVertical: spacing.sm },
});
