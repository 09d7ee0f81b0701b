// Draws a stack navigator from a route table. Screens draw their own headers; the stack gives each its width and a
// moment to load.
import { type ParamListBase, useIsFocused } from '@react-navigation/native';
import { createStackNavigator, type StackNavigationOptions } from '@react-navigation/stack';
import type { ReactNode } from 'react';
import { Suspense } from 'react';
import { StyleSheet, View } from 'react-native';
import { usePalette } from '../../components/hooks/usePalette';
import { useIsDesktop, useIsWideDesktop } from '../../components/page/layoutHooks';
import { isE2eAnimationDisabled } from '../../config/e2eMode';
import { COLUMN_FRAME } from '../../ground/theme/edgeToEdge';
import { DESKTOP_CONTENT_MAX_WIDTH } from '../../ground/theme/layoutConstants';
import type { RouteEntry, RouteTable, RouteWidth } from './routeTable';
import { useSceneFocus } from './useSceneFocus';

/**
 * The common form of entries whose params differ, so that one component can draw any stack.
 */
type AnyRouteEntry = RouteEntry<Record<string, unknown>>;

/**
 * What defineStack hands to RouteStack: a navigator together with the table and options it is
 * drawn from.
 */
export interface StackDefinition {
  readonly navigator: ReturnType<typeof createStackNavigator<ParamListBase>>;
  readonly routes: Readonly<Record<string, AnyRouteEntry>>;
  readonly screenOptions: StackNavigationOptions;
}

/** Tells one screen from another (see takePressesAsMeant). */
const SCENE = { scene: 'true' };
/**
 * Spread last wherever it is used, so it wins over any animation set by a stack or a route.
 */
const NO_ANIMATION: StackNavigationOptions = { animation: 'none' };

/** Called once for each stack, as its module loads. */
export function defineStack<ParamList extends ParamListBase>(
  routes: RouteTable<ParamList>,
  screenOptions: StackNavigationOptions = {},
): StackDefinition {
  // The navigator has to be created outside of rendering. A new one on each render would be a new
  // component type, and React would remount its screens and lose their state.
  return {
    navigator: createStackNavigator<ParamListBase>(),
    routes: routes as Readonly<Record<string, AnyRouteEntry>>,
    screenOptions,
  };
}

/**
 * Turns each entry of the table into a screen, in the order of the table. React Navigation starts
 * with the first one unless told otherwise, so moving entries can change where a stack opens.
 */
export function RouteStack({ stack }: { readonly stack: StackDefinition }) {
  const { navigator: Stack, routes, screenOptions } = stack;
  // Undefined spreads to nothing, which leaves the configured animations alone. When they are
  // disabled, the override goes into both the navigator's and each screen's options, as a screen's
  // own options outrank the shared ones.
  const animation = isE2eAnimationDisabled() ? NO_ANIMATION : undefined;
  return (
    <Stack.Navigator
      screenOptions={{ headerShown: false, ...screenOptions, ...animation }}
      screenLayout={({ route, children }) => (
        <SceneColumn width={routes[route.name]?.width ?? 'full'}>{children}</SceneColumn>
      )}
    >
      {Object.entries(routes).map(([name, { screen, options, initialParams, idParam }]) => (
        <Stack.Screen
          key={name}
          name={name}
          component={screen}
          options={{ ...options, ...animation }}
          initialParams={initialParams}
          getId={idReader(idParam)}
        />
      ))}
    </Stack.Navigator>
  );
}

/**
 * Makes the getId function of a screen. With idParam 'learnerId', params of { learnerId: 'a' }
 * give the id 'a'. Without an idParam there is no function, and the screen keeps the navigator's
 * default behaviour.
 */
function idReader(idParam: string | undefined) {
  if (idParam === undefined) return undefined;
  // A screen opened without params has the id undefined instead of throwing.
  return ({ params }: { params?: object }) => (params as Record<string, string> | undefined)?.[idParam];
}

/**
 * Wraps each screen in a full-size background and, inside it, the content that may be narrowed.
 * The Suspense boundary sits within both, so the background is already there while a lazy screen
 * loads.
 */
function SceneColumn({ width, children }: { readonly width: RouteWidth; readonly children: ReactNode }) {
  const isDesktop = useIsDesktop();
  const isWideDesktop = useIsWideDesktop();
  const isFocused = useIsFocused();
  const palette = usePalette();
  // On a desktop, 'column' is always narrowed and 'fullWhenWide' only while the window is not
  // wide. Off the desktop, and for 'full', nothing is narrowed.
  const isColumn = isDesktop && width !== 'full' && !(width === 'fullWhenWide' && isWideDesktop);
  return (
    // A screen under another one, or on another tab, stays as it is, out of the keyboard's reach.
    <View
      {...useSceneFocus(isFocused)}
      inert={!isFocused}
      dataSet={isColumn ? { ...SCENE, ...COLUMN_FRAME } : SCENE}
      style={[styles.scene, { backgroundColor: palette.background }]}
    >
      <View style={[styles.scene, isColumn && styles.column]}>
        <Suspense fallback={null}>{children}</Suspense>
      </View>
    </View>
  );
}

/**
 * The column fills the width up to its maximum and is centred beyond that.
 */
const styles = StyleSheet.create({
  scene: { flex: 1 },
  column: { width: '100%', maxWidth: DESKTOP_CONTENT_MAX_WIDTH, alignSelf: 'center' },
});
