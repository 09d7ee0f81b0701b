// The pressable behind every tappable control: the pressed control dims. It also gives the page what the platform's
// touchable leaves out there: the accessibility state and hint, and the widened hit area.
import type { ReactNode, Ref } from 'react';
import { useCallback } from 'react';
import type { AccessibilityState, Insets, TouchableOpacityProps, ViewStyle } from 'react-native';
import { TouchableOpacity, View } from 'react-native';
import { IS_WEB_LAYOUT } from '../theme/layoutConstants';

/**
 * Hands everything straight to the platform's touchable outside the web layout. On the web, the
 * state becomes ARIA props, the hint is written to the DOM node through the ref, and the hit area
 * becomes an empty child that reaches past the edges, so a press on it bubbles to the control.
 * Remaining props are spread last and win over the derived ones.
 */
export interface TouchableProps extends Omit<TouchableOpacityProps, 'children'> {
  readonly children?: ReactNode;
  readonly ref?: Ref<View>;
}

export function Touchable({ accessibilityState, accessibilityHint, hitSlop, children, ref, ...props }: TouchableProps) {
  // A new hint or ref makes a new callback, which React then attaches again, and that updates the
  // attribute. Returning the function ref's result passes on its cleanup, if it has one.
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
    <TouchableOpacity ref={describe} {...ariaStateProps(accessibilityState)} {...props}>
      {hitSlop ? <View style={hitAreaStyle(hitSlop)} /> : null}
      {children}
    </TouchableOpacity>
  );
}

/** The page's attributes for an accessibility state; absent parts stay absent. */
export function ariaStateProps(state: AccessibilityState | undefined) {
  if (!state) return {};
  return {
    'aria-busy': state.busy,
    'aria-checked': state.checked,
    'aria-disabled': state.disabled,
    'aria-expanded': state.expanded,
    'aria-selected': state.selected,
  };
}

function setAriaDescription(node: unknown, hint: string | undefined): void {
  // React may call the ref with null when it detaches.
  if (!(node instanceof Element)) return;
  if (hint) node.setAttribute('aria-description', hint);
  else node.removeAttribute('aria-description');
}

function hitAreaStyle(hitSlop: Insets | number): ViewStyle {
  // One number counts for all four sides: 8 gives offsets of -8, so the area extends 8 beyond each
  // edge. A side left out adds nothing.
  const sides = typeof hitSlop === 'number' ? { top: hitSlop, right: hitSlop, bottom: hitSlop, left: hitSlop } : hitSlop;
  return {
    position: 'absolute',
    top: -(sides.top ?? 0),
    right: -(sides.right ?? 0),
    bottom: -(sides.bottom ?? 0),
    left: -(sides.left ?? 0),
  };
}
