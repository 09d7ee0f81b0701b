// Fits the server's print-sized document of a note into a narrow pane: labels stand over their values, and tables of data
// shrink.

/** Lines of a cell that keep their place beside those of the other cell; what follows stands below them. */
const MAX_CELL_LINES = 100;

const lineOrder = Array.from({ length: MAX_CELL_LINES }, (_, index) => {
  const line = index + 1;
  return [
    `table.details td:first-child > div:nth-of-type(${line}) { order: ${2 * line - 1} !important; }`,
    `table.details td:nth-child(2) > div:nth-of-type(${line}) { order: ${2 * line} !important; }`,
  ].join('\n');
}).join('\n');

const HEAD_BLOCK = `<meta name="viewport" content="width=device-width, initial-scale=1">
<style>
body { margin: 0 !important; padding: 12px 14px !important; overflow-wrap: break-word !important; }
img { max-width: 100% !important; }
table.details, table.details > tbody, table.details > tbody > tr, table.details > tbody > tr > td {
  display: block !important; width: 100% !important; box-sizing: border-box !important;
}
table.details > colgroup { display: none !important; }
table.details > tbody > tr { display: flex !important; flex-direction: column !important; }
table.details > tbody > tr > td:not([class]):not([colspan]) { display: contents !important; }
table.details td > div, table.details td[colspan] { margin-bottom: 6px !important; }
table.details td > div { order: ${2 * MAX_CELL_LINES + 1} !important; }
${lineOrder}
table.data { table-layout: auto !important; }
table.data col, table.data th, table.data td { width: auto !important; }
table.data th, table.data td { font-size: 11px !important; padding: 3px 4px !important; }
table.data .center { white-space: nowrap !important; }
.signature-line { margin-right: 0 !important; }
</style>
`;

export function prepareNoteDocumentHtml(html: string): string {
  const headEnd = html.search(/<\/head\s*>/i);
  return headEnd < 0 ? HEAD_BLOCK + html : html.slice(0, headEnd) + HEAD_BLOCK + html.slice(headEnd);
}
