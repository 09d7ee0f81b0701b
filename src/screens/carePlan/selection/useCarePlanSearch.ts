// Searches all levels of the care plan libraries at once, a moment after the typing stopped.
import { useEffect, useState } from 'react';
import { useDebouncedValue } from '../../../components/hooks/useDebouncedValue';
import { logger } from '../../../ground/logger/logger';
import {
  type CarePlanSearchResult,
  searchCarePlanLibrary,
} from '../../../queries/carePlan/searchCarePlanLibrary';
import type { GoalBankUrls } from './useBrowseLevels';

/**
 * An answer remembers the text and the addresses it was made for, so that it can be recognised as
 * outdated later.
 */
interface Answer {
  readonly wanted: string;
  readonly urls: GoalBankUrls | null;
  readonly results: readonly CarePlanSearchResult[];
  readonly hasFailed: boolean;
}

const log = logger.child('CarePlanItemSelection');

/** `answer` is null while a search runs. */
export function useCarePlanSearch(urls: GoalBankUrls | null) {
  const [text, setText] = useState('');
  const wanted = useDebouncedValue(text).trim();
  const [answer, setAnswer] = useState<Answer | null>(null);

  useEffect(() => {
    // An empty search stores nothing; an earlier answer stays in the state but no longer matches
    // the text.
    if (!wanted) return undefined;
    // Without addresses there is nothing to search in, so the search counts as failed at once
    // instead of waiting for ever.
    if (!urls) {
      setAnswer({ wanted, urls, results: [], hasFailed: true });
      return undefined;
    }
    // Cleared when the text or the addresses change or the screen goes away, so a slow search for
    // "na" can not replace the answer for "names".
    let isCurrent = true;
    void searchCarePlanLibrary(wanted, urls.domainUrl, urls.subDomainUrl)
      .then((results) => ({ results, hasFailed: false }))
      .catch((error: unknown) => {
        log.warn('searchCarePlanLibrary failed', { error });
        return { results: [], hasFailed: true };
      })
      .then((found) => {
        if (isCurrent) setAnswer({ wanted, urls, ...found });
      });
    return () => {
      isCurrent = false;
    };
  }, [wanted, urls]);

  // Compared with the text as typed, not with the debounced one. On typing "names c" after
  // "names", the old hits vanish at once instead of staying until the debounce ends.
  const isAnswered = answer?.wanted === text.trim() && answer.urls === urls;
  return { text, setText, isActive: text.trim() !== '', answer: isAnswered ? answer : null };
}
