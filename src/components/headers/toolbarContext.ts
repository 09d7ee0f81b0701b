// What a desktop page toolbar tells the controls inside it.
import { createContext, useContext } from 'react';
import type { ColorScheme } from '../../stores/useAppearanceStore';

export const ToolbarSchemeContext = createContext<ColorScheme | null>(null);

/** True only inside the tab row of a two-row toolbar. */
export const TwoRowToolbarContext = createContext(false);

/** The scheme that compact controls draw with: the override, else the toolbar's, else light. */
export function useToolbarScheme(override?: ColorScheme): ColorScheme {
  const toolbarScheme = useContext(ToolbarSchemeContext);
  return override ?? toolbarScheme ?? 'light';
}
