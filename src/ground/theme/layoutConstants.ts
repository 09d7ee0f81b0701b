// Widths at which a screen changes its form, the widths of rail and columns, and the shape of a centred modal.
// Constants and pure functions; the hooks that follow the window stand in ../hooks/layoutHooks.
import { Dimensions, Platform, type ViewStyle } from 'react-native';

const IS_WEB = Platform.OS === 'web';

function isTabletScreen(): boolean {
  const { width, height } = Dimensions.get('screen');
  return Math.min(width, height) >= 600;
}

/** Whether the device can show the wide forms at all; on the web the window width alone decides. */
export const IS_TABLET_LAYOUT = IS_WEB || isTabletScreen();
export const IS_WEB_LAYOUT = IS_WEB;

/** Width of a visible vertical scroll bar, which a scrolling column takes off its trailing padding. */
export const SCROLLBAR_GUTTER = 10;
/** For a scroll area of cards: they don't move when its bar comes or goes. */
export const CARD_AREA_STYLE: ViewStyle = { scrollbarGutter: 'stable' };
/** For one in a sheet, which has the same margin at both sides. */
export const SHEET_AREA_STYLE: ViewStyle = { scrollbarGutter: 'auto' };
/** For what stands fixed above such an area, in line with its cards. */
export const ABOVE_CARD_AREA_STYLE: ViewStyle = { paddingRight: IS_WEB ? SCROLLBAR_GUTTER : 0 };

export const DESKTOP_BREAKPOINT = IS_WEB ? 1024 : 768;
export const WIDE_DESKTOP_BREAKPOINT = 1440;
export const DESKTOP_CONTENT_MAX_WIDTH = 1240;
export const READABLE_MAX_WIDTH = 760;
export const NARROW_MAX_WIDTH = 420;
export const SIDE_RAIL_WIDTH = 224;
export const SIDE_RAIL_COLLAPSED_WIDTH = 64;
export const RAIL_COLLAPSE_BREAKPOINT = 900;
/** Height of the tab bar at the bottom of the phone layout, without the inset below it. */
export const TAB_BAR_HEIGHT = Platform.OS === 'android' ? 58 : 56;

export const TABLET_FORM_STYLE: ViewStyle = IS_TABLET_LAYOUT
  ? { width: '100%', maxWidth: 520, alignSelf: 'center' }
  : {};

/** Largest font scale that texts of headers, toolbars and calendar views follow. */
export const HEADER_MAX_FONT_SCALE = 1.353;

export function contentWidthFor(windowWidth: number, isDesktop: boolean): number {
  return isDesktop ? Math.min(windowWidth - SIDE_RAIL_WIDTH, DESKTOP_CONTENT_MAX_WIDTH) : windowWidth;
}

export interface ModalPanelLayout {
  readonly backdrop: ViewStyle;
  readonly panel: ViewStyle;
}

const DEFAULT_PANEL_WIDTH = 560;
const EMPTY_STYLE: ViewStyle = {};
const CENTRED_BACKDROP: ViewStyle = {
  justifyContent: 'center',
  alignItems: 'center',
  paddingHorizontal: 24,
  paddingVertical: 40,
};
const CENTRED_PANEL: ViewStyle = {
  alignSelf: 'center',
  width: '100%',
  maxWidth: DEFAULT_PANEL_WIDTH,
  borderRadius: 14,
  borderTopLeftRadius: 14,
  borderTopRightRadius: 14,
  borderBottomLeftRadius: 14,
  borderBottomRightRadius: 14,
  overflow: 'hidden',
};

/** Styles of a centred desktop dialog; both empty off the desktop, where a sheet keeps its phone form. */
export function modalPanelLayout(
  isDesktop: boolean,
  maxWidth: number = DEFAULT_PANEL_WIDTH,
): ModalPanelLayout {
  if (!isDesktop) return { backdrop: EMPTY_STYLE, panel: EMPTY_STYLE };
  const panel = maxWidth === DEFAULT_PANEL_WIDTH ? CENTRED_PANEL : { ...CENTRED_PANEL, maxWidth };
  return { backdrop: CENTRED_BACKDROP, panel };
}
