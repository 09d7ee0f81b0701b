// Follows the data that a session's note tells, for the page on which people sign it.
import { useEffect, useState } from 'react';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { useFollowStoredData } from '../../../components/hooks/useFollowStoredData';
import { logger } from '../../../ground/logger/logger';
import { readRecordedDataMark } from '../../../queries/sessions/recordedDataMark';

export interface RecordedDataMark {
  /** Null until the data were read. Data that can't be read count as unchanged. */
  readonly data: string | null;
  /** Whether the stored data are others by now than this `data`, even when the page shows them already. Never rejects. */
  readonly hasDataChanged: () => Promise<boolean>;
}

const log = logger.child('SignAndSubmitSessionScreen');

/** For one session as long as it lives. */
export function useRecordedDataMark(sessionId: string): RecordedDataMark {
  const [data, setData] = useState<string | null>(null);
  const read = useEventCallback(async () => {
    try {
      const mark = await readRecordedDataMark(sessionId);
      setData(mark);
      return mark;
    } catch (error) {
      log.note('could not tell whether the data of a session have changed', error);
      setData((latest) => latest ?? '');
      return null;
    }
  });
  const follow = useEventCallback(() => void read());
  useEffect(follow, [follow]);
  useFollowStoredData(follow);
  return {
    data,
    async hasDataChanged() {
      const mark = await read();
      return data !== null && mark !== null && mark !== data;
    },
  };
}
