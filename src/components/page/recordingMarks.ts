// Where presses store clinical data: they are taken with more care there (see takePressesAsMeant).

/** For a row in a list of targets. */
export const RECORDING_ROW = { records: 'row' };
/** For all that records on a screen. */
export const RECORDING_PAGE = { records: 'page' };
