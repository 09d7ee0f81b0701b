/*
 * Draws one library entry as a checkbox row. The tick isn't kept here: a press passes the id to
 * onToggle, and the row changes once the parent hands down a changed item. An entry that isn't
 * enabled is drawn in a weaker colour, takes no press and gives its reason as a hint to screen
 * readers.
 */
import { memo } from 'react';
import { StyleSheet, Text } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { rightClickProps } from '../../../components/page/rightClickProps';
import { useCopyMenu } from '../../../components/toasts/CopyMenuProvider';
import { typography } from '../../../ground/theme/themeTokens';
import { CheckCircle } from '../CheckCircle';
import { cardRowStyle } from '../cardRows';
import type { LibraryItem } from './libraryItems';

interface LibraryItemRowProps {
  readonly item: LibraryItem;
  /**
   * Goes to cardRowStyle together with isLast, which tells it where the row stands in the card.
   */
  readonly isFirst: boolean;
  readonly isLast: boolean;
  readonly nameLines?: number;
  /** Says why the row can't be changed. */
  readonly takenHint?: string;
  readonly onToggle: (id: string) => void;
}

/**
 * A toggle redraws only the rows whose props changed. That holds as long as untouched items stay
 * the same objects and onToggle stays the same function.
 */
export const LibraryItemRow = memo(function LibraryItemRow(props: LibraryItemRowProps) {
  const { id, name, isSelected, isEnabled } = props.item;
  const palette = usePalette();
  const showCopyMenu = useCopyMenu();
  return (
    <Touchable
      accessibilityRole="checkbox"
      accessibilityLabel={name}
      accessibilityHint={isEnabled ? undefined : props.takenHint}
      accessibilityState={{ checked: isSelected, disabled: !isEnabled }}
      disabled={!isEnabled}
      onPress={() => props.onToggle(id)}
      onLongPress={({ nativeEvent }) => showCopyMenu(name, nativeEvent.pageX, nativeEvent.pageY)}
      {...rightClickProps((x, y) => showCopyMenu(name, x, y))}
      style={cardRowStyle(palette, props)}
    >
      <Text
        numberOfLines={props.nameLines}
        style={[styles.name, { color: isEnabled ? palette.text : palette.textTertiaryStronger }]}
      >
        {name}
      </Text>
      <CheckCircle checked={isSelected} disabled={!isEnabled} theme={palette} />
    </Touchable>
  );
});

const styles = StyleSheet.create({
  name: { ...typography.body, flex: 1, minWidth: 0 },
});
