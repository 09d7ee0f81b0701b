// The observation being entered: a new one, or a stored one that is opened again. Nothing of it is kept outside the screen
// until it is saved; a stored one that nobody has touched here follows what is stored.
import { useCallback, useEffect, useState } from 'react';
import { useEventCallback } from '../../../../components/hooks/useEventCallback';
import { useFollowStoredData } from '../../../../components/hooks/useFollowStoredData';
import { useInFront } from '../../../../components/hooks/useInFront';
import { useOnSyncLanded } from '../../../../components/hooks/useOnSyncLanded';
import { generateId } from '../../../../ground/ids/ids';
import { logger } from '../../../../ground/logger/logger';
import { presentTime } from '../../../../ground/platform/serverClock';
import { getAbcObservation } from '../../../../services/behaviors/abcObservations';
import type { AbcContent } from '../../../../services/behaviors/saveAbcObservation';
import { abcDraftSignature } from '../../../../shared/observations/abcObservationEntry';
import { useAbcObservationStore } from '../../../../stores/observations/useAbcObservationStore';
import { contentOf, EMPTY_CONTENT, type EntryContent } from './entryContent';

export interface ObservationDraft {
  readonly id: string;
  readonly observedAtIso: string;
  readonly content: EntryContent;
  /** Null for a new observation. */
  readonly reopened: {
    readonly wasFinished: boolean;
    /** What the form was filled from; null until it has been read. */
    readonly shown: AbcContent | null;
    /** Tells the content that the form had then. */
    readonly signature: string | null;
  } | null;
}

const log = logger.child('AbcObservationEntry');

export const signatureOf = ({ selections, details, comment }: EntryContent): string =>
  abcDraftSignature(selections, details, comment);

const newDraft = (): ObservationDraft => ({
  id: generateId(),
  observedAtIso: presentTime().toISOString(),
  content: EMPTY_CONTENT,
  reopened: null,
});

export function useObservationDraft(observationId: string | undefined) {
  const template = useAbcObservationStore((state) => state.template);
  const templateLoaded = useAbcObservationStore((state) => state.templateLoaded);
  const templateFailed = useAbcObservationStore((state) => state.templateFailed);
  const [readings, setReadings] = useState(0);
  const [isLoading, setIsLoading] = useState(observationId !== undefined);
  const [isUnreadable, setIsUnreadable] = useState(false);
  const [draft, setDraft] = useState<ObservationDraft>(() =>
    observationId
      ? { ...newDraft(), id: observationId, reopened: { wasFinished: false, shown: null, signature: null } }
      : newDraft(),
  );

  // Each time: the organisation may have changed it, or a first sync not brought it yet. Logs its own failure.
  const loadTemplate = useCallback(() => void useAbcObservationStore.getState().loadTemplate(), []);
  useEffect(loadTemplate, [loadTemplate]);
  useOnSyncLanded(loadTemplate, useInFront());

  // biome-ignore lint/correctness/useExhaustiveDependencies: what could not be read is read again
  useEffect(() => {
    if (!observationId || !templateLoaded) return undefined;
    let isWanted = true;
    void readStored(observationId)
      .catch((error) => {
        log.error('Failed to resume the ABC draft', error);
        return null;
      })
      .then((stored) => {
        if (!isWanted) return;
        if (stored) setDraft((current) => ({ ...current, ...stored }));
        setIsUnreadable(stored === null);
        setIsLoading(false);
      });
    return () => {
      isWanted = false;
    };
  }, [observationId, templateLoaded, readings]);

  const follow = useEventCallback(async () => {
    if (!observationId) return;
    try {
      const stored = await readStored(observationId);
      // One that was discarded elsewhere stays on the screen.
      if (stored) setDraft((current) => (isUntouched(current) ? { ...current, ...stored } : current));
    } catch (error) {
      log.warn('An ABC observation could not be read again', error);
    }
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: another template places the choices anew
  useEffect(() => void follow(), [template, follow]);
  useFollowStoredData(() => void follow(), draft.id === observationId && !isLoading && templateLoaded);

  return {
    template,
    isLoading: isLoading || !templateLoaded,
    /** The stored observation couldn't be read: saving would replace it with what the form happens to hold. */
    isUnreadable,
    /** Without its options nothing can be entered. */
    isTemplateUnreadable: templateFailed,
    async readAgain() {
      if (templateFailed) await useAbcObservationStore.getState().loadTemplate();
      else setReadings((count) => count + 1);
    },
    draft,
    setContent: (change: (content: EntryContent) => EntryContent) =>
      setDraft((current) => ({ ...current, content: change(current.content) })),
    startNext: () => setDraft(newDraft()),
  };
}

const isUntouched = ({ reopened, content }: ObservationDraft): boolean =>
  reopened !== null && reopened.signature === signatureOf(content);

async function readStored(observationId: string): Promise<Partial<ObservationDraft> | null> {
  const stored = await getAbcObservation(observationId);
  if (!stored) return null;
  const content = contentOf(useAbcObservationStore.getState().template, stored);
  return {
    content,
    reopened: { wasFinished: stored.finished, shown: stored, signature: signatureOf(content) },
    ...(stored.effectiveAtIso && { observedAtIso: stored.effectiveAtIso }),
  };
}
