// Follows the data that a session's note tells, for the page on which people sign it.
import { useEffect, useState } from 'react';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { useFollowStoredData } from '../../../components/hooks/useFollowStoredData';
import { logger } from '../../../ground/logger/logger';
import { readRecordedDataMark } from '../../../queries/sessions/recordedDataMark';

export interface RecordedDataMark {
  /** Null until the data were read. Data that can't be read count as unchanged. */
  readonly data: string | null;
  /** Reads them again. Never rejects. */
  readonly hasDataChanged: () => Promise<boolean>;
}

const log = logger.child('SignAndSubmitSessionScreen');

/** For one session as long as it lives. */
export function useRecordedDataMark(sessionId: string): RecordedDataMark {
  const [data, setData] = useState<string | null>(null);
  const hasDataChanged = useEventCallback(async () => {
    try {
      const read = await readRecordedDataMark(sessionId);
      setData(read);
      return data !== null && read !== data;
    } catch (error) {
      log.note('could not tell whether the data of a session have changed', error);
      setData((latest) => latest ?? '');
      return false;
    }
  });
  const follow = useEventCallback(() => void hasDataChanged());
  useEffect(follow, [follow]);
  useFollowStoredData(follow);
  return { data, hasDataChanged };
}
