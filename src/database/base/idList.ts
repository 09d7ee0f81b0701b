/** Compares a column with any number of ids through one bound value: a JSON list. */
export const IN_ID_LIST = 'IN (SELECT value FROM json_each(?))';

export const idList = (ids: Iterable<string>): string => JSON.stringify([...ids]);

/** For `IN_ID_LIST`: the id in the letter cases in which rows hold it. Unlike `lower()` it leaves an index in use. */
export const idInAnyCase = (id: string): string => idList(new Set([id, id.toLowerCase(), id.toUpperCase()]));

/** As `idInAnyCase`, for an id that the statement itself has. */
export const inAnyCaseSql = (value: string): string => `IN (${value}, lower(${value}), upper(${value}))`;
