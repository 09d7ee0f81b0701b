/*
 * Draws one formatted line as nested texts, one for each segment with its own marks, and sets a
 * list marker in a column before them when the line has one.
 */
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import type { DrawnLine } from '../../../services/notes/outline/classifyNoteLines';
import { LINE_STYLES, markStyles } from '../sentence/sentenceStyles';

/** A line of a formatted sentence. A list item reads as one element with its marker. */
export function DrawnNoteLine({ line }: { readonly line: DrawnLine }) {
  const { color } = { color: usePalette().text };
  const style = [LINE_STYLES[line.kind], { color }];
  const words = line.segments.map(({ text, marks }, index) => (
    <Text key={index} style={markStyles(marks)}>
      {text}
    </Text>
  ));
  // Without a marker the segments sit in a single Text, so they wrap together as one paragraph.
  if (!line.marker) return <Text style={style}>{words}</Text>;
  return (
    <View accessible style={styles.item}>
      <Text style={[style, styles.marker]}>{line.marker}</Text>
      <Text style={[style, styles.words]}>{words}</Text>
    </View>
  );
}

/**
 * The words take the width beside the marker, so wrapped lines stay indented; a marker wider than
 * 20 pushes them further in.
 */
const styles = StyleSheet.create({
  item: { flexDirection: 'row' },
  marker: { minWidth: 20 },
  words: { flex: 1 },
});
