// One leading or trailing control of a screen header: an icon, a text or a tinted pill, with an optional count
// badge, that runs an action or opens a menu.
import { StyleSheet, Text, View } from 'react-native';
import { spacing, type ThemePalette, typography, withAlpha } from '../../ground/theme/themeTokens';
import { ActionMenu, type ActionMenuAction } from '../buttons/ActionMenu';
import { Touchable } from '../buttons/Touchable';
import { usePalette } from '../hooks/usePalette';
import { Icon } from '../icons/Icon';

/**
 * The set fields choose the face: `pill` wins over `text`, and `text` over a lone `icon`, so an
 * icon beside a text is drawn only in a pill. An action with only an icon needs `label`, because
 * the spoken name otherwise falls back to `text`.
 */
export interface HeaderAction {
  readonly icon?: string;
  readonly text?: string;
  readonly pill?: boolean;
  /** Accessibility label. */
  readonly label?: string;
  readonly hint?: string;
  /** Id of the element that describes the control. */
  readonly describedBy?: string;
  readonly testID?: string;
  readonly disabled?: boolean;
  readonly color?: string;
  /**
   * Missing, zero or negative counts draw no badge.
   */
  readonly badgeCount?: number;
  readonly onPress?: () => void;
  /**
   * Opens a menu only when it is non-empty and `onSelectMenuAction` is set too; `onPress` is then
   * not used.
   */
  readonly menuActions?: readonly ActionMenuAction[];
  readonly menuTitle?: string;
  readonly onSelectMenuAction?: (id: string) => void;
}

export interface HeaderActionButtonProps {
  readonly action: HeaderAction;
  readonly isLeading?: boolean;
  readonly maxFontSizeMultiplier?: number;
}

/**
 * The highest count shown as a number: 99 stays "99", while 100 becomes "99+".
 */
const MAX_BADGE_COUNT = 99;

export function HeaderActionButton({
  action,
  isLeading = false,
  maxFontSizeMultiplier,
}: HeaderActionButtonProps) {
  const palette = usePalette();
  const { disabled = false, menuActions, onSelectMenuAction } = action;
  // The disabled colour wins even over a colour that the action brings itself.
  const color = disabled ? palette.textTertiary : (action.color ?? palette.primaryTextStrong);
  const face = (
    <>
      <ActionFace {...{ action, isLeading, maxFontSizeMultiplier, color, palette }} />
      <CountBadge {...{ action, maxFontSizeMultiplier, palette }} />
    </>
  );
  // Shared by both branches below, so that the control has the same spoken name, hint and test id
  // whether it opens a menu or runs an action.
  const accessibility = {
    accessibilityRole: 'button' as const,
    accessibilityLabel: action.label ?? action.text,
    accessibilityHint: action.hint,
    'aria-describedby': action.describedBy,
    testID: action.testID,
  };
  // A disabled action with a menu falls through to the `Touchable`, which reports the disabled
  // state and gets no press handler, so the menu cannot open.
  if (menuActions?.length && onSelectMenuAction && !disabled) {
    return (
      <ActionMenu title={action.menuTitle ?? ''} actions={menuActions} onSelect={onSelectMenuAction}>
        <View accessible aria-haspopup="menu" {...accessibility}>
          {face}
        </View>
      </ActionMenu>
    );
  }
  return (
    <Touchable
      {...accessibility}
      hitSlop={8}
      disabled={disabled}
      accessibilityState={{ disabled }}
      onPress={disabled ? undefined : action.onPress}
    >
      {face}
    </Touchable>
  );
}

interface FaceProps extends HeaderActionButtonProps {
  readonly color: string;
  readonly palette: ThemePalette;
}

/**
 * Tries pill, then text, then icon, and returns at the first that applies. The colour comes in
 * ready-made, so the disabled state needs no handling here.
 */
function ActionFace({ action, isLeading, maxFontSizeMultiplier, color, palette }: FaceProps) {
  const { icon, text } = action;
  if (action.pill) {
    return (
      <View style={[styles.pill, { backgroundColor: withAlpha(palette.primary, 0.12) }]}>
        {icon ? <Icon name={icon} size={15} color={color} /> : null}
        {text ? (
          <Text maxFontSizeMultiplier={maxFontSizeMultiplier} style={[styles.pillText, { color }]}>
            {text}
          </Text>
        ) : null}
      </View>
    );
  }
  // An `icon` set next to a text without `pill` is ignored from here on. Only trailing texts get a
  // left margin, which keeps them apart from what stands before them.
  if (text) {
    return (
      <Text
        numberOfLines={1}
        maxFontSizeMultiplier={maxFontSizeMultiplier}
        style={[styles.text, !isLeading && styles.trailingText, { color }]}
      >
        {text}
      </Text>
    );
  }
  // With neither icon nor text there is no face, but the button around it and its badge are still
  // rendered.
  if (!icon) return null;
  return (
    <View style={styles.iconButton}>
      <Icon name={icon} size={22} color={color} />
    </View>
  );
}

/**
 * Takes no `color`: the badge keeps its error colour on a disabled control too. Its test id is
 * derived from the control's, so `inbox` gives `inbox-badge`, and without one it has none.
 */
function CountBadge({ action, maxFontSizeMultiplier, palette }: Omit<FaceProps, 'color'>) {
  const { badgeCount = 0, testID } = action;
  if (badgeCount <= 0) return null;
  return (
    <View
      testID={testID && `${testID}-badge`}
      style={[styles.badge, { backgroundColor: palette.errorTextStrong }]}
    >
      <Text maxFontSizeMultiplier={maxFontSizeMultiplier} style={styles.badgeText}>
        {badgeCount > MAX_BADGE_COUNT ? `${MAX_BADGE_COUNT}+` : badgeCount}
      </Text>
    </View>
  );
}

/**
 * The badge lies over the top right corner of the face and takes no room in the layout;
 * `pointerEvents: 'none'` lets a press on it reach the control. Its minimum width equals its
 * height of 16, so a short count sits in a circle and a longer one such as "99+" can widen it.
 */
const styles = StyleSheet.create({
  pill: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    height: 32,
    borderRadius: 16,
    paddingHorizontal: spacing.smd,
  },
  pillText: { ...typography.footnote, fontWeight: '600' },
  text: { ...typography.callout, fontWeight: '400' },
  trailingText: { marginLeft: spacing.md },
  iconButton: { width: 36, height: 36, borderRadius: 18, alignItems: 'center', justifyContent: 'center' },
  badge: {
    position: 'absolute',
    top: 0,
    right: 0,
    minWidth: 16,
    height: 16,
    borderRadius: 8,
    paddingHorizontal: 4,
    alignItems: 'center',
    justifyContent: 'center',
    pointerEvents: 'none',
  },
  badgeText: { fontSize: 10, lineHeight: 16, fontWeight: '700', color: '#FFFFFF' },
});
