// Every origin, domain and key that belongs to a deployment, read from settings.json by the
// interface and the host alike. A build may replace values through the define
// `__SETTINGS_OVERRIDES__` (an object of the same shape, every member optional).

import settingsFile from '../../settings.json';

export type Settings = typeof settingsFile;

export type SettingsOverrides = {
  [Key in keyof Settings]?: Settings[Key] extends object ? Partial<Settings[Key]> : Settings[Key];
};

declare const __SETTINGS_OVERRIDES__: SettingsOverrides | undefined;

/** The settings with every given value replaced; groups are merged member by member. */
export function mergeSettings(base: Settings, overrides: SettingsOverrides): Settings {
  const merged: Record<string, unknown> = { ...base };
  for (const [key, value] of Object.entries(overrides)) {
    const current = merged[key];
    merged[key] = typeof value === 'object' && typeof current === 'object' ? { ...current, ...value } : value;
  }
  return merged as Settings;
}

export const settings: Readonly<Settings> = mergeSettings(
  settingsFile,
  typeof __SETTINGS_OVERRIDES__ === 'undefined' ? {} : __SETTINGS_OVERRIDES__,
);
