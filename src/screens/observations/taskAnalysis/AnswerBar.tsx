// A row of buttons that share one outline, for answers that exclude each other.
import { useLayoutEffect, useRef } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';

export interface AnswerSegment {
  readonly key: string;
  readonly label: string;
  readonly accessibilityLabel: string;
  readonly onPress: () => void;
  readonly backgroundColor: string;
  readonly color: string;
}

const FONT_SIZE = 19;
const LEAST_FONT_SIZE = 0.7 * FONT_SIZE;

export function AnswerBar({ segments }: { readonly segments: readonly AnswerSegment[] }) {
  const { surface } = usePalette();
  return (
    <View style={styles.bar}>
      {segments.map(({ key, label, accessibilityLabel, onPress, backgroundColor, color }, index) => (
        <Touchable
          key={key}
          accessibilityRole="button"
          accessibilityLabel={accessibilityLabel}
          onPress={onPress}
          style={[
            styles.segment,
            { backgroundColor },
            index > 0 && { borderLeftWidth: 1, borderColor: surface },
          ]}
        >
          <Label text={label} color={color} />
        </Touchable>
      ))}
    </View>
  );
}

function Label({ text, color }: { readonly text: string; readonly color: string }) {
  const label = useRef<Text>(null);
  // With every drawing: the card is drawn anew when its width changes.
  useLayoutEffect(() => fitInWidth(label.current as unknown as HTMLElement));
  return (
    <Text ref={label} numberOfLines={text.includes(' ') ? 2 : 1} style={[styles.label, { color }]}>
      {text}
    </Text>
  );
}

/** Shrinks a text as far as its longest word needs: the platform's own way to do so has no effect in a page. */
function fitInWidth(label: HTMLElement): void {
  const { style, clientWidth } = label;
  style.fontSize = '';
  style.minWidth = 'min-content';
  const fontSize = Math.floor((FONT_SIZE * clientWidth) / label.offsetWidth);
  style.minWidth = '';
  if (fontSize < FONT_SIZE) style.fontSize = `${Math.max(fontSize, LEAST_FONT_SIZE)}px`;
}

const styles = StyleSheet.create({
  bar: { flex: 1, flexDirection: 'row', borderRadius: 12, overflow: 'hidden' },
  segment: {
    flex: 1,
    minHeight: 48,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: spacing.xs,
  },
  label: {
    ...typography.title3,
    alignSelf: 'stretch',
    fontSize: FONT_SIZE,
    fontWeight: '700',
    textAlign: 'center',
  },
});
