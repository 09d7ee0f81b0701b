/** Compares a column with any number of ids through one bound value: a JSON list. */
export const IN_ID_LIST = 'IN (SELECT value FROM json_each(?))';

export const idList = (ids: Iterable<string>): string => JSON.stringify([...ids]);
