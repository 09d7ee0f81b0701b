/** `windowSize` of lists that may hold thousands of rows: two screens of them stay mounted above and below the one in sight. */
export const LONG_LIST_WINDOW = 5;
