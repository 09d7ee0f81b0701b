// Keeps the insights of a session up to date while its data are still being collected.
import { useEffect, useMemo, useState } from 'react';
import { useReadAgain } from '../../../components/hooks/useReadAgain';
import type { CategorizedInsight } from '../../../services/notes/insights/CategorizedInsight';
import { SessionNoteTemplateService } from '../../../services/notes/template/SessionNoteTemplateService';
import { isTarget, type SessionListItem } from '../../../services/observations/TargetListItem';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import type { CollectedData } from '../model/sessionDataItems';

/** The list changes with every data point. */
const RELOAD_DELAY_MS = 3_000;
const NO_INSIGHTS: readonly CategorizedInsight[] = [];

export interface CollectedInsights extends CollectedData {
  readonly loading: boolean;
}

/** Of one session: a component that turns to another one starts anew. */
export function useSessionInsights(sessionId: string, isWanted: boolean): CollectedInsights {
  const listItems = useLastList(sessionId);
  const isListMissing = useDataCollectionStore(
    (store) => store.encounterAssignmentId === sessionId && store.error !== null && !store.listItems.length,
  );
  useReadAgain(isWanted && isListMissing, () => {
    const { sessionStatus, loadTargetsForSession } = useDataCollectionStore.getState();
    return loadTargetsForSession(sessionId, sessionStatus);
  });
  const targets = useMemo(() => listItems?.filter(isTarget) ?? null, [listItems]);
  const [insights, setInsights] = useState<readonly CategorizedInsight[] | null>(null);
  const hasInsights = insights !== null;

  // biome-ignore lint/correctness/useExhaustiveDependencies: having insights decides how long the next ones may wait
  useEffect(() => {
    if (!isWanted) setInsights(null);
    if (!isWanted || !targets) return undefined;
    let isCurrent = true;
    const load = async () => {
      const loaded = await SessionNoteTemplateService.loadCategorizedInsights(sessionId, targets);
      if (!isCurrent) return;
      // What was read before a failure says more than what is left after it.
      setInsights((shown) => (loaded.hasFailed && shown ? shown : loaded.insights));
      if (loaded.hasFailed) timer = setTimeout(load, RELOAD_DELAY_MS);
    };
    let timer = setTimeout(load, hasInsights ? RELOAD_DELAY_MS : 0);
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [sessionId, isWanted, targets]);

  return {
    insights: insights ?? NO_INSIGHTS,
    skillTargetCount: targets?.filter(({ type }) => type === 'skill').length ?? 0,
    loading: isWanted && !(targets && hasInsights),
  };
}

/** A list that is being read again after a sync stays in use: whoever is about to press "Review" would press in vain. */
function useLastList(sessionId: string): readonly SessionListItem[] | null {
  const read = useDataCollectionStore((store) =>
    store.encounterAssignmentId === sessionId && !store.isLoading ? store.listItems : null,
  );
  const [last, setLast] = useState(read);
  if (read !== null && read !== last) setLast(read);
  return read ?? last;
}
