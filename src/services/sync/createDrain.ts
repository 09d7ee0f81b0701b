// "One drain at a time": whoever asks while a queue is being emptied gets the running drain and one more pass of it. A
// drain belongs to the open database; the next one gets its own.
import { isConnectionGenerationStale } from '../../database/base/connectionGeneration';
import { databaseService } from '../../database/databaseService';

interface Drain {
  readonly generation: number;
  isAskedAgain: boolean;
  done: Promise<void>;
}

/** A pass tells whether more may be due. What this gives never rejects. */
export function createDrain(
  pass: (generation: number) => Promise<boolean>,
  onFailure: (error: unknown) => void,
): () => Promise<void> {
  let current: Drain | null = null;

  const run = async (drain: Drain): Promise<void> => {
    const { generation } = drain;
    try {
      let mayHaveMore = true;
      while ((mayHaveMore || drain.isAskedAgain) && !isConnectionGenerationStale(generation)) {
        drain.isAskedAgain = false;
        mayHaveMore = await pass(generation);
      }
    } catch (error) {
      onFailure(error);
    } finally {
      if (current === drain) current = null;
    }
  };

  return () => {
    const generation = databaseService.connectionGeneration;
    if (current?.generation === generation) {
      current.isAskedAgain = true;
      return current.done;
    }
    const drain: Drain = { generation, isAskedAgain: false, done: Promise.resolve() };
    current = drain;
    drain.done = run(drain);
    return drain.done;
  };
}
