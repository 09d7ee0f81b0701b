/*
 * Shows the same actions as the card, either as a button each or behind one "Add" menu. The caller
 * decides which actions there are and whether space is short; this code only chooses the form.
 */
import { StyleSheet, Text, View } from 'react-native';
import { ActionMenu } from '../../../../components/buttons/ActionMenu';
import { BUTTON_VARIANT_TEXT_COLORS, Button } from '../../../../components/buttons/Button';
import { useToolbarScheme } from '../../../../components/headers/toolbarContext';
import { Icon } from '../../../../components/icons/Icon';
import { type HistoryAddActions, listHistoryAddActions } from './historyAddActions';

export interface HistoryAddToolbarActionsProps {
  readonly actions: HistoryAddActions | null;
  /** The toolbar is too narrow for a button each. */
  readonly collapsed: boolean;
}

/** What can be added to a history, in a desktop toolbar. */
export function HistoryAddToolbarActions({ actions, collapsed }: HistoryAddToolbarActionsProps) {
  // The menu's trigger isn't a `Button`, so it takes the ghost text colour itself to match.
  const color = BUTTON_VARIANT_TEXT_COLORS[useToolbarScheme()].ghost;
  const offered = listHistoryAddActions(actions);
  // A menu pays off only from two actions on: one action stays a button even when collapsed, and
  // none gives an empty list.
  if (!collapsed || offered.length < 2) {
    return offered.map(({ label, onPress }) => (
      <Button key={label} label={label} variant="ghost" onPress={onPress} />
    ));
  }
  // The label doubles as the menu id and is looked up again on selection, so two actions with the
  // same label would both run the first.
  return (
    <ActionMenu
      actions={offered.map(({ label }) => ({ id: label, title: label }))}
      onSelect={(id) => offered.find(({ label }) => label === id)?.onPress()}
    >
      <View
        accessible
        accessibilityRole="button"
        accessibilityLabel="Add"
        aria-haspopup="menu"
        style={styles.menu}
      >
        <Text style={[styles.label, { color }]}>Add</Text>
        <Icon name="chevron-down" size={14} color={color} />
      </View>
    </ActionMenu>
  );
}

const styles = StyleSheet.create({
  menu: { flexDirection: 'row', alignItems: 'center', gap: 4, height: 32, paddingHorizontal: 14 },
  label: { fontSize: 13, lineHeight: 18, fontWeight: '600' },
});
