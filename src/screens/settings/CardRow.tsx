// The shape that the rows of the settings share: an icon, what the row says, and what stands at its end. With a press
// handler the whole row is a control.
import type { ReactNode } from 'react';
import { type AccessibilityRole, type AccessibilityState, StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../components/buttons/Touchable';
import { usePalette } from '../../components/hooks/usePalette';
import { Icon } from '../../components/icons/Icon';
import { ListChevron } from '../../components/lists/ListChevron';
import { spacing, typography } from '../../ground/theme/themeTokens';

export interface CardRowProps {
  readonly icon: string;
  readonly iconColor?: string;
  readonly children: ReactNode;
  /** Stands at the end of the row, before the chevron. */
  readonly value?: { readonly text: string; readonly color: string };
  /** In place of the chevron of a row that leads somewhere. */
  readonly trailing?: ReactNode;
  readonly onPress?: () => void;
  readonly disabled?: boolean;
  readonly accessibilityLabel?: string;
  readonly accessibilityHint?: string;
  readonly accessibilityRole?: AccessibilityRole;
  readonly accessibilityState?: AccessibilityState;
  readonly testID?: string;
}

export function CardRow({ icon, iconColor, children, value, trailing, onPress, ...control }: CardRowProps) {
  const palette = usePalette();
  const content = (
    <>
      <Icon name={icon} size={22} color={iconColor ?? palette.primary} />
      <View style={styles.texts}>{children}</View>
      {value ? <Text style={[typography.body, { color: value.color }]}>{value.text}</Text> : null}
      {trailing === undefined && onPress ? <ListChevron /> : trailing}
    </>
  );
  if (!onPress) {
    return (
      <View testID={control.testID} style={styles.row}>
        {content}
      </View>
    );
  }
  return (
    <Touchable
      accessibilityRole="button"
      activeOpacity={0.6}
      {...control}
      onPress={onPress}
      style={styles.row}
    >
      {content}
    </Touchable>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.smd,
    minHeight: 52,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.smd,
  },
  texts: { flex: 1, minWidth: 0, gap: 2 },
});
