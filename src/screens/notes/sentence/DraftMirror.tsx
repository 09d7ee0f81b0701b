// Draws a draft with its formatting where nobody sees it, to tell how high the text box must be.
import { memo } from 'react';
import { type LayoutChangeEvent, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { lineKindOf, type NoteDraft, splitDraftLines } from './NoteDraft';
import { cutRuns } from './printedDraft';
import { LINE_STYLES, markStyles } from './sentenceStyles';

export interface DraftMirrorProps {
  readonly draft: NoteDraft;
  /** Of the text box. */
  readonly boxStyle: ViewStyle;
  readonly onHeight: (height: number) => void;
}

/**
 * The measured view carries the box's own style, so the height includes its padding. `memo`
 * compares by reference: callers should pass a stable `boxStyle` and `onHeight`, or it is drawn
 * again with every render.
 */
export const DraftMirror = memo(({ draft, boxStyle, onHeight }: DraftMirrorProps) => {
  const measure = ({ nativeEvent }: LayoutChangeEvent) => onHeight(nativeEvent.layout.height);
  return (
    <View aria-hidden style={[boxStyle, styles.mirror]} onLayout={measure}>
      <Text style={LINE_STYLES.p}>
        {splitDraftLines(draft.text).map((line, index) => {
          // Where the line ends without its line feed. For '• Calm' at 0 the prefix is 2 and the
          // end 6: the marker is drawn unmarked and the runs begin at 2. A final line feed gets a
          // blank after it, since an empty last line would add no height.
          const end = line.start + line.text.length;
          return (
            <Text key={line.start} style={LINE_STYLES[lineKindOf(draft, line, index)]}>
              {line.text.slice(0, line.prefix)}
              {cutRuns(draft, line.start + line.prefix, end).map(({ text, marks }, run) => (
                <Text key={run} style={markStyles(marks)}>
                  {text}
                </Text>
              ))}
              {end < draft.text.length ? '\n' : null}
            </Text>
          );
        })}
        {draft.text.endsWith('\n') ? ' ' : null}
      </Text>
    </View>
  );
});

const styles = StyleSheet.create({
  mirror: { position: 'absolute', top: 0, left: 0, right: 0, opacity: 0, pointerEvents: 'none' },
});
