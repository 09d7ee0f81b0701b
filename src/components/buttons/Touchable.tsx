// The pressable behind every tappable control: the pressed control dims. It also gives the page what the platform's
// touchable leaves out there: the accessibility state and hint, the widened hit area, the space bar on choices, and that
// a key held down presses once.
import { type KeyboardEvent, type ReactNode, type Ref, useCallback } from 'react';
import {
  type AccessibilityState,
  type Insets,
  TouchableOpacity,
  type TouchableOpacityProps,
  View,
  type ViewProps,
  type ViewStyle,
} from 'react-native';
import { IS_WEB_LAYOUT } from '../../ground/theme/layoutConstants';
import { setAriaDescription } from '../page/setAriaDescription';

/** The platform presses buttons alone with the space bar. */
const PRESSED_WITH_SPACE: ReadonlySet<string | undefined> = new Set(['checkbox', 'radio', 'switch', 'tab']);

/** Who presses a row for half a second wants to open it. */
const LONG_PRESS_MS = 1_000;

export interface TouchableProps extends Omit<TouchableOpacityProps, 'children'> {
  readonly children?: ReactNode;
  readonly dataSet?: ViewProps['dataSet'];
  readonly tabIndex?: 0 | -1;
  readonly ref?: Ref<View>;
}

export function Touchable({
  accessibilityState,
  accessibilityHint,
  hitSlop,
  children,
  ref,
  ...props
}: TouchableProps) {
  const describe = useCallback(
    (node: View | null) => {
      setAriaDescription(node, accessibilityHint);
      if (typeof ref === 'function') return ref(node);
      if (ref) ref.current = node;
      return undefined;
    },
    [accessibilityHint, ref],
  );
  if (!IS_WEB_LAYOUT) {
    return (
      <TouchableOpacity {...{ accessibilityState, accessibilityHint, hitSlop, ref }} {...props}>
        {children}
      </TouchableOpacity>
    );
  }
  return (
    <TouchableOpacity
      delayLongPress={LONG_PRESS_MS}
      {...props}
      {...ariaStateProps(accessibilityState, props)}
      {...{ onKeyDownCapture: PRESSED_WITH_SPACE.has(roleOf(props)) ? pressChoice : pressOnce }}
      ref={describe}
    >
      {hitSlop ? <View style={hitAreaStyle(hitSlop)} /> : null}
      {children}
    </TouchableOpacity>
  );
}

const roleOf = (props: TouchableProps) => props.role ?? props.accessibilityRole;

/** The page clicks a button with every repetition of a held Enter: a second of it would record dozens of trials. */
function pressOnce(event: KeyboardEvent<HTMLElement>): void {
  if (event.key === 'Enter' && event.repeat && event.target === event.currentTarget) event.preventDefault();
}

function pressChoice(event: KeyboardEvent<HTMLElement>): void {
  pressOnce(event);
  if (event.key !== ' ' || event.target !== event.currentTarget) return;
  // Else the page scrolls.
  event.preventDefault();
  if (!event.repeat) event.currentTarget.click();
}

/** The page's attributes for an accessibility state; a chosen control is told in the way that its role allows. */
function ariaStateProps(state: AccessibilityState = {}, given: TouchableProps) {
  const role = roleOf(given);
  const selected = given['aria-selected'] ?? state.selected;
  const checked = given['aria-checked'] ?? state.checked ?? (role === 'radio' ? selected : undefined);
  return {
    'aria-busy': given['aria-busy'] ?? state.busy,
    'aria-checked': checked,
    'aria-disabled': given['aria-disabled'] ?? state.disabled,
    'aria-expanded': given['aria-expanded'] ?? state.expanded,
    'aria-selected': role === 'tab' || role === 'option' ? selected : undefined,
    'aria-pressed': given['aria-pressed'] ?? (role === 'button' ? selected : undefined),
  };
}

function hitAreaStyle(hitSlop: Insets | number): ViewStyle {
  const sides =
    typeof hitSlop === 'number' ? { top: hitSlop, right: hitSlop, bottom: hitSlop, left: hitSlop } : hitSlop;
  return {
    position: 'absolute',
    top: -(sides.top ?? 0),
    right: -(sides.right ?? 0),
    bottom: -(sides.bottom ?? 0),
    left: -(sides.left ?? 0),
  };
}
