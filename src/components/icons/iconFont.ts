// The icon font: its family name, and the style element that lets the page draw with it.
import fontUrl from '@react-native-vector-icons/ionicons/fonts/Ionicons.ttf';

export const ICON_FONT_FAMILY = 'Ionicons';

/** Called once as the interface starts; icons never wait for the font. */
export function registerIconFont(): void {
  const style = document.createElement('style');
  style.textContent = `@font-face { font-family: "${ICON_FONT_FAMILY}"; src: url("${fontUrl}") format("truetype"); }`;
  document.head.appendChild(style);
}
