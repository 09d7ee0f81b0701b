// What the rest of the interface uses of the device's storage.
export { KeychainUnavailableError } from './keystoreErrors';
export { preferencesStorage } from './preferencesStorage';
export { secureStorage } from './secureStorage';
