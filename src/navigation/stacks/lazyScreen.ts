// Screens come in bundles of their own, so that the first one doesn't wait for the others. Once the app is at rest they
// are all fetched, and opening one shows no gap.
import { lazy } from 'react';
import type { RouteScreen } from './routeTable';

type Loader = () => Promise<unknown>;

const loaders: Loader[] = [];

/** `load` imports the screen's module. */
export function lazyScreen<Name extends string>(
  load: () => Promise<Readonly<Record<Name, RouteScreen>>>,
  name: Name,
): RouteScreen {
  loaders.push(load);
  return lazy(async () => ({ default: (await load())[name] }));
}

/** A bundle that can't be fetched now is fetched again when its screen opens. */
export async function preloadScreens(): Promise<void> {
  for (const load of loaders.splice(0)) await load().catch(() => {});
}
