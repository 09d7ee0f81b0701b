/*
 * Shows a right-aligned row with the word and character counts of a text, both worked out again
 * from `text` on every render.
 */
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../../components/hooks/usePalette';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { visibleCharCount } from '../../../shared/text/displayText';

/** How long a note is. White space doesn't count. */
export function TextCounts({ text }: { readonly text: string }) {
  const style = [typography.caption1, { color: usePalette().textTertiaryStrong }];
  // `match` gives null, not an empty array, when there is no word, hence the fallback to 0. "a  b"
  // counts as 2 words, since a run of white space separates only once.
  return (
    <View style={styles.row}>
      <Text style={style}>{`${text.match(/\S+/g)?.length ?? 0} words`}</Text>
      <Text style={style}>{`${visibleCharCount(text)} characters`}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', justifyContent: 'flex-end', gap: spacing.md, paddingTop: spacing.xs },
});
