// Groups the lines of a printed note into the texts that are drawn.
import type { ClassifiedNoteLine, DrawnLine } from '../../../services/notes/outline/classifyNoteLines';

export type PrintedPiece =
  | { readonly kind: 'heading' | 'label' | 'body'; readonly text: string }
  | { readonly kind: 'drawn'; readonly line: DrawnLine };

/** Body lines that follow one another are one text; without formatted lines everything is. */
export function printedPieces(lines: readonly ClassifiedNoteLine[]): PrintedPiece[] {
  if (!lines.some(({ drawn }) => drawn)) {
    return [{ kind: 'body', text: lines.map(({ text }) => text).join('\n') }];
  }
  const pieces: PrintedPiece[] = [];
  for (const { text, kind, drawn } of lines) {
    const last = pieces.at(-1);
    if (drawn) pieces.push({ kind: 'drawn', line: drawn });
    else if (kind === 'heading') pieces.push({ kind, text: text.trim().replace(/:$/, '') });
    else if (kind === 'body' && last?.kind === 'body' && text && last.text) {
      pieces[pieces.length - 1] = { kind, text: `${last.text}\n${text}` };
    } else pieces.push({ kind, text });
  }
  return pieces;
}
