/*
 * Pins the exact wording of the two comparison texts and the cases in which there is no text. One
 * flag with a server key and one without stand for the two branches.
 */
import { expect, it } from 'vitest';
import { type FeatureFlag, SERVER_FLAG_KEYS } from '../../../ground/flags/featureFlags';
import { customersSeeNote, serverValueLine } from './serverComparison';

const FLAG = 'enableDarkMode';
const LOCAL = 'enableLocalFlagMarkers';

it('compares a flag with what the organisation and the member have', () => {
  // Guards the sample flag: without a server key it would take the "this device only" branch, and
  // the expectations below would no longer test the comparison.
  expect(SERVER_FLAG_KEYS[FLAG]).toBeDefined();
  const line = (flag: FeatureFlag, details: object) =>
    serverValueLine(flag, { sources: {}, ...details }, false, 'a@x.example');
  expect(line(LOCAL, {})).toBe('Not in Brevan 3.0 · this device only');
  expect(line(FLAG, {})).toBe('Brevan 3.0: Not set on org · app default (Off)');
  expect(line(FLAG, { memberValues: { [FLAG]: true }, orgValues: { [FLAG]: false } })).toBe(
    'Brevan 3.0: On for you (a@x.example) · Off on org',
  );
});

it('tells what customers see only where this device differs', () => {
  // The app default is false here, so without organisation values customers see Off.
  const note = (isOn: boolean, orgValues?: object) =>
    customersSeeNote(FLAG, isOn, { sources: {}, orgValues }, false);
  expect(note(true)).toBe('Customers in this org see Off');
  expect(note(true, { [FLAG]: true })).toBeNull();
  expect(customersSeeNote(LOCAL, true, { sources: {} }, false)).toBeNull();
});
