/*
 * Draws a tab's glyph, filled when focused and in outline otherwise, with the tab's badge on top
 * if it has one.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '../../components/icons/Icon';
import type { TabEntry } from './tabTable';

export interface TabIconProps {
  readonly tab: TabEntry;
  readonly focused: boolean;
  readonly color: string;
}

export function TabIcon({ tab, focused, color }: TabIconProps) {
  // The capital matters: JSX takes a lower-case tag for a built-in element.
  const { icon, badge: Badge } = tab;
  return (
    <View style={styles.frame}>
      <Icon name={focused ? icon : `${icon}-outline`} size={24} color={color} />
      {Badge ? <Badge /> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  frame: { width: 44, height: 28, borderRadius: 14, alignItems: 'center', justifyContent: 'center' },
});
