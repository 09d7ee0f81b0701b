/** The server said nothing about the session that is to be signed. */
export class Gate2NoAnswerError extends Error {
  override readonly name = 'Gate2NoAnswerError';

  constructor() {
    super('Gate 2: the live validation check got no answer');
  }
}
