// Who looks at the learner presses where the finger rests, and means what was there (see takePressesAsMeant).

/** Time enough to see what has come up, and to mean it. */
export const PAUSE_MS = 2_000;
/** The width of a fingertip: nobody presses the same point twice. */
const SAME_PLACE_PX = 24;

interface Point {
  readonly clientX: number;
  readonly clientY: number;
}

export const isSamePlace = (first: Point, second: Point, distance = SAME_PLACE_PX): boolean =>
  Math.hypot(first.clientX - second.clientX, first.clientY - second.clientY) <= distance;

/**
 * For what holds buttons that store clinical data: a row in a list of targets, all that records on a screen, and a screen
 * that has to be read first.
 */
export const RECORDING_ROW = { records: 'row' };
export const RECORDING_PAGE = { records: 'page' };
export const RECORDING_QUESTION = { records: 'question' };
/** For a button among them whose next press follows a look at the screen. */
export const RECORDS_NOTHING = { records: 'nothing' };

/**
 * For what starts or decides something: it may have come up where somebody presses again, as nothing seems to happen. What
 * can't be taken back stays unseen for longer.
 */
export const SEEN_FIRST = { seenFirst: 'briefly' };
export const SEEN_LONG_FIRST = { seenFirst: 'long' };
