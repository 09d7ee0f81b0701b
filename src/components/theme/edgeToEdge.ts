// On a wide window a screen stands in a column in the middle of its page. Headers and footers with a colour of their own
// still reach from edge to edge of the page, with what they hold in the column (see page.css).

/** For the view around the column, as wide as the page. */
export const COLUMN_FRAME = { columnFrame: 'true' };
/** For a header or footer in the column that has no horizontal padding of its own. */
export const EDGE_TO_EDGE = { edgeToEdge: 'true' };
