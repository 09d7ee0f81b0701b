// Turns a report that was written as an HTML document into a PDF file. A plain browser can't do that and prints it instead.
import { hostBridge } from '../../ground/platform/hostBridge';
import { type SaveReportDocumentRequest, saveReportDocument } from './saveReportDocument';

export interface PrintReportHtmlRequest
  extends Pick<SaveReportDocumentRequest, 'filename' | 'isCancelled' | 'onReady'> {
  /** A complete document. */
  readonly html: string;
}

/** Rejects when the PDF can't be made; `onReady` has not been called then. */
export async function printReportHtml(request: PrintReportHtmlRequest): Promise<void> {
  const { html, filename, isCancelled, onReady } = request;
  const reportPdf = hostBridge('__reportPdf');
  if (reportPdf) {
    const pdf = await reportPdf.fromHtml(html);
    // A copy: the bytes may be a part of a larger buffer.
    const bytes = new Uint8Array(pdf);
    await saveReportDocument({ bytes, filename, mimeType: 'application/pdf', isCancelled, onReady });
    return;
  }
  if (isCancelled?.()) return;
  onReady?.();
  printInFrame(html);
}

function printInFrame(html: string): void {
  const frame = document.createElement('iframe');
  frame.setAttribute('aria-hidden', 'true');
  Object.assign(frame.style, { position: 'fixed', width: '0', height: '0', border: '0' });
  frame.srcdoc = html;
  frame.addEventListener('load', () => {
    const page = frame.contentWindow;
    if (!page) {
      frame.remove();
      return;
    }
    page.addEventListener('afterprint', () => frame.remove());
    page.print();
  });
  document.body.append(frame);
}
