// Properties that react-native-web passes on to the page and the phone typings of 'react-native' do not know.
import type { KeyboardEvent, MouseEvent } from 'react';
import 'react-native';

/**
 * Widens the library's own interfaces by declaration merging, so that components can pass web
 * properties without casts. It holds types alone and adds nothing at run time. The import of
 * 'react-native' above matters: with it this block adds to the module's typings instead of
 * standing in for them.
 */
declare module 'react-native' {
  interface AccessibilityProps {
    'aria-activedescendant'?: string | undefined;
    'aria-controls'?: string | undefined;
    'aria-current'?: boolean | 'page' | 'step' | 'date' | undefined;
    'aria-describedby'?: string | undefined;
    'aria-haspopup'?: boolean | 'menu' | 'dialog' | 'listbox' | undefined;
    'aria-invalid'?: boolean | undefined;
    'aria-level'?: number | undefined;
    'aria-multiline'?: boolean | undefined;
    'aria-pressed'?: boolean | undefined;
    'aria-required'?: boolean | undefined;
  }

  interface ViewProps {
    /**
     * On the page the keys become data attributes in kebab case: `columnFrame` turns into
     * `data-column-frame`, which a stylesheet can select.
     */
    dataSet?: Record<string, string | number | undefined> | undefined;
    inert?: boolean | undefined;
    onClick?: ((event: MouseEvent<HTMLElement>) => void) | undefined;
    onContextMenu?: ((event: MouseEvent<HTMLElement>) => void) | undefined;
    onKeyDown?: ((event: KeyboardEvent<HTMLElement>) => void) | undefined;
    /**
     * Comes before the focus moves, so `preventDefault` here keeps the focus where it was; the
     * toast layer relies on that.
     */
    onMouseDown?: ((event: MouseEvent<HTMLElement>) => void) | undefined;
    onMouseEnter?: ((event: MouseEvent<HTMLElement>) => void) | undefined;
    onMouseLeave?: ((event: MouseEvent<HTMLElement>) => void) | undefined;
  }

  interface NativeTouchEvent {
    /** As the page names it: "touchmove", "mousemove". */
    type?: string | undefined;
  }

  interface TextProps {
    'aria-level'?: number | undefined;
    'aria-describedby'?: string | undefined;
  }

  interface ViewStyle {
    backgroundImage?: string | undefined;
    scrollbarGutter?: 'auto' | 'stable' | undefined;
    transitionDuration?: string | undefined;
    transitionProperty?: string | undefined;
  }
}
