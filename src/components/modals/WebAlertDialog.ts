// The alerts of the interface: queued, and shown one at a time as a modal dialog drawn into the page. Every alert
// raised is shown, in order, however the one before it ended.
import { SEEN_FIRST } from '../page/restingHand';
import { continuesTyping, ensurePageStyle, exemptFromFocusTrap, swallowEscapeRelease } from './pageOverlays';

/**
 * Holds alerts in `queue` and draws the first one whenever none is showing. `planAlert` turns the
 * given buttons into an order and into the answers for Enter and Escape, and `showAlert` builds
 * the dialog from that plan. A click or key ends in `closeAlert`, which clears the page, runs the
 * button's handler and brings up the next alert. While `aside` is set, new alerts collect there
 * instead, until the function returned by `setAlertsAside` is called.
 */
export interface AlertButton {
  readonly text?: string;
  readonly style?: 'default' | 'cancel' | 'destructive';
  readonly onPress?: () => void;
}

interface AlertRequest {
  readonly title?: string;
  readonly message?: string;
  readonly buttons?: readonly AlertButton[];
}

/**
 * What follows from the buttons alone. The fields hold the very objects of `ordered`, as they are
 * compared by identity and used as map keys. An undefined button means that its key or role does
 * nothing.
 */
interface AlertPlan {
  readonly stacked: boolean;
  readonly ordered: readonly AlertButton[];
  readonly defaultButton: AlertButton | undefined;
  readonly enterButton: AlertButton | undefined;
  readonly cancelButton: AlertButton | undefined;
  readonly escapeButton: AlertButton | undefined;
}

interface ShownAlert {
  readonly request: AlertRequest;
  readonly overlay: HTMLElement;
  readonly releaseTrap: () => void;
  /** What had the focus before. */
  readonly previous: Element | null;
}

const STYLE_ID = 'kq-webalert-style';
const BUTTON_CLASS = 'kq-webalert-btn';
const PAGE_STYLE = `
.${BUTTON_CLASS}:hover { filter: brightness(0.94); }
.${BUTTON_CLASS}:focus-visible { outline: 2px solid #0098DC; outline-offset: 1px; }
`;
const STACKING_LEVEL = '99999';
const FONT = '-apple-system, BlinkMacSystemFont, "Segoe UI", "Open Sans", sans-serif';

/**
 * Holds only alerts still to come; the one on the page has left it and lives in `showing`.
 */
const queue: AlertRequest[] = [];
/** Alerts that wait for their person; null while the page is anybody's whom it shows itself to. */
let aside: AlertRequest[] | null = null;
let showing: ShownAlert | undefined;

/** Takes the place of the platform's alert call. Over the lock stands only what the lock itself says. */
export function queueAlert(
  title?: string,
  message?: string,
  buttons?: readonly AlertButton[],
  options?: { readonly overLock?: boolean },
): void {
  // `aside` is the same array that `setAlertsAside` keeps as `waiting`, so what is pushed here
  // comes back, or is answered, with the others.
  const waiting = options?.overLock ? null : aside;
  (waiting ?? queue).push({ title, message, buttons });
  showNextAlert();
}

/**
 * Does nothing while an alert is showing or the queue is empty, so it can be called after any
 * change.
 */
export function showNextAlert(): void {
  if (showing) return;
  const request = queue.shift();
  if (request) showAlert(request);
}

/**
 * The alert leaves the page first, so that the handler can raise another. Focus goes back before
 * the handler runs, so a dialog raised there remembers the right element to return to. An error in
 * the handler still reaches the caller, but the next alert shows regardless.
 */
export function closeAlert(handler?: () => void): void {
  const previous = takeOffPage()?.previous;
  if (previous instanceof HTMLElement && previous.isConnected) previous.focus({ preventScroll: true });
  try {
    handler?.();
  } finally {
    showNextAlert();
  }
}

/**
 * Takes all alerts off the page while nobody may read or answer them, and keeps those that come meanwhile. The function
 * given shows them again, or, when the person they asked doesn't come back, answers them as the Escape key would.
 */
export function setAlertsAside(): (isPersonBack: boolean) => void {
  const shown = takeOffPage();
  // The alert on the page goes first, as it was raised first: with A showing and B and C queued,
  // A, B and C wait. `splice` empties the queue as it copies it.
  const waiting = [...(shown ? [shown.request] : []), ...queue.splice(0)];
  aside = waiting;
  return (isPersonBack) => {
    // Cleared first, so that alerts raised from now on, also by the handlers called below, show
    // normally.
    aside = null;
    if (isPersonBack) {
      // Ahead of anything queued over the lock meanwhile: A and B waiting and X queued gives A, B,
      // X.
      queue.unshift(...waiting);
      showNextAlert();
      return;
    }
    answerAsEscape(waiting);
  };
}

/** For when the person they asked has gone. What only tells something, such as that a change wasn't saved, stays. */
export function withdrawQuestions(): void {
  const shown = takeOffPage();
  const all = [...(shown ? [shown.request] : []), ...queue.splice(0)];
  // More than one button means there is something to decide. An alert with one button or none only
  // tells something.
  const isQuestion = ({ buttons = [] }: AlertRequest) => buttons.length > 1;
  queue.push(...all.filter((request) => !isQuestion(request)));
  // The handlers run after this function has finished, so alerts they raise come behind those
  // kept.
  answerAsEscape(all.filter(isQuestion));
  showNextAlert();
}

/**
 * Each answer gets its own microtask, so a handler that throws doesn't stop the others. Where
 * Escape has no button, as with three plain actions, no handler is called.
 */
function answerAsEscape(requests: readonly AlertRequest[]): void {
  for (const { buttons } of requests) queueMicrotask(() => planAlert(buttons).escapeButton?.onPress?.());
}

/**
 * Calls no handler and moves no focus, which is left to the caller. With nothing showing it
 * returns undefined and changes nothing.
 */
function takeOffPage(): ShownAlert | undefined {
  const shown = showing;
  showing = undefined;
  shown?.releaseTrap();
  shown?.overlay.remove();
  return shown;
}

function showAlert(request: AlertRequest): void {
  if (!document.body) return;
  ensurePageStyle(STYLE_ID, PAGE_STYLE);
  const plan = planAlert(request.buttons);
  // Keyed by the button object, so that the element to focus can be found from the plan.
  const elements = new Map(plan.ordered.map((button) => [button, buttonElement(button, plan)]));
  const overlay = overlayElement(plan);
  overlay.append(dialogElement(request, plan, [...elements.values()]));

  // Read before the focus moves into the dialog, or closing would have nothing to return to.
  const previous = document.activeElement;
  const releaseTrap = exemptFromFocusTrap(overlay);
  document.body.append(overlay);
  showing = { request, overlay, releaseTrap, previous };
  // A destructive default doesn't get the focus if there is a Cancel: with Delete and Cancel,
  // Cancel has it. With three plain actions there is neither, and the overlay itself takes the
  // focus so that keys still arrive.
  const careful = plan.defaultButton?.style === 'destructive' ? plan.cancelButton : undefined;
  const first = careful ?? plan.defaultButton ?? plan.cancelButton;
  ((first && elements.get(first)) ?? overlay).focus();
}

/**
 * An empty or missing list becomes a single OK. Up to two buttons stand in a row with cancel
 * first, three or more in a column with cancel last.
 */
function planAlert(given: readonly AlertButton[] | undefined): AlertPlan {
  const buttons = given?.length ? given : [{ text: 'OK' }];
  const cancels = buttons.filter((button) => button.style === 'cancel');
  const actions = buttons.filter((button) => button.style !== 'cancel');
  const stacked = buttons.length >= 3;
  const ordered = stacked ? [...actions, ...cancels] : [...cancels, ...actions];
  const plain = actions.filter((button) => button.style !== 'destructive');
  const onlyPlain = plain.length === 1 ? plain[0] : undefined;
  // In a row the last action is the default, so plain A and B give B. In a column there is one
  // only if exactly one action is plain: Cancel, Keep and a destructive Discard give Keep.
  const defaultButton = stacked ? onlyPlain : (actions.at(-1) ?? ordered.at(-1));
  const cancelButton = cancels[0];
  return {
    stacked,
    ordered,
    defaultButton,
    enterButton: defaultButton?.style === 'destructive' ? undefined : defaultButton,
    cancelButton,
    escapeButton: cancelButton ?? (buttons.length === 1 ? buttons[0] : undefined),
  };
}

function overlayElement(plan: AlertPlan): HTMLElement {
  const overlay = element('div', {
    position: 'fixed',
    inset: '0',
    zIndex: STACKING_LEVEL,
    display: 'flex',
    alignItems: 'center',
    justifyContent: 'center',
    background: 'rgba(0, 0, 0, 0.35)',
    fontFamily: FONT,
    outline: 'none',
  });
  overlay.dataset.testid = 'web-alert-overlay';
  // Lets a script focus the overlay without making it a stop for Tab.
  overlay.tabIndex = -1;
  overlay.addEventListener('keydown', (event) => {
    // Keeps keys from listeners further up the page, such as those of a modal underneath.
    event.stopPropagation();
    // An alert that comes by itself takes the focus in the midst of a word: the next blank would answer it unread.
    if (event.key !== 'Escape' && continuesTyping(event)) {
      event.preventDefault();
      return;
    }
    if (event.key === 'Tab') keepTabInside(event, overlay);
    if (event.key === 'Escape' && plan.escapeButton) {
      event.preventDefault();
      // The dialog is gone by the time Escape is released, so its own `keyup` listener below can't
      // hold the release back.
      swallowEscapeRelease();
      closeAlert(plan.escapeButton.onPress);
    }
    // The key that was held when the question came up must not answer it.
    if (event.key === 'Enter' && event.repeat) {
      event.preventDefault();
    } else if (event.key === 'Enter' && plan.enterButton && !(event.target instanceof HTMLButtonElement)) {
      // Reached only when the focus isn't on a button. A focused button turns Enter into its own
      // click, so handling it here as well would answer with the wrong button or twice.
      event.preventDefault();
      closeAlert(plan.enterButton.onPress);
    }
  });
  // An Escape that closes nothing here must not close a modal under the dialog either.
  overlay.addEventListener('keyup', (event) => event.stopPropagation());
  return overlay;
}

/** The page behind a modal dialog takes no focus. */
function keepTabInside(event: KeyboardEvent, overlay: HTMLElement): void {
  const buttons = [...overlay.querySelectorAll('button')];
  const index = buttons.indexOf(document.activeElement as HTMLButtonElement);
  // Wraps at both ends. With two buttons, Tab on the second gives 2 % 2 = 0, the first; Shift+Tab
  // on the first gives -1, which `at` reads as the last. If no button has the focus, the first
  // gets it.
  const next = index < 0 ? 0 : index + (event.shiftKey ? -1 : 1);
  event.preventDefault();
  buttons.at(next % buttons.length)?.focus();
}

function dialogElement(request: AlertRequest, plan: AlertPlan, buttons: readonly HTMLElement[]): HTMLElement {
  const dialog = element('div', {
    boxSizing: 'border-box',
    width: plan.stacked ? '340px' : '400px',
    maxWidth: 'calc(100vw - 48px)',
    maxHeight: 'calc(100vh - 96px)',
    overflowY: 'auto',
    background: '#FFFFFF',
    borderRadius: '12px',
    boxShadow: '0 12px 40px rgba(0, 0, 0, 0.3)',
  });
  Object.assign(dialog.dataset, SEEN_FIRST);
  dialog.setAttribute('role', 'alertdialog');
  dialog.setAttribute('aria-modal', 'true');
  const text = textBlock(request, plan.stacked);
  if (text) dialog.append(text);
  // Turns empty strings into undefined, so that `??` passes over them: an empty title with the
  // message Saved is labelled Saved. The message becomes a description only beside a title, or it
  // would be read twice.
  const [title, message] = [request.title, request.message].map((part) => part || undefined);
  dialog.setAttribute('aria-label', title ?? message ?? 'Alert');
  if (title && message) dialog.setAttribute('aria-description', message);

  const row = plan.stacked
    ? element('div', { display: 'flex', flexDirection: 'column' })
    : element('div', { display: 'flex', justifyContent: 'flex-end', gap: '8px', padding: '0 20px 20px' });
  row.append(...buttons);
  dialog.append(row);
  return dialog;
}

/**
 * Without any text there is no block, so its padding leaves no gap above the buttons. Line breaks
 * in the text are kept.
 */
function textBlock({ title, message }: AlertRequest, stacked: boolean): HTMLElement | undefined {
  if (!title && !message) return undefined;
  const block = element('div', {
    padding: '20px',
    textAlign: stacked ? 'center' : 'left',
    whiteSpace: 'pre-wrap',
    overflowWrap: 'break-word',
  });
  if (title) {
    const style = { fontSize: '15px', lineHeight: '20px', fontWeight: '600', color: '#1C1C1E' };
    block.append(element('div', style, title));
  }
  if (message) {
    const style = { fontSize: '13px', lineHeight: '18px', color: '#5F5F66', marginTop: title ? '6px' : '0' };
    block.append(element('div', style, message));
  }
  return block;
}

function buttonElement(button: AlertButton, plan: AlertPlan): HTMLElement {
  const style = plan.stacked ? stackedButtonStyle(button, plan) : rowButtonStyle(button, plan);
  const node = element('button', { fontFamily: 'inherit', cursor: 'pointer', ...style }, button.text ?? 'OK');
  node.type = 'button';
  node.className = BUTTON_CLASS;
  // Mouse and keyboard presses of the button both arrive as a click, so this one listener covers
  // them.
  node.addEventListener('click', () => closeAlert(button.onPress));
  return node;
}

function stackedButtonStyle(button: AlertButton, plan: AlertPlan): Partial<CSSStyleDeclaration> {
  // Without a default the cancel button is bold, as with two plain actions and Cancel. Three plain
  // actions leave none bold.
  const strong = plan.defaultButton ? button === plan.defaultButton : button.style === 'cancel';
  return {
    width: '100%',
    minHeight: '44px',
    padding: '10px 16px',
    border: '0',
    borderTop: '1px solid rgba(60, 60, 67, 0.18)',
    background: '#FFFFFF',
    color: button.style === 'destructive' ? '#FF3B30' : '#006D9E',
    fontSize: '15px',
    fontWeight: strong ? '600' : '400',
    outlineOffset: '-2px',
  };
}

function rowButtonStyle(button: AlertButton, plan: AlertPlan): Partial<CSSStyleDeclaration> {
  // Red goes before the default's blue, so a destructive default is red. Buttons with no fill get
  // a grey border on white.
  const fill =
    button.style === 'destructive' ? '#FF3B30' : button === plan.defaultButton ? '#007EB6' : undefined;
  return {
    minWidth: '76px',
    minHeight: '32px',
    padding: '6px 14px',
    borderRadius: '8px',
    border: `1px solid ${fill ?? '#C4C4C4'}`,
    background: fill ?? '#FFFFFF',
    color: fill ? '#FFFFFF' : '#2E2E33',
    fontSize: '13px',
    fontWeight: '600',
  };
}

function element<Tag extends 'div' | 'button'>(
  tag: Tag,
  style: Partial<CSSStyleDeclaration>,
  text?: string,
): HTMLElementTagNameMap[Tag] {
  const node = document.createElement(tag);
  Object.assign(node.style, style);
  // Set as text, so markup in a title, message or button shows as written and isn't interpreted.
  if (text !== undefined) node.textContent = text;
  return node;
}
