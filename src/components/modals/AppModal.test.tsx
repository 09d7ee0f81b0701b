// @vitest-environment jsdom
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { TextInput, View } from 'react-native';
import { afterEach, expect, test } from 'vitest';
import { Touchable } from '../buttons/Touchable';
import { followKeyboardUse } from '../page/lostFocus';
import { AppModal } from './AppModal';

afterEach(cleanup);

const button = (name: string, onPress: () => void) => (
  <Touchable accessibilityRole="button" accessibilityLabel={name} onPress={onPress} />
);

/** As in forms whose pickers open one after another. */
function Form() {
  // One state for both dialogs: choosing Monday closes the first and opens the second in the same
  // update, so their focus handling overlaps.
  const [open, setOpen] = useState<'dates' | 'learners' | null>(null);
  return (
    <>
      {button('Date', () => setOpen('dates'))}
      <TextInput aria-label="Start" />
      <AppModal visible={open === 'dates'} animationType="fade">
        {open === 'dates' ? button('Monday', () => setOpen('learners')) : null}
      </AppModal>
      <AppModal visible={open === 'learners'} animationType="fade">
        <TextInput autoFocus aria-label="Search" />
        {button('Close', () => setOpen(null))}
      </AppModal>
    </>
  );
}

/** Each is removed in its own dialog. */
function Rules() {
  // Removing a rule also removes the button that opened the dialog, so the focus has no control to
  // return to.
  const [rules, setRules] = useState(['First rule', 'Second rule']);
  const [open, setOpen] = useState<string | null>(null);
  const remove = () => {
    setRules(rules.filter((rule) => rule !== open));
    setOpen(null);
  };
  return (
    <View aria-modal>
      {rules.map((rule) => (
        <View key={rule}>{button(rule, () => setOpen(rule))}</View>
      ))}
      <AppModal visible={open !== null} animationType="fade">
        {button('Remove rule', remove)}
      </AppModal>
    </View>
  );
}

/**
 * `fireEvent.click` does not move the focus as a real click would, so the control is focused
 * first. That makes it the place to return to.
 */
const press = (name: string) => {
  const control = screen.getByRole('button', { name });
  control.focus();
  fireEvent.click(control);
};
/**
 * jsdom runs no CSS animations, so a fading dialog would never finish. The end event is sent to
 * every div because the animated one has no mark to find it by.
 */
const endAnimations = () => {
  for (const element of document.querySelectorAll('div')) {
    fireEvent(element, new Event('webkitAnimationEnd', { bubbles: true }));
  }
};

test('the focus returns to where it was before the first of several dialogs', () => {
  render(<Form />);
  for (const name of ['Date', 'Monday', 'Close']) {
    press(name);
    endAnimations();
  }
  expect(screen.queryByRole('dialog')).toBeNull();
  // Not Monday, which had the focus when the second dialog opened but went with the first one.
  expect(document.activeElement?.ariaLabel).toBe('Date');
});

test('the focus goes on behind a control that went with its dialog', () => {
  // Has to come before the key press below, which it is there to notice.
  followKeyboardUse();
  render(<Rules />);
  fireEvent.keyDown(document.body, { key: 'Enter' });
  press('First rule');
  press('Remove rule');
  endAnimations();
  // First rule is gone, so the focus lands on the next control after its place.
  expect(document.activeElement?.ariaLabel).toBe('Second rule');
});

test('undoing in a dialog goes on in none of the fields under it', () => {
  render(<Form />);
  const canUndo = (field: string) => {
    const event = new InputEvent('beforeinput', {
      inputType: 'historyUndo',
      bubbles: true,
      cancelable: true,
    });
    // `fireEvent` returns false when a listener cancelled the event, so true means that the undo
    // may go ahead. This works only because the event is cancelable.
    return fireEvent(screen.getByLabelText(field), event);
  };
  expect(canUndo('Start')).toBe(true);
  press('Date');
  press('Monday');
  // With the second dialog open, undo is stopped in the field on the page beneath and left alone
  // in the dialog's own field.
  expect([canUndo('Start'), canUndo('Search')]).toEqual([false, true]);
});

test('a field that is pressed while a dialog fades out keeps the focus', () => {
  render(<Form />);
  for (const name of ['Date', 'Monday']) {
    press(name);
    endAnimations();
  }
  // The animations are not ended here, so the dialog is still fading out when the field takes the
  // focus.
  press('Close');
  const field = screen.getByRole('textbox', { name: 'Start' });
  field.focus();
  expect(document.activeElement).toBe(field);
  endAnimations();
  expect(screen.queryByRole('dialog')).toBeNull();
  // The end of the fade must not pull the focus back to Date, where it was before the dialogs.
  expect(document.activeElement).toBe(field);
});
