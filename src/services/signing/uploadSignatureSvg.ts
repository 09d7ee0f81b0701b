// Brings one signature's drawing to the storage: the platform gives an address that can only be written to, and the host
// sends the drawing there.
import axios from 'axios';
import { API_REQUEST_TIMEOUT_MS } from '../../config/constants';
import { getBrevanApiBaseUrl, getBrevanPullOrgId } from '../../ground/environment/brevanApi';
import { errorMessage } from '../../ground/logger/errorMessage';
import { SVG_BLOB_UPLOAD_HEADERS, uploadBlobContent } from '../accounts/supportCopies/supportDbUpload';
import { bearerHeaders } from '../auth/credentials/bearerHeaders';
import { auth0Service } from '../auth/provider/auth0Service';
import { getHeaderValue, parseRetryAfterMs } from '../http/retryAfter';
import { SignatureUploadError } from '../sync/push/signatures/SignatureUploadError';

/**
 * A code is kept if it is 1 to 64 lower-case letters or underscores: `attestation_not_found`
 * passes, while a sentence or a code with digits becomes null in `linkFailure`.
 */
const SERVER_CODE = /^[a-z_]{1,64}$/;
/** The storage always names the reason of its 403; one without comes from a filter, which will be there again next time. */
const STORAGE_STATUS = /^Server returned (?!403$)(\d{3})/;
const NO_HOST_UPLOAD = 'SUPPORT_DB_UPLOAD_UNSUPPORTED';
const NO_CONTAINER = 'ContainerNotFound';

/** Rejects with `SignatureUploadError`. */
export async function uploadSignatureSvg(attestationId: string, svg: string): Promise<void> {
  try {
    await uploadOnce(attestationId, svg);
    return;
  } catch (error) {
    // A link failure or another storage status goes straight to the caller; the second try is for
    // a refused address alone.
    if (!isAddressRefused(error)) throw error;
  }
  // The address may have expired: a second one that is refused as well was not the reason.
  try {
    await uploadOnce(attestationId, svg);
  } catch (error) {
    if (!isAddressRefused(error)) throw error;
    // `storageFailure` doesn't mark a 403 as permanent; that happens here, after two refusals in a
    // row, with the code of the second.
    throw new SignatureUploadError({ step: 'storage', status: 403, code: error.code, permanent: true });
  }
}

const isAddressRefused = (error: unknown): error is SignatureUploadError =>
  error instanceof SignatureUploadError && error.step === 'storage' && error.status === 403;

/**
 * Asks for a new address on each call, so the second try doesn't reuse the refused one. A failed
 * request for the address leaves as step `link`, outside the `try` that turns errors into step
 * `storage`.
 */
async function uploadOnce(attestationId: string, svg: string): Promise<void> {
  const url = await requestUploadUrl(attestationId);
  try {
    await uploadBlobContent(url, svg, SVG_BLOB_UPLOAD_HEADERS);
  } catch (error) {
    throw storageFailure(error);
  }
}

async function requestUploadUrl(attestationId: string): Promise<string> {
  const base = getBrevanApiBaseUrl();
  const orgId = getBrevanPullOrgId();
  // No token is asked for without a base address and an organisation, so missing settings and a
  // missing session end in the same error, without a status.
  const token = base && orgId ? await auth0Service.getAccessToken() : null;
  if (!orgId || !token) throw new SignatureUploadError({ step: 'link' });
  const path = `/api/v1/pull/attestations/${encodeURIComponent(attestationId)}/signature-upload-url`;
  try {
    const { data, status } = await axios.post<unknown>(`${base}${path}`, undefined, {
      headers: bearerHeaders(token, { extra: { 'X-Brevan-Org-Id': orgId } }),
      timeout: API_REQUEST_TIMEOUT_MS,
    });
    const url = readUploadUrl(data);
    // Thrown inside the `try`, so the `catch` has to let it through: `linkFailure` would drop the
    // status, since this is no axios error.
    if (url === null) throw new SignatureUploadError({ step: 'link', status });
    return url;
  } catch (error) {
    throw error instanceof SignatureUploadError ? error : linkFailure(error);
  }
}

/** Null unless the drawing can be sent there exactly as the host sends it. */
function readUploadUrl(answer: unknown): string | null {
  const { url, method, headers } = Object(answer);
  if (typeof url !== 'string' || !url.startsWith('https://') || method !== 'PUT') return null;
  // Asked names are lowered but sent ones aren't, so the names in `SVG_BLOB_UPLOAD_HEADERS` must
  // be lower-case to match. The equal counts below make an extra asked header a mismatch too.
  const asked = Object.entries(Object(headers)).map(([name, value]) => [name.toLowerCase(), value]);
  const sent = Object.entries(SVG_BLOB_UPLOAD_HEADERS);
  const isSame =
    asked.length === sent.length &&
    sent.every(([name, value]) => asked.some((header) => header[0] === name && header[1] === value));
  return isSame ? url : null;
}

function linkFailure(error: unknown): SignatureUploadError {
  const response = axios.isAxiosError(error) ? error.response : undefined;
  if (!response) return new SignatureUploadError({ step: 'link' });
  const { status, headers, data } = response;
  const { code: sentCode } = Object(data);
  const code = typeof sentCode === 'string' && SERVER_CODE.test(sentCode) ? sentCode : null;
  const retryAfter = status === 409 ? getHeaderValue(headers, 'Retry-After') : null;
  // A 404 is permanent only together with its code; without `attestation_not_found` it stays open
  // to another attempt.
  return new SignatureUploadError({
    step: 'link',
    status,
    code,
    permanent: status === 404 && code === 'attestation_not_found',
    retryAfterMs: parseRetryAfterMs(retryAfter, { parser: 'number', fallbackMs: 0 }),
  });
}

export function storageFailure(error: unknown): SignatureUploadError {
  const text = errorMessage(error, '');
  if (text === NO_HOST_UPLOAD) {
    return new SignatureUploadError({ step: 'storage', code: 'upload_unsupported', permanent: true });
  }
  // `Server returned 403` alone gives no status, so `isAddressRefused` is false and no second
  // address is asked for. `Server returned 403: ContainerNotFound` gives 403 and that code, and
  // does lead to a second try.
  const status = STORAGE_STATUS.exec(text)?.[1];
  return new SignatureUploadError({
    step: 'storage',
    status: status === undefined ? null : Number(status),
    code: text.includes(NO_CONTAINER) ? NO_CONTAINER : null,
  });
}
