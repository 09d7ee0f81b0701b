import { StyleSheet, Text } from 'react-native';
import { Touchable } from '../../components/buttons/Touchable';
import { usePalette } from '../../components/hooks/usePalette';
import { ListChevron } from '../../components/lists/ListChevron';
import { spacing, typography } from '../../ground/theme/themeTokens';

interface LibraryLinkProps {
  readonly label: string;
  /** A text that already points on; without it a chevron follows the label. */
  readonly text?: string;
  readonly onPress: () => void;
}

/** Leads from a list of the clinician's own to the library from which it can be filled. */
export function LibraryLink({ label, text, onPress }: LibraryLinkProps) {
  const palette = usePalette();
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={label}
      hitSlop={8}
      onPress={onPress}
      style={styles.link}
    >
      <Text style={[styles.text, { color: palette.primaryTextStrong }]}>{text ?? label}</Text>
      {text ? null : <ListChevron size={14} />}
    </Touchable>
  );
}

const styles = StyleSheet.create({
  link: {
    flexDirection: 'row',
    alignItems: 'center',
    alignSelf: 'flex-end',
    gap: 2,
    marginHorizontal: spacing.md,
    marginTop: spacing.smd,
  },
  text: { ...typography.caption1, fontWeight: '600' },
});
