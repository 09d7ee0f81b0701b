// The device's storage, for callers outside this program; its own modules import the defining module.
export { KeychainUnavailableError } from './keystoreErrors';
export { preferencesStorage } from './preferencesStorage';
export { secureStorage } from './secureStorage';
