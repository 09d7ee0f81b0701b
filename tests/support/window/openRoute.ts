// Opens any route of the running application, as if a screen had navigated there.
import type { Page } from 'playwright-core';
import type { TabName } from '../../../src/routes/routes';

/** The stack of a tab, or the one of a signed-out user. */
export type StackName = TabName | 'Auth';

interface NavigationState {
  readonly key: string;
  readonly index: number;
  readonly routes: readonly { readonly name: string; readonly state?: NavigationState }[];
}

interface Navigation {
  navigate(name: string, params?: object): void;
  dispatch(action: object): void;
  resetRoot(state: object): void;
  getRootState(): NavigationState;
}

/** The part of a React element's record that leads to the navigation. */
interface Fiber {
  readonly stateNode?: { readonly current?: Fiber };
  readonly ref?: { readonly current?: Partial<Navigation> | null } | null;
  readonly child: Fiber | null;
  readonly sibling: Fiber | null;
}

const QUIET_MS = 250;
const LONGEST_WAIT_MS = 5000;

/**
 * Puts the route right above the first one of its stack, with nothing of earlier visits left. Gives the name of the route
 * that is shown once the page is quiet: a screen that doesn't find what it is for goes back.
 */
export async function openRoute(page: Page, stack: StackName, name: string, params?: object) {
  const navigation = await page.evaluateHandle(findNavigation);
  const readStack = () =>
    navigation.evaluate((current, stackName) => {
      const root = current.getRootState().routes[0];
      const routes = root?.name === stackName ? [root] : root?.state?.routes;
      const route = routes?.find((candidate) => candidate.name === stackName);
      if (!route) throw new Error(`There is no ${stackName}`);
      return route.state ?? null;
    }, stack);

  if (stack !== 'Auth')
    await navigation.evaluate((current, screen) => current.navigate('Main', { screen }), stack);
  let state = await readStack();
  // A tab mounts its stack on the first visit.
  for (; !state; state = await readStack()) await settle(page);
  const first = state.routes[0]?.name;
  const routes = [...(first && first !== name ? [{ name: first }] : []), { name, params }];
  const action = { type: 'RESET', target: state.key, payload: { index: routes.length - 1, routes } };
  await navigation.evaluate((current, reset) => current.dispatch(reset), action);
  await settle(page);
  return (await readStack())?.routes.at(-1)?.name;
}

/** Waits until the page has stopped changing; one with a running clock never does. */
export async function settle(page: Page): Promise<void> {
  await page.evaluate(
    ({ quiet, longest }) =>
      new Promise<void>((resolve) => {
        const end = () => {
          observer.disconnect();
          resolve();
        };
        let timer = setTimeout(end, quiet);
        const observer = new MutationObserver(() => {
          clearTimeout(timer);
          timer = setTimeout(end, quiet);
        });
        observer.observe(document, { subtree: true, childList: true, attributes: true, characterData: true });
        setTimeout(end, longest);
      }),
    { quiet: QUIET_MS, longest: LONGEST_WAIT_MS },
  );
}

/** Runs in the page: the navigation belongs to no element, but to the component around them all. */
function findNavigation(): Navigation {
  const container = document.querySelector('#root') as unknown as Record<string, Fiber>;
  const key = Object.keys(container).find((name) => name.startsWith('__reactContainer$'));
  const waiting: (Fiber | null | undefined)[] = [container[key ?? '']?.stateNode?.current];
  while (waiting.length > 0) {
    const fiber = waiting.pop();
    if (!fiber) continue;
    const current = fiber.ref?.current;
    if (current && 'resetRoot' in current) return current as Navigation;
    waiting.push(fiber.sibling, fiber.child);
  }
  throw new Error('The page shows no navigation');
}
