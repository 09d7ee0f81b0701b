/*
 * Prints classified note lines in order. The lines are first gathered into pieces, with
 * neighbouring body lines joined, and each piece then becomes either a formatted line or a Text
 * styled by its kind. The caller's style reaches body pieces alone. The text styles are exported,
 * so other views of a note can look the same.
 */
import { type StyleProp, StyleSheet, Text, type TextStyle, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing } from '../../../ground/theme/themeTokens';
import type { ClassifiedNoteLine, DrawnLine } from '../../../services/notes/outline/classifyNoteLines';
import { DrawnNoteLine } from './DrawnNoteLine';

export interface PrintedNoteLinesProps {
  readonly lines: readonly ClassifiedNoteLine[];
  /** Of body text. */
  readonly style?: StyleProp<TextStyle>;
}

type PrintedPiece =
  | { readonly kind: 'heading' | 'label' | 'body'; readonly text: string }
  | { readonly kind: 'drawn'; readonly line: DrawnLine };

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

/** Body lines that follow one another are one text; without formatted lines everything is. */
function printedPieces(lines: readonly ClassifiedNoteLine[]): PrintedPiece[] {
  // With no formatted line, headings and labels are body text too and keep their colons. An empty
  // list gives one empty piece, printed as a space.
  if (!lines.some(({ drawn }) => drawn)) {
    return [{ kind: 'body', text: lines.map(({ text }) => text).join('\n') }];
  }
  const pieces: PrintedPiece[] = [];
  // Blank lines end a run and stay pieces of their own: the body lines "A", "B", "", "C" become
  // "A\nB", "" and "C". A heading "Plan:" becomes "Plan".
  for (const { text, kind, drawn } of lines) {
    const last = pieces.at(-1);
    // Tested before kind, so a formatted line is never joined to the text before it.
    if (drawn) pieces.push({ kind: 'drawn', line: drawn });
    else if (kind === 'heading') pieces.push({ kind, text: text.trim().replace(/:$/, '') });
    else if (kind === 'body' && last?.kind === 'body' && text && last.text) {
      // The last piece is replaced by a longer one, as its text is readonly.
      pieces[pieces.length - 1] = { kind, text: `${last.text}\n${text}` };
    } else pieces.push({ kind, text });
  }
  return pieces;
}

/**
 * The keys are the kinds of a line, so a kind picks its style directly.
 */
export const NOTE_TEXT_STYLES = StyleSheet.create({
  heading: { fontSize: 16, lineHeight: 24, fontWeight: '600' },
  label: { fontSize: 14, lineHeight: 22, fontWeight: '600', marginTop: spacing.xs },
  body: { fontSize: 14, lineHeight: 22 },
});
