/*
 * Turns the actions offered for a history into pressable rows. The options from the parent are
 * completed with this screen's navigation, `historyAddActions` decides which actions apply, and
 * `listHistoryAddActions` puts them in order. No rule about status or rights is kept here.
 */
import { useNavigation } from '@react-navigation/native';
import { StyleSheet, Text } from 'react-native';
import { Touchable } from '../../../../components/buttons/Touchable';
import { usePalette } from '../../../../components/hooks/usePalette';
import { Icon } from '../../../../components/icons/Icon';
import { GroupedList } from '../../../../components/lists/GroupedList';
import { spacing, typography } from '../../../../ground/theme/themeTokens';
import type { HistoryNavigation } from '../dataPointRoutes';
import { type HistoryAddOptions, historyAddActions, listHistoryAddActions } from './historyAddActions';

/**
 * Navigation is left out because the card gets it from its own hook.
 */
export type HistoryAddActionsCardProps = Omit<HistoryAddOptions, 'navigation'>;

/** What can be added to a history, as rows. */
export function HistoryAddActionsCard(props: HistoryAddActionsCardProps) {
  const navigation = useNavigation<HistoryNavigation>();
  const color = usePalette().primaryTextStrong;
  const actions = listHistoryAddActions(historyAddActions({ ...props, navigation }));
  // Covers both a null result and an empty list, so no empty group is drawn.
  if (actions.length === 0) return null;
  // The label serves as key, so labels must differ within one list.
  return (
    <GroupedList separatorInset={spacing.md}>
      {actions.map(({ label, onPress }) => (
        <Touchable
          key={label}
          accessibilityRole="button"
          accessibilityLabel={label}
          onPress={onPress}
          style={styles.row}
        >
          <Icon name="add-circle-outline" size={22} color={color} />
          <Text style={[typography.body, { color }]}>{label}</Text>
        </Touchable>
      ))}
    </GroupedList>
  );
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.smd,
    minHeight: 48,
    paddingHorizontal: spacing.md,
  },
});
