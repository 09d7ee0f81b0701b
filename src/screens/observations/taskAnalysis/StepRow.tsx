// One step in the list of a trial: its text, what stands at its end, and what opens below it.
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography, withAlpha } from '../../../ground/theme/themeTokens';

export interface StepRowProps {
  readonly testID?: string;
  readonly text: string;
  /**
   * Only dims the text. It puts no mark in the row; that is up to the children.
   */
  readonly isDone?: boolean;
  readonly isHighlighted?: boolean;
  readonly isLast: boolean;
  /**
   * Left out, the text wraps over as many lines as it needs.
   */
  readonly numberOfLines?: number;
  /** At the end of the row. */
  readonly children?: ReactNode;
  /**
   * Stands outside the line with the text, so it gets the full width of the row.
   */
  readonly below?: ReactNode;
}

const HIGHLIGHT_ALPHA = 0.1;

/**
 * Holds no state and handles no press: the list that draws it decides what is highlighted, done or
 * last.
 */
export function StepRow(props: StepRowProps) {
  const { text, isDone = false, isHighlighted = false, isLast, below } = props;
  const palette = usePalette();
  const highlight = { backgroundColor: withAlpha(palette.statusInProgress, HIGHLIGHT_ALPHA) };
  // Drawn by each row but the last. The caller must therefore count isLast over all the rows it
  // shows, whatever their kind.
  const separator = { borderBottomWidth: StyleSheet.hairlineWidth, borderBottomColor: palette.separator };
  return (
    <View testID={props.testID} style={[styles.row, isHighlighted && highlight, !isLast && separator]}>
      <View style={styles.line}>
        <Text
          numberOfLines={props.numberOfLines}
          style={[styles.text, { color: isDone ? palette.textTertiaryStrong : palette.text }]}
        >
          {text}
        </Text>
        {props.children}
      </View>
      {below}
    </View>
  );
}

/**
 * The text has flex 1: it fills the line, which pushes the children to the end, and it wraps
 * before they are pushed out.
 */
const styles = StyleSheet.create({
  row: { gap: spacing.sm, paddingHorizontal: spacing.md, paddingVertical: spacing.sm },
  line: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm, minHeight: 28 },
  text: { ...typography.subhead, flex: 1 },
});
