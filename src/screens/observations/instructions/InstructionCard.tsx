// The cards of the instructions: whatever they hold is divided by thin lines, and without content there is no card.
import { Children, Fragment, type ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';

export interface InstructionCardProps {
  /** Stands back behind the cards around it. */
  readonly muted?: boolean;
  /**
   * Each child becomes a row of its own. What doesn't apply should be passed as null, not as a
   * component that renders nothing, because the element itself counts as content.
   */
  readonly children?: ReactNode;
}

export function InstructionCard({ muted = false, children }: InstructionCardProps) {
  const palette = usePalette();
  // Leaves out null, undefined and booleans and flattens arrays, so [null, A, false, B] gives two
  // items with one line between them. A fragment is not opened and counts as a single item.
  const items = Children.toArray(children);
  // Stands after usePalette, since hooks have to run in every render, also when no card comes of
  // it.
  if (items.length === 0) return null;
  // A muted card has the background colour and no border; the others are raised by the surface
  // colour and a hairline.
  const look = muted
    ? { backgroundColor: palette.background }
    : {
        backgroundColor: palette.surface,
        borderColor: palette.separator,
        borderWidth: StyleSheet.hairlineWidth,
      };
  return (
    <View style={[styles.card, look]}>
      {items.map((item, index) => (
        <Fragment key={index}>
          {index > 0 ? <View style={[styles.divider, { backgroundColor: palette.separator }]} /> : null}
          {item}
        </Fragment>
      ))}
    </View>
  );
}

export interface KeyValueRowProps {
  readonly label: string;
  readonly value: string;
  readonly muted?: boolean;
}

/**
 * Muted rows are lower, 40 against 48. These are least heights, so a long text that wraps makes
 * its row grow.
 */
export function KeyValueRow({ label, value, muted = false }: KeyValueRowProps) {
  const { text } = usePalette();
  return (
    <View style={[styles.row, { minHeight: muted ? 40 : 48 }]}>
      <Text style={[styles.label, { color: text }]}>{label}</Text>
      <Text style={[styles.value, { color: text }]}>{value}</Text>
    </View>
  );
}

/**
 * The label doubles as the React key in KeyValueCard, so it must not occur twice among the rows of
 * one card.
 */
export type KeyValue = readonly [label: string, value: string | number];

export interface KeyValueCardProps extends InstructionCardProps {
  /** Those that don't apply are left out. */
  readonly rows?: readonly (KeyValue | null)[];
}

/** Rows of a label and its value; children follow as further rows. */
export function KeyValueCard({ rows = [], muted, children }: KeyValueCardProps) {
  // Rows that are null and children that are null both fall away in InstructionCard. If nothing
  // else is left the card is gone too, so callers needn't check for that.
  return (
    <InstructionCard muted={muted}>
      {rows.map((row) =>
        row ? <KeyValueRow key={row[0]} label={row[0]} value={String(row[1])} muted={muted} /> : null,
      )}
      {children}
    </InstructionCard>
  );
}

/**
 * The clipping keeps the dividers and rows inside the rounded corners.
 */
const styles = StyleSheet.create({
  card: { borderRadius: 14, overflow: 'hidden' },
  divider: { height: StyleSheet.hairlineWidth, marginLeft: spacing.md },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: spacing.md,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.xs,
  },
  label: { ...typography.subhead, fontWeight: '700', flexShrink: 1 },
  value: { ...typography.subhead, flexShrink: 1, textAlign: 'right' },
});
