// On a wide window a screen stands in a column in the middle of its page. Its headers and footers still colour the page
// from edge to edge, and its scroll areas have their bar at the edge and scroll wherever the mouse is. What they hold stays
// in the column (see page.css).

/** For the view around the column, as wide as the page. */
export const COLUMN_FRAME = { columnFrame: 'true' };
/** For what takes the whole width of the column and has no horizontal padding of its own. */
export const EDGE_TO_EDGE = { edgeToEdge: 'true' };
