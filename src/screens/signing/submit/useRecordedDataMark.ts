// Follows the data that a session's note tells, for the page on which people sign it.
import { useEffect, useState } from 'react';
import { useEventCallback } from '../../../components/hooks/useEventCallback';
import { useFollowStoredData } from '../../../components/hooks/useFollowStoredData';
import { logger } from '../../../ground/logger/logger';
import { readRecordedDataMark } from '../../../queries/sessions/recordedDataMark';

const log = logger.child('SignAndSubmitSessionScreen');

/** For one session as long as it lives; null until its data were read. Data that can't be read count as unchanged. */
export function useRecordedDataMark(sessionId: string): string | null {
  const [mark, setMark] = useState<string | null>(null);
  const read = useEventCallback(() => {
    readRecordedDataMark(sessionId).then(setMark, (error: unknown) => {
      log.note('could not tell whether the data of a session have changed', error);
      setMark((latest) => latest ?? '');
    });
  });
  useEffect(read, [read]);
  useFollowStoredData(read);
  return mark;
}
