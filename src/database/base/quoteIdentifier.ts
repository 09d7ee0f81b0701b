/** A table or column name as an SQL identifier. Names that came from outside must go through here. */
export const quoteIdentifier = (name: string): string => `"${name.replaceAll('"', '""')}"`;
