// How a stack describes its routes: one line each.
import type { ParamListBase } from '@react-navigation/native';
import type { StackNavigationOptions } from '@react-navigation/stack';
import type { ComponentType } from 'react';
import { MODAL_PRESENTATION, NO_SWIPE_DISMISS } from '../../components/page/modalPresentation';
import { IS_TABLET_LAYOUT } from '../../ground/theme/layoutConstants';

/** On the desktop: the whole width, the centred column, or the column until the window is wide. */
export type RouteWidth = 'full' | 'column' | 'fullWhenWide';

/** Screens take what they need from `useNavigation` and `useRoute`. */
// biome-ignore lint/suspicious/noExplicitAny: the parameters of each screen are its own
export type RouteScreen = ComponentType<any>;

export interface RouteEntry<Params> {
  readonly screen: RouteScreen;
  readonly width?: RouteWidth;
  readonly options?: StackNavigationOptions;
  /** One screen is kept for each value of this parameter. */
  readonly idParam?: keyof NonNullable<Params> & string;
  readonly initialParams?: Partial<NonNullable<Params>>;
}

/** The first route is the stack's initial one. */
export type RouteTable<ParamList extends ParamListBase> = {
  readonly [Name in keyof ParamList]: RouteEntry<ParamList[Name]>;
};

/** The page's stack knows one form of modal. */
type StackPresentation = NonNullable<StackNavigationOptions['presentation']>;
const presentationOf = (presentation: 'modal' | 'fullScreenModal'): StackPresentation =>
  presentation === 'fullScreenModal' ? 'modal' : presentation;

export const MODAL_ROUTE: StackNavigationOptions = { presentation: presentationOf(MODAL_PRESENTATION) };
export const FIXED_MODAL_ROUTE: StackNavigationOptions = { ...MODAL_ROUTE, ...NO_SWIPE_DISMISS };
export const FIXED_ROUTE: StackNavigationOptions = NO_SWIPE_DISMISS;

export const DATA_POINT_ROUTE_OPTIONS: StackNavigationOptions = {
  presentation: presentationOf('fullScreenModal'),
  animation: 'slide_from_bottom',
};

/** A sheet on phones; on larger screens a page like any other. */
export const dataCollectionRouteOptions: StackNavigationOptions = IS_TABLET_LAYOUT
  ? { animation: 'none' }
  : DATA_POINT_ROUTE_OPTIONS;
