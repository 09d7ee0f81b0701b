// A menu of actions that opens when its children are pressed.
import type { ReactNode } from 'react';
import { Platform } from 'react-native';
import { type MenuAction, MenuView } from '../modals/webMenu';

export interface ActionMenuAction {
  readonly id: string;
  readonly title: string;
  readonly image?: string;
  readonly imageColor?: string;
  readonly destructive?: boolean;
  readonly disabled?: boolean;
}

export interface ActionMenuProps {
  readonly actions: readonly ActionMenuAction[];
  readonly onSelect: (id: string) => void;
  readonly title?: string;
  readonly children?: ReactNode;
}

/**
 * The caller gets back the id of the chosen action, since each menu entry carries that id and the
 * press event names it.
 */
export function ActionMenu({ actions, onSelect, title = '', children }: ActionMenuProps) {
  return (
    <MenuView
      title={title}
      actions={actions.map(toMenuAction)}
      onPressAction={({ nativeEvent }) => onSelect(String(nativeEvent.event))}
    >
      {children}
    </MenuView>
  );
}

/**
 * Spreading false adds no keys, so on Android the entry has no image fields, and attributes appear
 * only when a flag is set. With destructive true and disabled omitted, attributes is {
 * destructive: true, disabled: undefined }.
 */
function toMenuAction({ id, title, image, imageColor, destructive, disabled }: ActionMenuAction): MenuAction {
  return {
    id,
    title,
    ...(Platform.OS !== 'android' && { image, imageColor }),
    ...((destructive || disabled) && { attributes: { destructive, disabled } }),
  };
}
