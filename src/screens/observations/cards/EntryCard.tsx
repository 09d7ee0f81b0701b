// The white card with the controls or the summary of a target, and the pieces that all forms of measure share.
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { useNarrowColumnStyle } from '../../../components/page/layoutHooks';
import { spacing, typography } from '../../../ground/theme/themeTokens';

export interface EntryCardProps {
  /** Shows what will be there, dimmed. */
  readonly isCovered?: boolean;
  /** Kept free at the top. */
  readonly headroom?: number;
  readonly children: ReactNode;
}

export function EntryCard({ isCovered = false, headroom = 0, children }: EntryCardProps) {
  const palette = usePalette();
  return (
    <View style={[styles.card, { backgroundColor: palette.surface, paddingTop: spacing.md + headroom }]}>
      {children}
      {isCovered ? <View style={[styles.cover, { backgroundColor: palette.surfaceOverlay }]} /> : null}
    </View>
  );
}

interface ButtonRowProps {
  /** Of the stopwatch whose buttons these are (see takePressesAsMeant). */
  readonly stopwatch?: 'idle' | 'running' | 'paused' | 'over';
  readonly children: ReactNode;
}

export function ButtonRow({ stopwatch, children }: ButtonRowProps) {
  return (
    <View dataSet={stopwatch && { stopwatch }} style={[styles.buttons, useNarrowColumnStyle()]}>
      {children}
    </View>
  );
}

/** Without a text it keeps its line. */
export function CardLabel({ text }: { readonly text: string }) {
  return <Text style={[styles.label, { color: usePalette().textSecondary }]}>{text}</Text>;
}

export interface FigureProps {
  readonly text: string;
  readonly unit?: string;
  /** There is no value yet. */
  readonly isLight?: boolean;
}

/** The large number of a card. */
export function Figure({ text, unit, isLight = false }: FigureProps) {
  const palette = usePalette();
  return (
    <View style={styles.figure}>
      <Text
        style={[
          styles.number,
          { color: isLight ? palette.textTertiaryStronger : palette.text },
          isLight && styles.light,
        ]}
      >
        {text}
      </Text>
      {unit ? <CardLabel text={unit} /> : null}
    </View>
  );
}

/** What the clinician says or does to begin a trial. */
export function SdText({ text }: { readonly text: string | null | undefined }) {
  const palette = usePalette();
  if (!text?.trim()) return null;
  return (
    <View style={[styles.sd, { backgroundColor: palette.surfaceSecondary, borderColor: palette.separator }]}>
      <Text style={[typography.subhead, { color: palette.text }]}>{text}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  card: { alignItems: 'center', gap: spacing.smd, padding: spacing.md, borderRadius: 14, overflow: 'hidden' },
  cover: { ...StyleSheet.absoluteFillObject, pointerEvents: 'none' },
  buttons: { flexDirection: 'row', alignSelf: 'stretch', gap: spacing.smd },
  label: { ...typography.callout, minHeight: typography.callout.lineHeight },
  figure: { alignItems: 'center' },
  number: { fontSize: 56, lineHeight: 64, fontWeight: '700', fontVariant: ['tabular-nums'] },
  light: { fontWeight: '400' },
  sd: {
    alignSelf: 'stretch',
    padding: spacing.smd,
    borderWidth: StyleSheet.hairlineWidth,
    borderRadius: 10,
  },
});
