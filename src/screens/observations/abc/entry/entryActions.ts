// What can be done with the observation on the screen. The narrow header and the desktop's footer offer the same actions.
import type { HeaderAction } from '../../../../components/headers/HeaderActionButton';
import { accessibilityHintProps } from '../../../../components/page/accessibilityHintProps';
import { ABC_SAVE_BLOCKED_REASON_ID } from '../../../../shared/observations/abcObservationEntry';

/**
 * One thing the user can do, free of any layout, so that a header button, a menu entry or a footer
 * button can be made from it.
 */
export interface EntryAction {
  readonly id: 'save-back' | 'save-add' | 'finish-later' | 'start-over';
  readonly title: string;
  readonly isEnabled: boolean;
  readonly isDestructive?: boolean;
  /**
   * Gives nothing back to wait for: an action that saves runs on by itself and reports its own
   * failure.
   */
  readonly run: () => void;
}

/**
 * An action that is null is left out altogether, while one with `isEnabled` false stays visible
 * but can't be used.
 */
export interface EntryActions {
  readonly saveBack: EntryAction;
  readonly saveAdd: EntryAction;
  /** Null where it isn't offered. */
  readonly finishLater: EntryAction | null;
  readonly startOver: EntryAction | null;
}

/**
 * Puts saving on a button of its own and gathers the other offered actions in a menu. The reason
 * why saving is blocked goes to the Save button as its accessibility hint.
 */
export function narrowHeaderActions(actions: EntryActions, blockedReason: string | null): HeaderAction[] {
  const { saveBack, saveAdd, finishLater, startOver } = actions;
  const menu = [saveAdd, finishLater, startOver].filter((action) => action !== null);
  const { hint, describedBy } = accessibilityHintProps(blockedReason, ABC_SAVE_BLOCKED_REASON_ID);
  return [
    {
      text: 'Save',
      label: saveBack.title,
      testID: 'abc-save',
      disabled: !saveBack.isEnabled,
      onPress: saveBack.run,
      hint,
      describedBy,
    },
    {
      icon: 'ellipsis-horizontal',
      label: 'More actions',
      testID: 'abc-more-menu',
      menuActions: menu.map(({ id, title, isEnabled, isDestructive }) => ({
        id,
        title,
        disabled: !isEnabled,
        destructive: isDestructive,
      })),
      // The menu reports just an id, so the action is looked up again. An unknown id or a disabled
      // action does nothing.
      onSelectMenuAction(selected) {
        const action = menu.find(({ id }) => id === selected);
        if (action?.isEnabled) action.run();
      },
    },
  ];
}

export function desktopHeaderActions({ startOver }: EntryActions): HeaderAction[] {
  if (!startOver) return [];
  return [{ text: startOver.title, label: 'Start this observation over', onPress: startOver.run }];
}
