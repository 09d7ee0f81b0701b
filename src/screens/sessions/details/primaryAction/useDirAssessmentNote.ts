// Whether the learner of a session is assessed with a plain note. Null until it is known.
import { useEffect, useRef, useState } from 'react';
import { sessionNotePersister } from '../../../../services/notes/drafts/SessionNotePersister';
import type { SessionNoteDraft } from '../../../../services/notes/drafts/sessionNoteDrafts';
import {
  readIsDirClient,
  usesDirAssessmentNote,
} from '../../../../services/notes/template/usesDirAssessmentNote';
import type { Session } from '../../../../services/sessions/list/Session';
import { settleWithin } from '../../../../shared/time/waiting';
import { useSyncStore } from '../../../../stores/useSyncStore';

const DRAFT_WAIT_MS = 5_000;

export function useDirAssessmentNote(session: Session | null): boolean | null {
  const lastSync = useSyncStore((state) => state.lastSyncTimestamp);
  const key = session && [session.id, session.class, session.serviceType].join('|');
  const [answer, setAnswer] = useState<{ readonly key: string; readonly isUsed: boolean } | null>(null);
  const latest = useRef(session);
  latest.current = session;

  // biome-ignore lint/correctness/useExhaustiveDependencies: a sync may have brought a template
  useEffect(() => {
    if (!key || !latest.current) return undefined;
    let isCurrent = true;
    void evaluate(latest.current, (isUsed) => {
      if (isCurrent) setAnswer({ key, isUsed });
    });
    return () => {
      isCurrent = false;
    };
  }, [key, lastSync]);
  return answer?.key === key ? answer.isUsed : null;
}

/** A draft that is slow to read counts as missing at first; once it has arrived, the answer is given again. */
async function evaluate(session: Session, report: (isUsed: boolean) => void): Promise<void> {
  const { id: encounterAssignmentId, class: encounterClass, serviceType } = session;
  const assessed = { encounterAssignmentId, encounterClass, serviceType };
  let draft: SessionNoteDraft | null | undefined;
  let reading: Promise<unknown> | undefined;
  const readDraft = async () => {
    reading ??= sessionNotePersister.restoreDraft(encounterAssignmentId).then(
      (restored) => {
        draft = restored;
      },
      () => {
        draft = null;
      },
    );
    await settleWithin(reading, DRAFT_WAIT_MS);
    return draft ?? null;
  };
  const isDirClient = await readIsDirClient(encounterAssignmentId);
  const answer = () => usesDirAssessmentNote(assessed, isDirClient, readDraft).catch(() => false);
  report(await answer());
  if (!reading || draft !== undefined) return;
  await reading;
  if (draft) report(await answer());
}
