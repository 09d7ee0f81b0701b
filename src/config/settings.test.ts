import { expect, test } from 'vitest';
import practiceSettings from '../../practice-server/settings.practice.json';
import settingsFile from '../../settings.json';
import { mergeSettings } from './settings';

test('a practice build replaces single values of a group and keeps the rest', () => {
  const merged = mergeSettings(settingsFile, practiceSettings);

  expect(new Set(Object.values(merged.apiRoutes))).toEqual(new Set(['https://localhost:8443']));
  expect(merged.errorReporting.release).toBe(settingsFile.errorReporting.release);
  expect(merged.blobServiceDomain).toBe(settingsFile.blobServiceDomain);
  // A misspelt key would be ignored in silence and leave a practice build on real addresses.
  expect(Object.keys(merged)).toEqual(Object.keys(settingsFile));
  expect(Object.keys(merged.apiRoutes)).toEqual(Object.keys(settingsFile.apiRoutes));
});
