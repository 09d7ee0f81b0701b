// Small dealings with navigation actions that several screens share.

import { CommonActions, type NavigationAction } from '@react-navigation/native';

const BACK_ACTIONS: ReadonlySet<string> = new Set(['GO_BACK', 'POP', 'POP_TO', 'POP_TO_TOP']);

export function isBackAction(action: Readonly<{ type: string }>): boolean {
  return BACK_ACTIONS.has(action.type);
}

/** Hands the chosen report options back to the screen that asked for them. */
export function applyReportOptionsToSource(
  navigation: { dispatch(action: NavigationAction): void },
  sourceRouteKey: string | null | undefined,
  options: unknown,
): void {
  if (!sourceRouteKey) return;
  navigation.dispatch({
    ...CommonActions.setParams({ appliedReportOptions: options }),
    source: sourceRouteKey,
  });
}
