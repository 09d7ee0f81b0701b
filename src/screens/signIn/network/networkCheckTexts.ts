// What the user reads about a network check.
import type {
  CheckStatus,
  NetworkCheckReport,
  NetworkCheckResult,
} from '../../../services/networkDiagnostics/networkCheckTypes';
import type { ShownNetworkCheck } from '../../../services/networkDiagnostics/useLoginNetworkCheck';

/**
 * Shared by two cases of `resignedText`: a server that answered although the device distrusts its
 * certificate, and a connection that failed with a TLS error.
 */
const REJECTED_RESIGNED = 'Re-signed certificate — rejected by this device';

/** Whether the device refused the certificate that the server, or somebody before it, showed. */
export function isRejectedByDevice(result: NetworkCheckResult): boolean {
  const { trustedBySystem, reachable, certVerdict, errorCode, chain } = result;
  // Acceptance by the device settles the matter, whatever the error code says.
  if (trustedBySystem) return false;
  // A server that answered counts as rejected if its certificate was judged at all; 'no-tls' and
  // 'not-checked' do not count. One that did not answer needs a TLS error and at least one
  // certificate, since a TLS error with an empty chain does not show that a certificate was
  // refused.
  return reachable
    ? certVerdict === 'original' || certVerdict === 'resigned'
    : errorCode === 'tls' && chain.length > 0;
}

/**
 * The order of the tests matters. Re-signing comes first because it is reported with or without an
 * answer. A rejected original comes before the test for reachability, since the same rejection can
 * be what made the server unreachable and would otherwise read as "Not reachable".
 */
export function serviceVerdictText(result: NetworkCheckResult): string {
  const { certVerdict, reachable, errorCode } = result;
  if (certVerdict === 'resigned') return resignedText(result);
  if (certVerdict === 'original' && isRejectedByDevice(result)) {
    return 'Original certificate — rejected by this device (check its date and time)';
  }
  if (!reachable) return errorCode === 'timeout' ? 'Not reachable (timed out)' : 'Not reachable';
  if (certVerdict === 'original') return 'Original certificate';
  return certVerdict === 'no-tls'
    ? 'HTTP — no certificate (dev)'
    : 'Reachable (certificate not checked here)';
}

/**
 * `trustedBySystem` matters just for a server that answered. Without an answer the error code
 * decides, and a code other than 'tls' or 'timeout' gets the text that names no cause.
 */
function resignedText({ reachable, trustedBySystem, errorCode }: NetworkCheckResult): string {
  if (reachable) return trustedBySystem ? 'Certificate re-signed in transit' : REJECTED_RESIGNED;
  if (errorCode === 'tls') return REJECTED_RESIGNED;
  return errorCode === 'timeout'
    ? 'Not reachable (timed out) — certificate re-signed in transit'
    : 'Not reachable — certificate re-signed in transit';
}

/**
 * `overall` picks the group of sentences and is taken as given; the results merely choose within
 * that group.
 */
export function networkCheckSummary({ overall, results }: NetworkCheckReport): string {
  const isResigned = ({ certVerdict }: NetworkCheckResult) => certVerdict === 'resigned';
  if (overall === 'ok') {
    const verdicts = results.map(({ certVerdict }) => certVerdict);
    // Needs at least one original certificate and none left unchecked. 'original' with 'no-tls'
    // reads as verified, 'original' with 'not-checked' does not, and neither does an empty list.
    return verdicts.includes('original') && !verdicts.includes('not-checked')
      ? 'All services reachable — certificates verified as original.'
      : 'All services reachable. Certificates can’t be checked on this device.';
  }
  if (overall === 'error') {
    // Both conditions must hold for the same result. A re-signed service that is merely a warning
    // does not explain an error elsewhere, so the sentence about unreachable services is used
    // then.
    return results.some((result) => result.status === 'error' && isResigned(result))
      ? 'Traffic is being re-signed by a filter or proxy, and this device rejects it. Sign-in may fail — your IT administrator should know.'
      : 'Some required services can’t be reached. Sign-in or sync may fail until this is resolved.';
  }
  if (results.some(isResigned)) {
    return 'Traffic is being inspected by a filter or proxy. Sign-in should still work — your IT administrator should know.';
  }
  // Tells a refused certificate from a service that gave no usable answer. Results whose status is
  // not 'warning' are passed over, as they are not the cause of the message.
  return results.some((result) => result.status === 'warning' && isRejectedByDevice(result))
    ? 'This device rejects an optional service’s certificate. Sign-in should still work — show this to your IT administrator.'
    : 'An optional service can’t be reached. Sign-in should still work — show this to your IT administrator.';
}

/**
 * No report yet reads as checking. A warning is split in two: one re-signed certificate is enough
 * for "Network filtered", and without one it reads "Network changed".
 */
export function networkBadgeLabel(report: ShownNetworkCheck): string {
  if (!report) return 'Checking your connection…';
  if (report.overall === 'ok') return 'You’re connected';
  if (report.overall === 'error') return 'Can’t reach Brevan';
  const isFiltered = report.results.some(({ certVerdict }) => certVerdict === 'resigned');
  return isFiltered ? 'Network filtered' : 'Network changed';
}

/**
 * Typed by `CheckStatus`, so a status added there fails to compile until it has an icon here.
 */
export const STATUS_ICONS: Readonly<Record<CheckStatus, string>> = {
  ok: 'checkmark-circle',
  warning: 'alert-circle',
  error: 'close-circle',
};

/** Names of the palette's colours: the status itself, and texts on a faint tint of it. */
export const STATUS_COLORS = {
  ok: { status: 'success', onTint: 'successTextOnTint' },
  warning: { status: 'warning', onTint: 'warningTextOnTint' },
  error: { status: 'error', onTint: 'errorTextOnTint' },
} as const;

/** Adds the alpha digits to a colour written with six digits; any other stays as it is. */
export function tinted(color: string, alphaDigits: string): string {
  // Two more digits make a valid colour only after exactly six. '#112233' with '18' gives
  // '#11223318', while '#123', an `rgb()` value or a colour that already has alpha would be
  // spoiled by them.
  return /^#[0-9a-f]{6}$/i.test(color) ? color + alphaDigits : color;
}
