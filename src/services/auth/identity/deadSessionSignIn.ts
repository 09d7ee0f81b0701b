// Remembers why a sign-in is being asked for after a session died, so that the sign-in can be told apart in analytics.
import { analyticsService } from '../../../ground/analytics/analyticsService';
import { normalizeEmail } from './normalizeEmail';

export type DeadSessionSignInSource = 'reauth_route' | 'biometric' | 'pin';

let remembered: { source: DeadSessionSignInSource; owner: string | null | undefined } | null = null;

export function noteDeadSessionSignInSource(
  source: DeadSessionSignInSource,
  owner: string | null | undefined,
): void {
  remembered = { source, owner };
}

export function clearDeadSessionSignInSource(): void {
  remembered = null;
}

export function trackSignInAfterDeadSession(email: string | null | undefined): void {
  if (!remembered) return;
  const { source, owner } = remembered;
  remembered = null;
  analyticsService.track('sign_in_after_dead_session', {
    reason: source,
    ...(owner && email && { same_identity: normalizeEmail(owner) === normalizeEmail(email) }),
  });
}
