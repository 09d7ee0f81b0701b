// Whether the server holds a row that a change refers to could not be found out: the change stays queued.

export class LookupCheckUnavailable extends Error {
  override readonly name = 'LookupCheckUnavailable';

  constructor(
    readonly table: string,
    /** The check failed three times or more for one of the rows. */
    readonly keepsFailing = false,
    /** This device's own database did not answer. */
    readonly local = false,
  ) {
    super(`could not check whether the organization holds the ${table} rows a push refers to`);
  }
}
