// The user's appearance choice and the hooks that turn it into the colour scheme every screen draws with.
// `AppearanceSync` keeps the store in step with its preference and the dark-mode flag; nothing is read here.
import { Appearance, Platform } from 'react-native';
import { create } from 'zustand';

export type ColorScheme = 'light' | 'dark';
export type AppearanceOption = ColorScheme | 'system';

export const APPEARANCE_OPTIONS: readonly { readonly value: AppearanceOption; readonly label: string }[] = [
  { value: 'light', label: 'Light' },
  { value: 'dark', label: 'Dark' },
  { value: 'system', label: 'Match device' },
];

export interface AppearanceState {
  /** Null while no choice is stored. */
  readonly chosen: AppearanceOption | null;
  readonly darkModeEnabled: boolean;
  readonly nativeScheme: ColorScheme;
}

export function isAppearanceOption(value: unknown): value is AppearanceOption {
  return value === 'light' || value === 'dark' || value === 'system';
}

export function defaultAppearanceFor(platform: string): AppearanceOption {
  return platform === 'web' ? 'system' : 'light';
}

const PLATFORM_DEFAULT = defaultAppearanceFor(Platform.OS);

export function effectiveAppearance(
  chosen: AppearanceOption | null,
  darkModeEnabled: boolean,
  defaultOption: AppearanceOption = PLATFORM_DEFAULT,
): AppearanceOption {
  return darkModeEnabled && chosen !== null ? chosen : defaultOption;
}

export function resolveColorScheme(
  option: AppearanceOption,
  systemScheme: string | null | undefined,
): ColorScheme {
  if (option !== 'system') return option;
  return isColorScheme(systemScheme) ? systemScheme : 'light';
}

export const useAppearanceStore = create<AppearanceState>(() => ({
  chosen: null,
  darkModeEnabled: false,
  nativeScheme: resolveColorScheme('system', Appearance.getColorScheme()),
}));

Appearance.addChangeListener(({ colorScheme }) => {
  if (isColorScheme(colorScheme) && colorScheme !== useAppearanceStore.getState().nativeScheme) {
    useAppearanceStore.setState({ nativeScheme: colorScheme });
  }
});

export function useAppearanceChoice(): AppearanceOption {
  return useAppearanceStore((state) => effectiveAppearance(state.chosen, state.darkModeEnabled));
}

export function useAppColorScheme(): ColorScheme {
  const choice = useAppearanceChoice();
  // React Native's own hook misses a change that comes while its component appears.
  const nativeScheme = useAppearanceStore((state) => state.nativeScheme);
  return resolveColorScheme(choice, nativeScheme);
}

/** Scheme of the app's chrome: rail, tab bar and page toolbar stay light until dark mode is switched on. */
export function useChromeScheme(): ColorScheme {
  const darkModeEnabled = useAppearanceStore((state) => state.darkModeEnabled);
  const scheme = useAppColorScheme();
  return darkModeEnabled ? scheme : 'light';
}

function isColorScheme(value: unknown): value is ColorScheme {
  return value === 'light' || value === 'dark';
}
