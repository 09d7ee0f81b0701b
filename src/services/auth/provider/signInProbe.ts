// Records what a sign-in in a popup window went through, so that a sign-in that never came back can be explained
// afterwards. Only origins, types and member names of the window's messages are noted, never their values.
import { AUTH0_CONFIG } from '../../../ground/environment/brevanApi';
import { logger } from '../../../ground/logger/logger';

interface IdentityFailure {
  error?: unknown;
  error_description?: unknown;
  message?: unknown;
  cause?: IdentityFailure | null;
}

export interface SignInProbe {
  end(outcome: string, failure?: unknown): void;
}

const log = logger.child('Auth0Service.web');

/**
 * Listens from this call until end(), which must be called on each outcome, or the listener stays
 * on the window and goes on logging.
 */
export function startSignInProbe(isPopup: boolean): SignInProbe {
  const startMs = Date.now();
  const elapsed = () => `@${Date.now() - startMs}ms`;
  const expectedOrigin = providerOrigin();
  let messageCount = 0;
  const note = (text: string) => log.note(`[login-probe] ${text}`);

  const onMessage = ({ origin, data }: MessageEvent) => {
    messageCount += 1;
    // Marks the message but doesn't filter it: messages from other origins are counted and noted
    // too.
    const isMatch = origin === expectedOrigin;
    const response = data?.response;
    // Names only: a response of { code, state } gives "code|state", and one that isn't an object
    // leaves the part out.
    const members = response && typeof response === 'object' ? Object.keys(response).join('|') : null;
    note(
      `message #${messageCount} ${elapsed()} origin=${origin} match=${isMatch} type=${data?.type}` +
        (members === null ? '' : ` responseKeys=${members}`),
    );
  };
  note(`start — appOrigin=${location.origin} expected=${expectedOrigin} popup=${isPopup}`);
  window.addEventListener('message', onMessage);

  return {
    end(outcome, failure) {
      window.removeEventListener('message', onMessage);
      const line = `[login-probe] ${outcome} ${elapsed()} — messages=${messageCount}${describeFailure(failure)}`;
      // Only this exact text can raise a warning; a cancelled sign-in stays a note, while a failed
      // one without a failure object still warns.
      const isReported = outcome === 'login FAILED' && (failure as IdentityFailure)?.error !== 'cancelled';
      if (isReported) log.warn(line);
      else log.note(line);
    },
  };
}

function providerOrigin(): string {
  const { domain } = AUTH0_CONFIG;
  // Compared whole with an event's origin, so a domain that has its scheme must carry no path or
  // closing slash.
  return /^https?:\/\//.test(domain) ? domain : `https://${domain}`;
}

function describeFailure(failure: unknown): string {
  if (!failure) return '';
  const { error, error_description, message, cause } = failure as IdentityFailure;
  const own = ` code=${error} desc=${error_description} msg=${message}`;
  // Goes one cause deep; absent members print as "undefined".
  return cause ? `${own} causeCode=${cause.error} causeMsg=${cause.message}` : own;
}
