/*
 * Draws a pressable tab with a label, an underline while it is active and a dot for unread
 * comments. Two contexts shape it: one tells whether it stands in a two-row toolbar, the other
 * which scheme it draws with. The selection belongs to the caller: a press is only reported, and
 * the look follows `active`.
 */
import { useContext } from 'react';
import { StyleSheet, Text } from 'react-native';
import { colors, desktopChrome, lightTheme } from '../../ground/theme/themeTokens';
import { Touchable } from '../buttons/Touchable';
import { TwoRowToolbarContext, useToolbarScheme } from './toolbarContext';
import { UnreadCommentsDot, withUnreadCommentsLabel } from './unreadComments';

export interface ToolbarTabProps {
  /** Upper case, as callers write it. */
  readonly label: string;
  /**
   * An inactive tab keeps a transparent border of the same width, so the label does not move when
   * the selection changes.
   */
  readonly active: boolean;
  readonly onPress: () => void;
  /**
   * Adds the dot and also extends the spoken label.
   */
  readonly badge?: boolean;
  readonly testID?: string;
}

/** A tab in the tab row of a `DesktopPageToolbar`. */
export function ToolbarTab({ label, active, onPress, badge = false, testID }: ToolbarTabProps) {
  const inTwoRow = useContext(TwoRowToolbarContext);
  const scheme = useToolbarScheme();
  const idleColor = scheme === 'dark' ? colors.dark.textTertiary : lightTheme.textTertiaryStrong;
  // In a two-row toolbar the active label uses the light theme's text colour whatever the scheme
  // is; elsewhere the scheme decides.
  const activeColor = inTwoRow
    ? lightTheme.text
    : scheme === 'dark'
      ? colors.dark.primary
      : desktopChrome.accent;
  return (
    <Touchable
      accessibilityRole="tab"
      accessibilityState={{ selected: active }}
      accessibilityLabel={withUnreadCommentsLabel(`${label} tab`, badge)}
      testID={testID}
      onPress={onPress}
      style={[
        styles.tab,
        inTwoRow && styles.twoRowTab,
        {
          borderBottomWidth: inTwoRow ? 3 : 2,
          borderBottomColor: active ? lightTheme.primary : 'transparent',
        },
      ]}
    >
      <Text numberOfLines={1} style={[styles.label, { color: active ? activeColor : idleColor }]}>
        {label}
      </Text>
      {badge ? <UnreadCommentsDot /> : null}
    </Touchable>
  );
}

const styles = StyleSheet.create({
  tab: { flexDirection: 'row', alignItems: 'center', gap: 4, paddingVertical: 9 },
  // The tab row starts 2 to the left of the title, so that labels and title line up.
  twoRowTab: { paddingHorizontal: 2 },
  label: { fontSize: 11.5, fontWeight: '600', letterSpacing: 0.8 },
});
