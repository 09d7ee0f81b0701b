// How the lines and marks of formatted note text look, in the editor and in the printed note.
import type { TextStyle } from 'react-native';
import type { NoteMark } from '../../../services/notes/markup/noteBlocks';
import type { LineKind } from './NoteDraft';

const BODY: TextStyle = { fontSize: 14, lineHeight: 22, fontWeight: '400' };

export const LINE_STYLES: Readonly<Record<LineKind, TextStyle>> = {
  p: BODY,
  h: { fontSize: 15, lineHeight: 22, fontWeight: '700' },
  i: { fontSize: 15, lineHeight: 22, fontWeight: '600' },
  j: { fontSize: 14, lineHeight: 22, fontWeight: '700' },
  b: BODY,
  n: BODY,
};

const MARK_STYLES: Readonly<Record<NoteMark, TextStyle>> = {
  bold: { fontWeight: '700' },
  italic: { fontStyle: 'italic' },
};

export const markStyles = (marks: readonly NoteMark[]): TextStyle[] => marks.map((mark) => MARK_STYLES[mark]);
