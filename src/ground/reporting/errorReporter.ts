// The one way to the error-reporting service: who and where the user is, breadcrumbs, events and structured log lines.
// Without a configured service nothing is sent and every call is harmless.
import * as Sentry from '@sentry/browser';
import { generateId } from '../ids/ids';
import type { LogLevel } from '../logger/logRecord';
import { scrubText, scrubValue } from './scrubValue';
import { guardTagValue, ID_TAG_PATTERN, SCREEN_TAG_PATTERN } from './tagValues';

/**
 * Ten minutes in milliseconds, compared with differences of `Date.now()`.
 */
const RECENT_ERROR_MS = 600_000;
const MAX_PUBLISHED_USER_IDS = 32;
const NO_ORGANIZATION = 'None';
const NO_SCREEN = 'None';
const UNKNOWN = 'unknown';

export interface SupportSessionInfo {
  /** Absent while the session is being started. */
  sessionId?: string | null;
  /**
   * Without it, events of the session carry no user at all, not the ordinary one.
   */
  engineerEmail?: string | null;
  /** The user whose environment is opened. */
  targetEmail?: string | null;
}

type ReportedUser = { id?: string; email?: string };

type Fields = Record<string, unknown>;
type Tags = Record<string, string>;

class ErrorReporter {
  /**
   * Dropped when the user is cleared or the e-mail changes, so that it is not offered to the next
   * person.
   */
  private lastError: { eventId: string; atMs: number } | null = null;
  private supportSession: SupportSessionInfo | null = null;
  /**
   * Left untouched by `setUser` while a support session runs, so that the end of the session can
   * publish it again.
   */
  private ordinaryUser: ReportedUser | null = null;
  private organization = NO_ORGANIZATION;
  /**
   * Gets an entry only for an id that was just put on the list below, and loses it when that id
   * drops off. That keeps it within the same limit.
   */
  private readonly lastEmailForUserId = new Map<string, string>();
  /** Oldest first. */
  private publishedUserIds: string[] = [];

  noteErrorEventId(eventId: string): void {
    this.lastError = { eventId, atMs: Date.now() };
  }

  /** Of the person who is signed in. */
  getRecentErrorEventId(): string | null {
    if (!this.lastError || Date.now() - this.lastError.atMs > RECENT_ERROR_MS) return null;
    return this.lastError.eventId;
  }

  // --- User and support session -------------------------------------------------------------------

  setUser(userId?: string | null, email?: string | null): void {
    // The caller need not know about the session: whoever is named now is the target, and the
    // engineer stays the reported user.
    if (this.supportSession) {
      this.applySupportTarget(userId, email);
      return;
    }
    if (userId) this.rememberPublishedUserId(userId);
    // An id that comes without an e-mail gets the one last seen with it, also after `clearUser`,
    // which leaves this map alone.
    const knownEmail = email || (userId ? this.lastEmailForUserId.get(userId) : undefined);
    if (userId && knownEmail) this.lastEmailForUserId.set(userId, knownEmail);
    // Must run before `ordinaryUser` is replaced, as it compares the old e-mail with the new one.
    // A new user without a known e-mail counts as different.
    if (this.ordinaryUser?.email && this.ordinaryUser.email !== knownEmail) this.lastError = null;
    // Spreading an empty or absent value adds nothing, so the object has no blank keys.
    const user = { ...(userId && { id: userId }), ...(knownEmail && { email: knownEmail }) };
    this.ordinaryUser = userId || knownEmail ? user : null;
    Sentry.setUser(this.ordinaryUser);
  }

  clearUser(): void {
    this.lastError = null;
    this.ordinaryUser = null;
    Sentry.setUser(null);
  }

  hasUser(): boolean {
    return this.ordinaryUser !== null;
  }

  /**
   * An id that is already listed moves to the end, so the one pushed out is the least recently
   * published. With 32 others listed, a new id makes 33 and the first goes, along with its e-mail.
   */
  rememberPublishedUserId(userId: string): void {
    this.publishedUserIds = [...this.publishedUserIds.filter((id) => id !== userId), userId];
    if (this.publishedUserIds.length <= MAX_PUBLISHED_USER_IDS) return;
    const oldest = this.publishedUserIds.shift();
    if (oldest !== undefined) this.lastEmailForUserId.delete(oldest);
  }

  hasPublishedUserId(userId: string): boolean {
    return this.publishedUserIds.includes(userId);
  }

  /** With a session every event is the engineer's; without one the ordinary user is reported again. */
  setSupportSession(info: SupportSessionInfo | null): void {
    // Has to be set first: `publishSupportContext` reads the session from this field.
    this.supportSession = info;
    setTagAndAttribute('support_session', String(info !== null));
    setTagAndAttribute('support_session_id', supportSessionTag(info));
    // The target's id is not part of the session info, and one left from an earlier session must
    // not stay. `applySupportTarget` fills it in later.
    Sentry.setTag('support_target_user_id', UNKNOWN);
    this.publishSupportContext(info?.targetEmail);
    Sentry.setUser(info ? engineerUser(info) : this.ordinaryUser);
  }

  /** Also while a session is being started. */
  hasSupportSession(): boolean {
    return this.supportSession !== null;
  }

  /** For a run that found and wiped what a support session left behind when the app was restarted. */
  markSupportSessionRecovered(): void {
    // Changes the label only: `hasSupportSession` stays false, and the next `setSupportSession`
    // overwrites the value.
    setTagAndAttribute('support_session', 'recovered');
  }

  /**
   * Does nothing outside a session. An id that is missing or does not fit the pattern is reported
   * as unknown, and a missing e-mail falls back to the one the session was opened with.
   */
  applySupportTarget(userId?: string | null, email?: string | null): void {
    if (!this.supportSession) return;
    Sentry.setUser(engineerUser(this.supportSession));
    Sentry.setTag('support_target_user_id', guardTagValue(userId, ID_TAG_PATTERN) ?? UNKNOWN);
    this.publishSupportContext(email || this.supportSession.targetEmail);
  }

  private publishSupportContext(targetEmail: string | null | undefined): void {
    const session = this.supportSession;
    // Passing null removes the context, which is how the end of a session clears it.
    Sentry.setContext(
      'support_session',
      session && {
        session_id: session.sessionId || 'starting',
        engineer_email: session.engineerEmail || UNKNOWN,
        target_email: targetEmail || UNKNOWN,
      },
    );
  }

  // --- Events, breadcrumbs and log lines ------------------------------------------------------------

  captureException(error: unknown, extras?: Fields, fingerprint?: string[], tags?: Tags): void {
    Sentry.captureException(error, { extra: extras, fingerprint, tags });
  }

  captureMessage(
    message: string,
    level: Sentry.SeverityLevel = 'info',
    extras?: Fields,
    fingerprint?: string[],
    tags?: Tags,
  ): void {
    Sentry.captureMessage(message, { level, extra: extras, fingerprint, tags });
  }

  addLogBreadcrumb(message: string, data?: Fields): void {
    Sentry.addBreadcrumb({ category: 'log', level: 'warning', message, data });
  }

  addScreenBreadcrumb(screen: string): void {
    Sentry.addBreadcrumb({ category: 'navigation', level: 'info', message: `Viewed: ${screen}` });
  }

  addActionBreadcrumb(action: string, data?: Fields): void {
    Sentry.addBreadcrumb({ category: 'user', level: 'info', message: action, data });
  }

  /** Unlike events, lines pass no filter for addresses on their way out. */
  captureLog(level: LogLevel, message: string, attributes?: Fields): void {
    // Stops before the scrubbing, which would be wasted work without a client.
    if (!Sentry.isInitialized()) return;
    Sentry.logger[level](scrubText(message), scrubValue(attributes));
  }

  // --- Tags -----------------------------------------------------------------------------------------

  setTag(key: string, value: string): void {
    Sentry.setTag(key, value);
  }

  clearOrganization(): void {
    this.organization = NO_ORGANIZATION;
    Sentry.setTag('organization', NO_ORGANIZATION);
    // The attribute is removed while the tag is set to a placeholder, so log lines carry no
    // organization at all afterwards.
    Sentry.getIsolationScope().removeAttribute('organization');
  }

  /** An empty name never blanks a known one. */
  setOrganization(name: string | null | undefined): void {
    if (!name) return;
    this.organization = name;
    setTagAndAttribute('organization', name);
  }

  /**
   * Gives the placeholder until a name is known; the log sink puts this value into fingerprints.
   */
  getOrganization(): string {
    return this.organization;
  }

  setOstrelEnvironment(name: string | null | undefined): void {
    if (name) setTagAndAttribute('ostrel_env', name);
  }

  setBrevanApiEnvironment(choice: string): void {
    setTagAndAttribute('brevan_api', choice);
  }

  setScreen(name: string | null): void {
    // Too long a name is shortened, one that does not fit the pattern becomes the placeholder.
    setTagAndAttribute('screen', guardTagValue(name, SCREEN_TAG_PATTERN, { truncate: true }) ?? NO_SCREEN);
  }

  regenerateAppSessionId(): void {
    setTagAndAttribute('app_session_id', generateId());
  }
}

function engineerUser({ engineerEmail }: SupportSessionInfo): ReportedUser | null {
  return engineerEmail ? { email: engineerEmail } : null;
}

/**
 * No session gives `none`, a session without an id `starting`. An id that does not fit the pattern
 * also gives `none`, while the `support_session` tag still says true.
 */
function supportSessionTag(info: SupportSessionInfo | null): string {
  if (!info) return 'none';
  return info.sessionId ? (guardTagValue(info.sessionId, ID_TAG_PATTERN) ?? 'none') : 'starting';
}

/** Tags ride on every event, attributes on every structured log line. */
function setTagAndAttribute(name: string, value: string): void {
  Sentry.setTag(name, value);
  Sentry.setAttribute(name, value);
}

export const errorReporter = new ErrorReporter();
