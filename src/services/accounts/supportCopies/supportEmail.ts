// The e-mail that tells support of a database copy. Texts that come from servers or from records are escaped: support
// reads them as text, whatever they hold.
import { APP_VERSION, BUILD_NUMBER, versionLabel } from '../../../config/buildInfo';
import {
  INCOMPLETE_COPY_TEXT,
  keptCopyReasonText,
  NO_USABLE_KEY_TEXT,
} from '../../../database/base/keptCopyReasons';
import { getRuntimePlatform } from '../../../ground/platform/getRuntimePlatform';
import { escapeHtml } from '../../../shared/text/displayText';

/** The server puts the download address in its place. */
const DOWNLOAD_ADDRESS_PLACEHOLDER = '__AzureBlobStorageDatabaseUrl__';

export interface FailedPush {
  tableName: string;
  error: string;
  item: string;
}

/**
 * Fields hold raw text. The body builder escapes them, so a value that is escaped beforehand would
 * reach support escaped twice.
 */
export interface SupportCopyReport {
  email: string | null;
  userId: string;
  blobName: string;
  sentAt: string;
  reason?: string;
  isIncomplete: boolean;
  /** Which key opens the copy, in words. */
  keyState: string;
  hasUsableKey: boolean;
  serverHost: string;
  keptReasons: readonly string[];
  sidecarCopies: readonly string[];
  /** The stored user id, when it is not the account's. */
  foreignUserId: string | null;
  pendingOperations: readonly string[];
  /**
   * Shown under "Exceptions:" only when failedPushes is empty; otherwise the list of failed pushes
   * takes its place.
   */
  error: string;
  failedPushes: readonly FailedPush[];
}

const appLabel = versionLabel(APP_VERSION, BUILD_NUMBER);

export function supportEmailSubject(report: SupportCopyReport): string {
  const { email, userId, blobName, sentAt, reason } = report;
  const subject = `Database - ${email || '(unknown)'} - ${userId}`;
  // Without a reason the subject ends after the user id, and the body leaves out its "Reason:"
  // paragraph too.
  return reason ? `${subject} - ${reasonLabel(report)} - ${blobName} - ${appLabel} - ${sentAt}` : subject;
}

export function supportEmailBody(report: SupportCopyReport): string {
  const { reason, isIncomplete, keptReasons, sidecarCopies, foreignUserId, failedPushes } = report;
  // The order here is the order in the mail. An entry that doesn't apply becomes false, undefined
  // or an empty string and is filtered out below. labelled and bold escape their texts, but
  // bulletList does not, so pendingOperations is escaped item by item first.
  const paragraphs = [
    `<a href="${DOWNLOAD_ADDRESS_PLACEHOLDER}">Click here to download the database</a>`,
    labelled('Database Key:', report.keyState),
    !report.hasUsableKey && escapeHtml(NO_USABLE_KEY_TEXT),
    labelled('Server:', report.serverHost),
    labelled('App:', appLabel),
    labelled('Platform:', getRuntimePlatform()),
    reason && labelled('Reason:', reasonLabel(report)),
    isIncomplete && bold(INCOMPLETE_COPY_TEXT),
    keptReasons.length > 0 && labelled('Kept this launch:', keptReasons.map(keptCopyReasonText).join('; ')),
    labelled('Sent at:', report.sentAt),
    labelled('Copy:', report.blobName),
    sidecarCopies.length > 0 &&
      labelled(isIncomplete ? 'Files sent:' : 'Files beside it:', sidecarCopies.join(', ')),
    foreignUserId !== null && labelled('Signed-in identity at failure:', foreignUserId),
    bold('Pending Sync Operations:') + bulletList(report.pendingOperations.map(escapeHtml)),
    failedPushes.length > 0
      ? bold('Exceptions:') + bulletList(failedPushes.map(describeFailedPush))
      : labelled('Exceptions:', report.error),
  ];
  return paragraphs
    .filter((paragraph) => typeof paragraph === 'string' && paragraph !== '')
    .map((paragraph) => `<p>${paragraph}</p><br>`)
    .join('');
}

/** JSON inside the text is laid out over several lines. */
export function formatJsonForEmail(text: string): string {
  // Cuts from the first opening brace to the last closing one: 'HTTP 400 {"a":1} end' gives
  // '{"a":1}'. With no opening brace indexOf is -1 and slice counts from the end, so 'oops}' would
  // give '}'; the includes check below catches that. A closing brace that comes only before the
  // opening one gives an empty cut.
  const json = text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1);
  if (!text.includes('{') || !json) return escapeHtml(text);
  try {
    const lines = JSON.stringify(JSON.parse(json), null, 2).split('\n');
    // The first and last lines are the outer braces and are dropped, so {"a":1,"b":2} becomes two
    // lines and {} becomes an empty string. Text around the JSON is dropped as well. Escaping
    // comes before the join, or the line breaks would be escaped with the text.
    return lines.slice(1, -1).map(escapeHtml).join('</br>');
  } catch {
    // Braces around something that isn't JSON, such as '{oops}', make the parse throw; the whole
    // text is then shown as it came.
    return escapeHtml(text);
  }
}

/**
 * Error and item may each be plain text or carry JSON, so both go through formatJsonForEmail,
 * which returns escaped markup that must not be escaped again.
 */
function describeFailedPush({ tableName, error, item }: FailedPush): string {
  return [
    `<p>${labelled('Table Name:', tableName)}</p>`,
    `<p>${bold('Error:')} ${formatJsonForEmail(error)}</p>`,
    `<p>${bold('Item:')} ${formatJsonForEmail(item)}</p>`,
  ].join('');
}

/**
 * The reason code stays in brackets after its wording. Both callers check that a reason exists
 * first, so the empty default only satisfies the type.
 */
function reasonLabel({ reason = '', isIncomplete }: SupportCopyReport): string {
  const text = keptCopyReasonText(reason) + (isIncomplete ? ` - ${INCOMPLETE_COPY_TEXT}` : '');
  return `${text} [${reason}]`;
}

const bold = (label: string) => `<b>${escapeHtml(label)}</b>`;
const labelled = (label: string, text: string) => `${bold(label)} ${escapeHtml(text)}`;
/**
 * Items are inserted as markup, so callers must escape them or build them from escaped parts.
 */
const bulletList = (items: readonly string[]) =>
  `<ul>${items.map((item) => `<li>${item}</li>`).join('')}</ul>`;
