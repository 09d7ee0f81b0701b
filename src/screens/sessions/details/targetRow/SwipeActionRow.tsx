// A row that reveals one action when it is swiped to the left: delete, undo or start, whichever is enabled first. With a
// mouse there is no swipe: the row's own controls and the screens behind it do the same.
import { type ReactNode, type Ref, useRef } from 'react';
import { StyleSheet, Text } from 'react-native';
import { Touchable } from '../../../../components/buttons/Touchable';
import { usePalette } from '../../../../components/hooks/usePalette';
import { Icon } from '../../../../components/icons/Icon';
import {
  SwipeableRow,
  type SwipeableRowHandle,
  type SwipeableRowProps,
} from '../../../../components/lists/SwipeableRow';
import { hasFinePointer } from '../../../../components/page/platformChecks';
import { type ThemePalette, typography } from '../../../../ground/theme/themeTokens';

export interface SwipeActionRowProps {
  readonly children: ReactNode;
  /** What the row is about: screen readers find the action without a swipe, beside those of all other rows. */
  readonly name?: string;
  readonly onSwipeStart?: () => void;
  readonly onSwipeUndo?: () => void;
  readonly onSwipeDelete?: () => void;
  readonly startEnabled?: boolean;
  readonly undoEnabled?: boolean;
  readonly deleteEnabled?: boolean;
  /** Of the delete or undo action. */
  readonly leftLabel?: string;
  readonly startLabel?: string;
  readonly startIcon?: string;
  readonly buttonColor?: string;
  readonly simultaneousHandlers?: Ref<unknown>;
}

interface SwipeAction {
  readonly icon: string;
  readonly label: string;
  readonly color: string;
  readonly run?: () => void;
}

const PANEL_WIDTH = 80;
const GESTURE: Partial<SwipeableRowProps> = {
  friction: 2,
  rightThreshold: PANEL_WIDTH / 2,
  overshootRight: false,
  activeOffsetX: [-5, 5],
  failOffsetY: [-10, 10],
};
const ON_COLOR = '#FFFFFF';

export function SwipeActionRow(props: SwipeActionRowProps) {
  const palette = usePalette();
  const row = useRef<SwipeableRowHandle>(null);
  const action = chooseAction(props, palette);
  if (hasFinePointer()) return props.children;
  const press = () => {
    action?.run?.();
    row.current?.close();
  };
  return (
    <SwipeableRow
      ref={row}
      {...GESTURE}
      // Its children stay in the page while actions come and go: a press on them isn't lost.
      enabled={action !== null}
      simultaneousHandlers={props.simultaneousHandlers}
      renderRightActions={() => action && <ActionPanel {...action} name={props.name} onPress={press} />}
    >
      {props.children}
    </SwipeableRow>
  );
}

interface ActionPanelProps extends SwipeAction {
  readonly name?: string;
  readonly onPress: () => void;
}

function ActionPanel({ icon, label, color, name, onPress }: ActionPanelProps) {
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel={label}
      accessibilityHint={name}
      // Until a swipe the row covers it: a key would press it unseen.
      focusable={false}
      onPress={onPress}
      style={[styles.panel, { backgroundColor: color }]}
    >
      <Icon name={icon} size={22} color={ON_COLOR} />
      <Text style={styles.label}>{label}</Text>
    </Touchable>
  );
}

function chooseAction(props: SwipeActionRowProps, palette: ThemePalette): SwipeAction | null {
  const { leftLabel, buttonColor: color = palette.statusInProgress } = props;
  if (props.deleteEnabled) {
    const label = leftLabel ?? 'Delete';
    return { icon: 'trash-outline', label, color: palette.error, run: props.onSwipeDelete };
  }
  if (props.undoEnabled) {
    return { icon: 'arrow-undo-outline', label: leftLabel ?? 'Undo', color, run: props.onSwipeUndo };
  }
  if (!props.startEnabled) return null;
  const { startIcon: icon = 'play', startLabel: label = 'Start' } = props;
  return { icon, label, color, run: props.onSwipeStart };
}

const styles = StyleSheet.create({
  panel: { width: PANEL_WIDTH, alignItems: 'center', justifyContent: 'center', gap: 2 },
  label: { ...typography.caption1, fontWeight: '600', color: ON_COLOR },
});
