// How a flag of this device compares with what the organisation and the member have on the server.
import { type FeatureFlag, SERVER_FLAG_KEYS } from '../../../ground/flags/featureFlags';
import type { FeatureFlagServerDetails } from '../../../ground/flags/serverFlagValues';

export const onOff = (isOn: boolean): string => (isOn ? 'On' : 'Off');

/**
 * Having a key in the map is what decides, whatever the server currently says about the flag.
 */
export const isServerControlledFlag = (flag: FeatureFlag): boolean => SERVER_FLAG_KEYS[flag] !== undefined;

/**
 * An empty object counts as well, since objects are truthy: a server that answered without setting
 * anything can still be compared with.
 */
export const hasServerValues = ({ orgValues, memberValues }: FeatureFlagServerDetails): boolean =>
  Boolean(orgValues || memberValues);

export function serverValueLine(
  flag: FeatureFlag,
  { orgValues, memberValues }: FeatureFlagServerDetails,
  appDefault: boolean,
  email: string | null,
): string {
  if (!isServerControlledFlag(flag)) return 'Not in Brevan 3.0 · this device only';
  const org = orgValues?.[flag];
  const member = memberValues?.[flag];
  // Tests for undefined and not for falsiness, because false is a real answer: "Off on org" is not
  // the same as not set. The member's part below follows the same rule and is left out when there
  // is no value.
  const orgPart =
    org === undefined ? `Not set on org · app default (${onOff(appDefault)})` : `${onOff(org)} on org`;
  const memberPart = member === undefined ? '' : `${onOff(member)} for you${email ? ` (${email})` : ''} · `;
  return `Brevan 3.0: ${memberPart}${orgPart}`;
}

/** Null when the organisation's customers see the same as this device. */
export function customersSeeNote(
  flag: FeatureFlag,
  isOn: boolean,
  { orgValues }: FeatureFlagServerDetails,
  appDefault: boolean,
): string | null {
  if (!isServerControlledFlag(flag)) return null;
  // An organisation value of false stands, and only a missing one falls back to the app default.
  // The member's own value plays no part. With the organisation at false, a default of true and
  // the flag on here, the note says that customers see Off.
  const customersSee = orgValues?.[flag] ?? appDefault;
  return customersSee === isOn ? null : `Customers in this org see ${onOff(customersSee)}`;
}
