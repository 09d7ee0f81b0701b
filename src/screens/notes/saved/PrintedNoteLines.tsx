import type { StyleProp, TextStyle } from 'react-native';
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing } from '../../../ground/theme/themeTokens';
import type { ClassifiedNoteLine } from '../../../services/notes/outline/classifyNoteLines';
import { DrawnNoteLine } from './DrawnNoteLine';
import { printedPieces } from './printedPieces';

export interface PrintedNoteLinesProps {
  readonly lines: readonly ClassifiedNoteLine[];
  /** Of body text. */
  readonly style?: StyleProp<TextStyle>;
}

/** A printed note, with the formatting of its sentences. */
export function PrintedNoteLines({ lines, style }: PrintedNoteLinesProps) {
  const color = { color: usePalette().text };
  return (
    <View>
      {printedPieces(lines).map((piece, index) =>
        piece.kind === 'drawn' ? (
          <DrawnNoteLine key={index} line={piece.line} />
        ) : (
          <Text key={index} style={[NOTE_TEXT_STYLES[piece.kind], color, piece.kind === 'body' && style]}>
            {piece.text || ' '}
          </Text>
        ),
      )}
    </View>
  );
}

export const NOTE_TEXT_STYLES = StyleSheet.create({
  heading: { fontSize: 16, lineHeight: 24, fontWeight: '600' },
  label: { fontSize: 14, lineHeight: 22, fontWeight: '600', marginTop: spacing.xs },
  body: { fontSize: 14, lineHeight: 22 },
});
