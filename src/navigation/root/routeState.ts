// Reads which screen a navigation state shows.

interface RouteState {
  readonly index?: number;
  readonly routes: readonly { readonly name: string; readonly state?: RouteState }[];
}

const UNKNOWN = 'Unknown';

/** The focused routes from the root to the leaf, joined by "/". */
export function routePath(state: RouteState | undefined): string {
  return focusedNames(state).join('/') || UNKNOWN;
}

export function leafRouteName(state: RouteState | undefined): string {
  return focusedNames(state).at(-1) ?? UNKNOWN;
}

function focusedNames(state: RouteState | undefined): string[] {
  const route = state?.index === undefined ? undefined : state.routes[state.index];
  return route ? [route.name, ...focusedNames(route.state)] : [];
}
