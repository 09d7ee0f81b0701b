// Screens come in bundles of their own, so that the first one doesn't wait for the others. Once the app is at rest they
// are all fetched, and opening one shows no gap.
import { createElement, lazy, useState } from 'react';
import type { RouteScreen } from './routeTable';

interface ScreenSource {
  /** Draws nothing until the bundle is there. */
  readonly pending: RouteScreen;
  loaded?: RouteScreen;
}

const loaders = new Map<RouteScreen, () => Promise<unknown>>();

/** `load` imports the screen's module. */
export function lazyScreen<Name extends string>(
  load: () => Promise<Readonly<Record<Name, RouteScreen>>>,
  name: Name,
): RouteScreen {
  const loadScreen = async () => {
    const { [name]: screen } = await load();
    source.loaded = screen;
    return { default: screen };
  };
  const source: ScreenSource = { pending: lazy(loadScreen) };
  const screen: RouteScreen = (props: object) => createElement(LoadedScreen, { source, props });
  loaders.set(screen, loadScreen);
  return screen;
}

/** React leaves a gap of a third of a second for whatever it waits for, also when that is there at once. */
function LoadedScreen({ source, props }: { readonly source: ScreenSource; readonly props: object }) {
  const [Screen] = useState(() => source.loaded ?? source.pending);
  return createElement(Screen, props);
}

/** A bundle that can't be fetched now is fetched again when its screen opens. Never rejects. */
export async function preloadScreens(screens: Iterable<RouteScreen> = loaders.keys()): Promise<void> {
  for (const screen of screens) {
    const load = loaders.get(screen);
    loaders.delete(screen);
    await load?.().catch(() => {});
  }
}
