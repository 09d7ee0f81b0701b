// Raised while the open account works on without a session: what needs the server has to wait for a new sign-in.

export class SignInNeededError extends Error {
  override readonly name = 'SignInNeededError';

  constructor() {
    super('Sign-in needed. Your work on this device is saved.');
  }
}

export function signInAsToContinueMessage(email: string): string {
  return `Sign in as ${email} to do this. Your work on this device is saved.`;
}
