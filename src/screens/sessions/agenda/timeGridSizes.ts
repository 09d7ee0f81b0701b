/** Holds the labels of the hours, left of the days. */
export const GUTTER_WIDTH = 48;
