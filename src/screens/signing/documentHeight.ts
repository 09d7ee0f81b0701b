// How a document tells the height that it takes.

/** Runs in the document of a web view, which wants a last statement that yields a value. */
export const DOCUMENT_HEIGHT_SCRIPT = `(function () {
  function report() { window.ReactNativeWebView.postMessage(String(document.body.scrollHeight)); }
  report();
  if (window.ResizeObserver) new ResizeObserver(report).observe(document.body);
})();
true;`;

/** In whole points; null for a message that tells no height. */
export function reportedHeight(data: string): number | null {
  const height = Number(data);
  return Number.isFinite(height) && height > 0 ? Math.ceil(height) : null;
}
