// How a long message travels from a page to a worker process: in pieces, each behind one byte that tells
// whether another follows.

export const PIECE_BYTES = 56 * 1024;
export const MORE_FOLLOWS = 1;
export const LAST_PIECE = 0;
