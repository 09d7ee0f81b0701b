// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest';
import { type AlertButton, queueAlert, setAlertsAside } from './WebAlertDialog';

/**
 * Drives the alerts as a person would, through clicks and key events on the page, and judges them
 * by what stands in the document. An overlay in the page means that an alert is showing, and its
 * label tells which one. The queue lives in the module and outlasts a test, so each test has to
 * end with no alert left.
 */
const overlay = () => document.querySelector<HTMLElement>('[data-testid="web-alert-overlay"]');
/**
 * In the order drawn, which can differ from the order given to `queueAlert`.
 */
const buttons = () => [...document.querySelectorAll<HTMLButtonElement>('.kq-webalert-btn')];
/**
 * Returns false when a listener prevented the key's default action. The event must bubble, as the
 * dialog listens on the overlay and not on its buttons.
 */
const press = (key: string, target: HTMLElement | null = overlay(), repeat = false) =>
  target?.dispatchEvent(new KeyboardEvent('keydown', { key, repeat, bubbles: true, cancelable: true }));

afterEach(() => {
  // Closing one alert brings up the next, so a single click wouldn't empty the queue.
  while (overlay()) buttons().at(-1)?.click();
});

test('alerts show one at a time in order, also one raised by a handler and one after a handler that throws', () => {
  // An error thrown in a click listener surfaces as an `error` event on the window; preventing its
  // default keeps it from counting as an unhandled failure.
  const reported = vi.fn((event: ErrorEvent) => event.preventDefault());
  window.addEventListener('error', reported);
  const fail = () => {
    // The first alert is already off the page here, so this call puts Third behind Second and
    // shows Second at once, before the throw.
    queueAlert('Third');
    throw new Error('handler failed');
  };
  queueAlert('First', undefined, [{ text: 'Fail', onPress: fail }]);
  queueAlert('Second');
  expect(document.querySelectorAll('[role="alertdialog"]')).toHaveLength(1);
  const shown: (string | null | undefined)[] = [];
  while (overlay()) {
    shown.push(overlay()?.querySelector('[role="alertdialog"]')?.getAttribute('aria-label'));
    buttons()[0]?.click();
  }
  expect(shown).toEqual(['First', 'Second', 'Third']);
  expect(reported).toHaveBeenCalledOnce();
  window.removeEventListener('error', reported);
});

test.each([
  { name: 'come back when the person does', isPersonBack: true, after: 'Cancel session?', answer: undefined },
  { name: 'are given up when nobody comes back', isPersonBack: false, after: undefined, answer: 'No' },
])("questions set aside can't be answered, and $name", async ({ isPersonBack, after, answer }) => {
  let given: string | undefined;
  const button = (text: string, style?: AlertButton['style']) => ({
    text,
    style,
    onPress: () => {
      given = text;
    },
  });
  queueAlert('Cancel session?', undefined, [button('No', 'cancel'), button('Yes', 'destructive')]);
  const title = () => overlay()?.querySelector('[role="alertdialog"]')?.getAttribute('aria-label');
  const endAside = setAlertsAside();
  expect(overlay()).toBeNull();
  // An alert over the lock goes past those set aside and shows right away.
  queueAlert('Sign out?', undefined, [], { overLock: true });
  expect(title()).toBe('Sign out?');
  buttons()[0]?.click();
  // Raised while alerts are aside, so it joins the waiting ones and draws nothing.
  queueAlert('Session Updated');
  expect(overlay()).toBeNull();
  endAside(isPersonBack);
  // Answers given in the person's place run as microtasks; one turn lets them finish.
  await Promise.resolve();
  expect([title(), given]).toEqual([after, answer]);
});

test('an Enter that was held when the question came up does not answer it', () => {
  queueAlert('Saved');
  press('Enter', overlay(), true);
  // On a focused button the browser would turn Enter into a click, so the held key has to be
  // prevented there too.
  expect(press('Enter', buttons()[0], true)).toBe(false);
  expect(overlay()).not.toBeNull();
});

test('an alert that comes while somebody types is not answered by what is typed on', () => {
  const field = document.body.appendChild(document.createElement('textarea'));
  // Sets the time of events by hand, so that pauses in typing need no real waiting.
  vi.spyOn(Event.prototype, 'timeStamp', 'get').mockImplementation(() => now);
  let now = 0;
  field.focus();
  press('s', field);
  queueAlert('Not saved');
  // The keys come at 400, 800 and 1200 and are all refused. After a pause of 1500, at 2700, the
  // blank is left to the button again.
  for (const key of [' ', 'i', 'Enter']) {
    now += 400;
    expect(press(key, buttons()[0])).toBe(false);
  }
  expect(overlay()).not.toBeNull();
  now += 1500;
  expect(press(' ', buttons()[0])).toBe(true);
  vi.restoreAllMocks();
  field.remove();
});

/**
 * `order` is the order drawn. An empty `focused` stands for the overlay itself, and null for a key
 * that closes nothing.
 */
interface AlertCase {
  readonly name: string;
  readonly given: readonly AlertButton[];
  readonly order: readonly string[];
  readonly focused: string;
  readonly enter: string | null;
  readonly escapes: string | null;
}

test.each<AlertCase>([
  { name: 'no buttons', given: [], order: ['OK'], focused: 'OK', enter: 'OK', escapes: 'OK' },
  {
    name: 'a destructive default leaves focus and Escape to Cancel',
    given: [
      { text: 'Delete', style: 'destructive' },
      { text: 'Cancel', style: 'cancel' },
    ],
    order: ['Cancel', 'Delete'],
    focused: 'Cancel',
    enter: null,
    escapes: 'Cancel',
  },
  {
    name: 'three buttons with one plain action',
    given: [{ text: 'Cancel', style: 'cancel' }, { text: 'Keep' }, { text: 'Discard', style: 'destructive' }],
    order: ['Keep', 'Discard', 'Cancel'],
    focused: 'Keep',
    enter: 'Keep',
    escapes: 'Cancel',
  },
  {
    name: 'three equal actions answer no key',
    given: [{ text: 'A' }, { text: 'B' }, { text: 'C' }],
    order: ['A', 'B', 'C'],
    focused: '',
    enter: null,
    escapes: null,
  },
])('buttons and keys: $name', ({ given, order, focused, enter, escapes }) => {
  for (const [key, expected] of [
    ['Enter', enter],
    ['Escape', escapes],
  ] as const) {
    let pressed: string | null = null;
    const answering = given.map((button) => ({
      ...button,
      onPress: () => {
        pressed = button.text ?? 'OK';
      },
    }));
    queueAlert('Title', 'Message', answering);
    expect(buttons().map((button) => button.textContent)).toEqual(order);
    const active = document.activeElement;
    expect(active === overlay() ? '' : active?.textContent).toBe(focused);
    // Sent to the overlay and not to the focused button, so the dialog's own choice of button is
    // tested.
    press(key);
    expect(overlay() === null).toBe(expected !== null);
    // Without given buttons there is no handler to record the press, so only the closing can be
    // checked.
    if (given.length > 0) expect(pressed).toBe(expected);
    while (overlay()) buttons().at(-1)?.click();
  }
});

test('closing gives the focus back, and the released Escape key closes nothing below the dialog', () => {
  const field = document.body.appendChild(document.createElement('input'));
  const modalListener = vi.fn();
  document.addEventListener('keyup', modalListener);
  const release = () => field.dispatchEvent(new KeyboardEvent('keyup', { key: 'Escape', bubbles: true }));
  field.focus();
  queueAlert('Over a modal');
  press('Escape', document.activeElement as HTMLElement);
  expect(document.activeElement).toBe(field);
  release();
  // The press went to the open list of a select.
  release();
  expect(modalListener).not.toHaveBeenCalled();
  // A new press of Escape outside the dialog ends the swallowing, so only the last of the three
  // releases reaches the listener.
  press('Escape', field);
  release();
  expect(modalListener).toHaveBeenCalledOnce();
  document.removeEventListener('keyup', modalListener);
  field.remove();
});
