// The ways in which staff may break this device's sign-in, to watch how the app recovers.
import type { SessionCredentials } from '../../../services/auth/credentials/SessionCredentials';

/** No server takes it for a token. */
export const SIGN_IN_TEST_INVALID_TOKEN = 'qibkx-jfms-mf-ixav-fkw-x-ytsn-bpqve';

export interface SignInFailureMode {
  readonly id: string;
  readonly title: string;
  readonly expected: string;
  /** The broken credentials, from the present ones and the time in seconds. Without it the sign-in is cleared. */
  readonly plant?: (credentials: SessionCredentials, nowSeconds: number) => SessionCredentials;
}

export const SIGN_IN_FAILURE_MODES: readonly SignInFailureMode[] = [
  {
    id: 'expire-access-token',
    title: 'Expire the access token',
    expected: 'Expected: renews quietly, you stay signed in.',
    plant: (credentials, now) => ({
      ...credentials,
      accessToken: SIGN_IN_TEST_INVALID_TOKEN,
      expiresAt: now - 120,
    }),
  },
  {
    id: 'server-rejects-token',
    title: 'Server rejects the token',
    expected: 'Expected: sync recovers or asks you to sign in (#3234). Clears itself in 5 min.',
    plant: (credentials, now) => ({
      ...credentials,
      accessToken: SIGN_IN_TEST_INVALID_TOKEN,
      expiresAt: now + 300,
    }),
  },
  {
    id: 'revoke-refresh-token',
    title: 'Revoke the refresh token',
    expected: 'Expected: sign-in screen, data kept.',
    plant: (credentials, now) => ({
      ...credentials,
      accessToken: SIGN_IN_TEST_INVALID_TOKEN,
      refreshToken: SIGN_IN_TEST_INVALID_TOKEN,
      expiresAt: now - 120,
    }),
  },
  {
    id: 'clear-credentials',
    title: 'Clear stored credentials',
    expected: 'Expected: sign-in screen, data kept.',
  },
];
