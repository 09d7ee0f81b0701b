// The names in a list of notes that wait for a signature. The platform tells only ids, and thousands may wait: names are read
// for the rows that are drawn, and nowhere else.
import { useEffect, useMemo, useReducer, useState } from 'react';
import { useFollowStoredData } from '../../components/hooks/useFollowStoredData';
import type { SessionNames } from '../../queries/sessions/sessionNames';
import { lookupSignatureQueueNames } from '../../stores/home/lookupSignatureQueueNames';
import type { HomeTodoRow } from './todos/HomeTodoGroup';
import { withSignatureNames } from './todos/homeTodoRows';

const NOT_READ: ReadonlyMap<string, SessionNames> = new Map();

/** A row that needs names follows as soon as they are read. */
export function useNamedRows(rows: readonly HomeTodoRow[]): readonly HomeTodoRow[] {
  const [names, setNames] = useState(NOT_READ);
  const [reading, readAgain] = useReducer((count: number) => count + 1, 0);
  const sessionIds = useMemo(() => rows.flatMap((row) => signatureSessionOf(row) ?? []), [rows]);
  useFollowStoredData(readAgain, sessionIds.length > 0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: every reading begins anew
  useEffect(() => {
    if (sessionIds.length === 0) return undefined;
    let isCurrent = true;
    void lookupSignatureQueueNames(sessionIds).then((namesOf) => {
      if (isCurrent) setNames(new Map(sessionIds.map((id) => [id, namesOf(id)])));
    });
    return () => {
      isCurrent = false;
    };
  }, [sessionIds, reading]);
  return useMemo(
    () =>
      rows.flatMap((row) => {
        const sessionId = signatureSessionOf(row);
        if (sessionId === null) return row;
        const known = names.get(sessionId);
        return known ? withSignatureNames(row, known) : [];
      }),
    [rows, names],
  );
}

const signatureSessionOf = ({ open }: HomeTodoRow): string | null =>
  'row' in open ? open.row.encounterServiceId : null;
