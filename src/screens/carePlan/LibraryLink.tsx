import { StyleSheet, Text } from 'react-native';
import { Touchable } from '../../components/controls/Touchable';
import { usePalette } from '../../components/hooks/usePalette';
import { ListChevron } from '../../components/lists/ListChevron';
import { spacing, typography } from '../../components/theme/themeTokens';

interface LibraryLinkProps {
  readonly label: string;
  readonly onPress: () => void;
}

/** Leads from a list of the clinician's own to the library from which it can be filled. */
export function LibraryLink({ label, onPress }: LibraryLinkProps) {
  const palette = usePalette();
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={label}
      hitSlop={8}
      onPress={onPress}
      style={styles.link}
    >
      <Text style={[styles.text, { color: palette.primaryTextStrong }]}>{label}</Text>
      <ListChevron size={14} />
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
