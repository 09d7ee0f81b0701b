// What the generated narrative says about a session, by the code of each session data item.

export interface SessionDataSentences {
  /** An item with nothing to say is absent. */
  readonly byCode: Readonly<Partial<Record<number, string>>>;
  /** Stands between two of the texts. */
  readonly separator: string;
}
