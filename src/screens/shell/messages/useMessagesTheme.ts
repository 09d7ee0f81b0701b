/*
 * Picks the palette and channel colours for the current colour scheme, so components that call it
 * while rendering follow a change of scheme. channelColor is a new function on each call.
 */
import { channelColors, colors, type ThemePalette } from '../../../ground/theme/themeTokens';
import type { MessageChannel } from '../../../stores/Conversation';
import { useAppColorScheme } from '../../../stores/useAppearanceStore';

export interface MessagesTheme {
  readonly palette: ThemePalette;
  readonly isDark: boolean;
  readonly channelColor: (channel: MessageChannel) => { readonly fill: string; readonly label: string };
}

export function useMessagesTheme(): MessagesTheme {
  const scheme = useAppColorScheme();
  return {
    palette: colors[scheme],
    isDark: scheme === 'dark',
    channelColor: (channel) => channelColors[scheme][channel],
  };
}
