// The texts of a target's row that tell what was collected: a value, a value under its label, and the mark of a target
// whose minimum of trials isn't met yet.
import type { ReactNode } from 'react';
import { StyleSheet, Text, type TextStyle, View } from 'react-native';
import { usePalette } from '../../../../components/hooks/usePalette';
import { readableStatusColor } from '../../../../components/icons/sessionStatusDisplay';
import { type ThemePalette, typography } from '../../../../ground/theme/themeTokens';
import type { TargetListItem } from '../../../../services/observations/TargetListItem';
import { measureOf } from '../../../../shared/measures/MEASURES';
import { isShortOfMinimum, meetsMinimumTrials } from './quickEntryRules';

/** Scores of trials stand out, and turn to the colour of incomplete work while trials are missing. */
export function scoreTextStyle(target: TargetListItem, palette: ThemePalette): TextStyle {
  if (!measureOf(target).hasMinimumTrials) return valueStyle(palette);
  const color = meetsMinimumTrials(target) ? palette.statusSubmitted : palette.statusIncomplete;
  return { ...typography.headline, color: readableStatusColor(color, palette) };
}

const valueStyle = (palette: ThemePalette): TextStyle => ({ ...typography.callout, color: palette.text });

export interface ScoreTextProps {
  readonly target: TargetListItem;
  readonly text: string;
  /** Marks a target that is short of its minimum of trials. */
  readonly marked?: boolean;
  /** Drawn as a plain value. */
  readonly plain?: boolean;
}

export function ScoreText({ target, text, marked = false, plain = false }: ScoreTextProps) {
  const palette = usePalette();
  const isShort = marked && isShortOfMinimum(target);
  return (
    <Text
      accessibilityLabel={isShort ? `${text}, minimum trials not met` : undefined}
      role={isShort ? 'img' : undefined}
      style={plain ? valueStyle(palette) : scoreTextStyle(target, palette)}
    >
      {text}
      {isShort ? <Text style={{ color: palette.statusIncomplete }}>*</Text> : null}
    </Text>
  );
}

export function ValueText({ text }: { readonly text: string | number }) {
  const palette = usePalette();
  return <Text style={valueStyle(palette)}>{text}</Text>;
}

export function LabelText({ text }: { readonly text: string }) {
  const palette = usePalette();
  return <Text style={[typography.caption1, { color: palette.textTertiaryStronger }]}>{text}</Text>;
}

/** A label, or a text that takes its place, above what it names. */
export function Labelled({ label, children }: { readonly label: ReactNode; readonly children: ReactNode }) {
  return (
    <View style={styles.labelled}>
      {typeof label === 'string' ? <LabelText text={label} /> : label}
      {children}
    </View>
  );
}

/** The score beside the last response, each with its label. */
export function ScoreAndResponse({
  score,
  lastResponse = '--',
}: {
  readonly score: ReactNode;
  readonly lastResponse?: string;
}) {
  return (
    <View style={styles.pair}>
      <Labelled label="Score">{score}</Labelled>
      <Labelled label="Last response">
        <ValueText text={lastResponse} />
      </Labelled>
    </View>
  );
}

const styles = StyleSheet.create({
  labelled: { alignItems: 'flex-end' },
  pair: { flexDirection: 'row', gap: 12 },
});
