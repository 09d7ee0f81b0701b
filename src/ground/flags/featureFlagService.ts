// Decides for the signed-in person and the open account whether each feature is on. Staff, and everyone on a device
// where a staff member shared the toggles, use the device's toggles; customers get what their organisation set.

import { STORAGE_KEYS } from '../../config/storageKeys';
import { envKey } from '../environment/accountStorageNames';
import { isStaffEmail } from '../environment/brevanApi';
import { getAccountKey, isAccountKeyResolved } from '../environment/environments';
import { preferencesStorage } from '../storage/preferencesStorage';
import { FEATURE_FLAG_CATALOGUE } from './featureFlagCatalogue';
import { notifyFeatureFlagsChanged } from './featureFlagChanges';
import {
  APP_DEFAULT_PINNED_FLAGS,
  DEVICE_BASELINE_EXCLUDED_FLAGS,
  FEATURE_FLAG_DEFAULTS,
  type FeatureFlag,
  type FeatureFlagSet,
  isFeatureFlag,
  SERVER_FLAG_KEYS,
  SERVER_FOLLOWED_FLAGS,
} from './featureFlags';
import { organizationDefaults } from './organizationDefaults';
import {
  type FeatureFlagServerDetails,
  type FlagValues,
  parseServerDetails,
  parseServerFlags,
  readStoredServerDetails,
  readStoredServerFlags,
  type ServerFlagAnswerDetails,
} from './serverFlagValues';

const CATALOGUE_FLAGS = FEATURE_FLAG_CATALOGUE.map(({ flag }) => flag);
/**
 * Only the pinned flags with their defaults; resolve spreads them last. The pick function can be
 * called here because function declarations are hoisted.
 */
const APP_DEFAULT_PINS = pick(FEATURE_FLAG_DEFAULTS, APP_DEFAULT_PINNED_FLAGS);

/** The flags of a person who uses the device's toggles, before any toggle. */
const DEVICE_BASELINE: FeatureFlagSet = {
  ...FEATURE_FLAG_DEFAULTS,
  ...Object.fromEntries(
    CATALOGUE_FLAGS.filter((flag) => !DEVICE_BASELINE_EXCLUDED_FLAGS.includes(flag)).map((flag) => [
      flag,
      true,
    ]),
  ),
};

class FeatureFlagService {
  /**
   * Replaced as a whole by resolve and never changed in place, which saveServerValues relies on to
   * compare old and new values.
   */
  private flags: FeatureFlagSet = { ...FEATURE_FLAG_DEFAULTS };
  /** The toggles of `togglesOwner`. */
  private overrides: FlagValues = {};
  private email: string | null = null;
  private isInternalUser = false;
  private sharedWithOtherAccounts = false;
  private serverValues: FlagValues = {};
  private serverDetails: FeatureFlagServerDetails = { sources: {} };
  /** The account that the state was loaded for. */
  private resolvedAccount: string | null = null;

  constructor() {
    // Toggles are read only from the per-person keys that togglesKey builds, so nothing in this
    // class reads these two entries.
    preferencesStorage.remove(STORAGE_KEYS.FEATURE_FLAG_OVERRIDES);
    preferencesStorage.remove(STORAGE_KEYS.FEATURE_FLAGS);
    this.loadFlags();
  }

  // --- Reading ------------------------------------------------------------------------------------

  isEnabled(flag: FeatureFlag): boolean {
    // There is no account-change event to wait for: the read itself reloads the state when another
    // account has become active.
    this.followActiveAccount();
    // The hasOwn check keeps inherited names out: 'toString' gives false instead of the function
    // found on the prototype.
    return Object.hasOwn(this.flags, flag) && this.flags[flag];
  }

  getAll(): FeatureFlagSet {
    this.followActiveAccount();
    return { ...this.flags };
  }

  getServerDetails(): FeatureFlagServerDetails {
    this.followActiveAccount();
    return this.serverDetails;
  }

  /** Includes what the open account's organisation has on from the start. */
  getAppDefault(flag: FeatureFlag): boolean {
    return { ...FEATURE_FLAG_DEFAULTS, ...organizationDefaults() }[flag];
  }

  usesDeviceFlags(): boolean {
    // Staff use the device's toggles whether or not they are shared. Anyone else must be signed
    // in, so sharing has no effect while the email is null.
    return this.isInternalUser || (this.email !== null && this.sharedWithOtherAccounts);
  }

  /** Whether a feature shows the small flag that lets its user turn it off. */
  showsLocalFlagMarker(flag: FeatureFlag): boolean {
    // Marks a feature that is on only because of this device. One that is on by app default, or
    // that the server can decide, gets no marker, since a local toggle is not what explains it.
    return (
      this.isEnabled('enableLocalFlagMarkers') &&
      this.isEnabled(flag) &&
      this.usesDeviceFlags() &&
      flag !== 'enableLocalFlagMarkers' &&
      CATALOGUE_FLAGS.includes(flag) &&
      !SERVER_FLAG_KEYS[flag] &&
      !FEATURE_FLAG_DEFAULTS[flag]
    );
  }

  // --- Toggles ------------------------------------------------------------------------------------

  override(flag: FeatureFlag, on: boolean): void {
    this.overrideAll([flag], on);
  }

  overrideAll(flags: readonly FeatureFlag[], on: boolean): void {
    // Toggles of pinned flags are dropped here, so they are not stored either.
    const toggled = flags.filter((flag) => !APP_DEFAULT_PINNED_FLAGS.includes(flag));
    this.overrides = { ...this.overrides, ...Object.fromEntries(toggled.map((flag) => [flag, on])) };
    this.resolve();
    const owner = this.togglesOwner();
    // The whole set is stored under its owner. When a customer uses shared toggles, the owner is
    // the staff member who shared them, so the change reaches that person too. Without an owner
    // the toggles last only until the next loadFlags.
    if (owner) preferencesStorage.setObject(togglesKey(owner), this.overrides);
    notifyFeatureFlagsChanged();
  }

  isSharedWithOtherAccounts(): boolean {
    return this.sharedWithOtherAccounts;
  }

  /** Only staff may share their toggles with the other people of the device. */
  setSharedWithOtherAccounts(on: boolean): void {
    if (!this.isInternalUser || !this.email) return;
    this.sharedWithOtherAccounts = on;
    preferencesStorage.setBoolean(STORAGE_KEYS.FEATURE_FLAG_SHARE_WITH_OTHER_ACCOUNTS, on);
    if (on) preferencesStorage.setString(STORAGE_KEYS.FEATURE_FLAG_SHARED_BY, this.email);
    else preferencesStorage.remove(STORAGE_KEYS.FEATURE_FLAG_SHARED_BY);
    this.resolve();
  }

  // --- Person, account and server -------------------------------------------------------------------

  setUserEmail(email: string | null | undefined): void {
    this.isInternalUser = isStaffEmail(email);
    // Lower case and trimming give one storage key however the address was typed. A blank address
    // becomes null, the same as nobody signed in.
    this.email = email?.trim().toLowerCase() || null;
    this.loadFlags();
  }

  /** Stores an account's server answer, and applies it when the account is the open one. */
  saveServerValues(accountKey: string, flags: unknown, details: ServerFlagAnswerDetails = {}): void {
    const values = parseServerFlags(flags);
    // Stored before the check for the open account, so an answer for another account is not lost
    // and takes effect once that account is opened.
    preferencesStorage.setObject(envKey(STORAGE_KEYS.FEATURE_FLAG_SERVER_VALUES, accountKey), values);
    preferencesStorage.setObject(
      envKey(STORAGE_KEYS.FEATURE_FLAG_SERVER_DETAILS, accountKey),
      parseServerDetails(values, details),
    );
    if (accountKey !== activeAccount()) return;
    const before = this.flags;
    this.loadFlags();
    // Compares resolved flags, not server values: an answer that a device toggle outranks changes
    // nothing and notifies nobody.
    if (Object.keys(before).some((flag) => isFeatureFlag(flag) && before[flag] !== this.flags[flag])) {
      notifyFeatureFlagsChanged();
    }
  }

  followActiveAccount(): void {
    if (activeAccount() !== this.resolvedAccount) this.loadFlags();
  }

  /**
   * Rebuilds the state from storage in a fixed order. The sharing setting comes before
   * togglesOwner, which depends on it; the server values come before their details, which are read
   * against them; resolve comes last because it combines them all.
   */
  loadFlags(): void {
    const account = activeAccount();
    this.resolvedAccount = account;
    this.sharedWithOtherAccounts = preferencesStorage.getBoolean(
      STORAGE_KEYS.FEATURE_FLAG_SHARE_WITH_OTHER_ACCOUNTS,
    );
    const owner = this.togglesOwner();
    this.overrides = owner ? readToggles(preferencesStorage.getObject(togglesKey(owner))) : {};
    this.serverValues = readStoredServerFlags(
      account && preferencesStorage.getObject(envKey(STORAGE_KEYS.FEATURE_FLAG_SERVER_VALUES, account)),
    );
    this.serverDetails = readStoredServerDetails(
      this.serverValues,
      account && preferencesStorage.getObject(envKey(STORAGE_KEYS.FEATURE_FLAG_SERVER_DETAILS, account)),
    );
    this.resolve();
  }

  /** Later sources win. */
  resolve(): void {
    // For device toggles, take enableCareTeamNoteComposer: the baseline says false, a server true
    // turns it on, and a toggle set to false turns it off again. For customers, take
    // enableAbcObservation: the default is false, an organisation default of true turns it on, and
    // a server false wins over both.
    const resolved = this.usesDeviceFlags()
      ? { ...DEVICE_BASELINE, ...pick(this.serverValues, SERVER_FOLLOWED_FLAGS), ...this.overrides }
      : { ...FEATURE_FLAG_DEFAULTS, ...organizationDefaults(), ...this.serverValues };
    this.flags = { ...resolved, ...APP_DEFAULT_PINS };
  }

  /** Whose toggles count on this device: one's own, or those of the staff member who shared them. */
  private togglesOwner(): string | null {
    if (!this.email || this.isInternalUser || !this.sharedWithOtherAccounts) return this.email;
    // If sharing is on but no sharer is stored, the person's own toggles are used.
    return preferencesStorage.getString(STORAGE_KEYS.FEATURE_FLAG_SHARED_BY) || this.email;
  }
}

function activeAccount(): string | null {
  // Null until the account is known. Such state holds no server values, and the first read after
  // the account resolves reloads it.
  return isAccountKeyResolved() ? getAccountKey() : null;
}

function togglesKey(owner: string): string {
  return `${STORAGE_KEYS.FEATURE_FLAG_PERSON_OVERRIDES}_${owner}`;
}

function readToggles(stored: unknown): FlagValues {
  if (typeof stored !== 'object' || stored === null) return {};
  // Drops names that are no longer flags and values that are not booleans, so old or damaged
  // storage cannot put them into the resolved set.
  const toggles = Object.entries(stored).filter(
    ([name, on]) => isFeatureFlag(name) && typeof on === 'boolean',
  );
  return Object.fromEntries(toggles);
}

function pick(values: FlagValues, flags: readonly FeatureFlag[]): FlagValues {
  // Flags absent from the values are left out rather than set to undefined, which would overwrite
  // the baseline when resolve spreads the result.
  return Object.fromEntries(flags.filter((flag) => flag in values).map((flag) => [flag, values[flag]]));
}

/**
 * Created on first import, when no email is set yet, so flags resolve as for a customer until
 * setUserEmail is called.
 */
export const featureFlagService = new FeatureFlagService();
