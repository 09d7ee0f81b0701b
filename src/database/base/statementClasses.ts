// Tells from a statement's text whether it writes. A write waits for the write lock; a write of data is also
// refused while the account closes, which a schema statement is not.

const WRITE_START = /^\s*(INSERT|UPDATE|DELETE|REPLACE|CREATE|DROP|ALTER|BEGIN|COMMIT|ROLLBACK)\b/i;
const DATA_WRITE_START = /^\s*(INSERT|UPDATE|DELETE|REPLACE)\b/i;
const WITH_START = /^\s*WITH\b/i;
const DATA_KEYWORD = /\b(INSERT|UPDATE|DELETE|REPLACE)\b/i;
/** A keyword followed by a parenthesis is the REPLACE function, which writes nothing. */
const DATA_KEYWORD_NOT_CALLED = /\b(INSERT|UPDATE|DELETE|REPLACE)\b(?!\s*\()/i;

export const isWriteStatement = (sql: string): boolean =>
  WRITE_START.test(sql) || (WITH_START.test(sql) && DATA_KEYWORD.test(sql));

export const isDataWrite = (sql: string): boolean =>
  DATA_WRITE_START.test(sql) || (WITH_START.test(sql) && DATA_KEYWORD_NOT_CALLED.test(sql));
