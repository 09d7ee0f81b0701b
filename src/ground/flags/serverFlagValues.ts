// Reads the server's flag values, from its answer or from the device's storage. Whatever is no flag or no boolean is
// left out, so that the flag falls back to its lower sources.
import { isFields } from '../../shared/text/parseJson';
import { type FeatureFlag, type FeatureFlagSet, SERVER_FLAG_KEYS } from './featureFlags';

type FlagSource = 'org' | 'member';
export type FlagValues = Partial<FeatureFlagSet>;

export interface FeatureFlagServerDetails {
  /** Whether the value was set for the organisation or for this member. */
  sources: Partial<Record<FeatureFlag, FlagSource>>;
  orgValues?: FlagValues;
  memberValues?: FlagValues;
}

/** The details as the server sends them, by server key. */
export interface ServerFlagAnswerDetails {
  sources?: unknown;
  orgValues?: unknown;
  memberValues?: unknown;
}

type NameOf = (flag: FeatureFlag) => string;

const SERVER_FLAGS = Object.keys(SERVER_FLAG_KEYS) as FeatureFlag[];

const byServerKey: NameOf = (flag) => SERVER_FLAG_KEYS[flag] ?? flag;
const byFlagName: NameOf = (flag) => flag;

/** True and "true" turn a flag on, false and "false" off; any other value is ignored. */
export function parseServerFlags(answer: unknown): FlagValues {
  return readFlags(answer, byServerKey, (value) => {
    if (value === true || value === 'true') return true;
    return value === false || value === 'false' ? false : undefined;
  });
}

export function parseServerDetails(
  values: FlagValues,
  details: ServerFlagAnswerDetails,
): FeatureFlagServerDetails {
  return {
    sources: readSources(values, details.sources, byServerKey),
    ...(isFields(details.orgValues) && { orgValues: parseServerFlags(details.orgValues) }),
    ...(isFields(details.memberValues) && { memberValues: parseServerFlags(details.memberValues) }),
  };
}

export function readStoredServerFlags(stored: unknown): FlagValues {
  return readFlags(stored, byFlagName, asBoolean);
}

export function readStoredServerDetails(values: FlagValues, stored: unknown): FeatureFlagServerDetails {
  const details: ServerFlagAnswerDetails = isFields(stored) ? stored : {};
  return {
    sources: readSources(values, details.sources, byFlagName),
    ...(isFields(details.orgValues) && { orgValues: readStoredServerFlags(details.orgValues) }),
    ...(isFields(details.memberValues) && { memberValues: readStoredServerFlags(details.memberValues) }),
  };
}

function readFlags(
  record: unknown,
  nameOf: NameOf,
  parse: (value: unknown) => boolean | undefined,
): FlagValues {
  const values: FlagValues = {};
  if (!isFields(record)) return values;
  for (const flag of SERVER_FLAGS) {
    const name = nameOf(flag);
    const value = Object.hasOwn(record, name) ? parse(record[name]) : undefined;
    if (value !== undefined) values[flag] = value;
  }
  return values;
}

/** A flag with a value but no known source counts as set for the organisation. */
function readSources(
  values: FlagValues,
  sources: unknown,
  nameOf: NameOf,
): FeatureFlagServerDetails['sources'] {
  const known = isFields(sources) ? sources : {};
  return Object.fromEntries(
    Object.keys(values).map((flag) => {
      const source = known[nameOf(flag as FeatureFlag)];
      return [flag, source === 'member' ? 'member' : 'org'];
    }),
  );
}

function asBoolean(value: unknown): boolean | undefined {
  return typeof value === 'boolean' ? value : undefined;
}
