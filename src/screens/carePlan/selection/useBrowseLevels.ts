// The libraries of skills and behaviours level by level, from the root down to where the clinician has gone.
import { useCallback, useState } from 'react';
import { Alert } from 'react-native';
import { useReloadableQuery } from '../../../components/hooks/useReloadableQuery';
import { CODE_SYSTEM_URLS } from '../../../config/codeSystems';
import { logger } from '../../../ground/logger/logger';
import { listCodeSystemConcepts, listSubDomains } from '../../../queries/codeSystems';
import { resolveGoalBankUrls } from '../../../queries/learners/authorizations';
import { useNewestRun } from '../useNewestRun';

export interface BrowseItem {
  /** Of a code system concept. */
  readonly id: string;
  readonly name: string;
  /**
   * Decides what a press does: open the level below on this screen, or leave for the list of goals
   * or of behaviours.
   */
  readonly action: 'drill-domain' | 'navigate-goals' | 'navigate-behaviors';
}

export interface BrowseSection {
  readonly label: string;
  readonly items: readonly BrowseItem[];
}

/**
 * The title of a level below the root is the name of its domain, and it is used as such when goals
 * are opened from there.
 */
export interface BrowseLevel {
  readonly title: string;
  readonly sections: readonly BrowseSection[];
}

/**
 * Null in the hook's state until a root was read; a search made before then is answered as failed.
 */
export interface GoalBankUrls {
  readonly domainUrl: string;
  readonly subDomainUrl: string;
}

export const ROOT_TITLE = 'Add Target or Behavior';

/**
 * The name also labels the logger, so a failed root read and a failed drill are logged under one
 * heading.
 */
const FAILURE = { name: 'CarePlanItemSelection', message: 'Failed to load root concepts' };
const log = logger.child(FAILURE.name);

export function useBrowseLevels(learnerId: string, episodeOfCareId: string | undefined) {
  // A stack with the root first and the level on screen last. It is empty before the first
  // successful read.
  const [levels, setLevels] = useState<readonly BrowseLevel[]>([]);
  /** The goal bank that applies to the learner today: the care plan shows nothing of any other. */
  const [bankUrls, setBankUrls] = useState<GoalBankUrls | null>(null);
  const [isDrilling, setIsDrilling] = useState(false);
  // Shared by the root read and the drill, so whichever started last wins, and a slow earlier read
  // can not overwrite the newer level.
  const startRun = useNewestRun();

  const loadRoot = useCallback(async () => {
    const isNewest = startRun();
    // The sections can not be read side by side with this, since the domains are listed by the
    // address it returns.
    const urls = await resolveGoalBankUrls({ learnerId, episodeOfCareId });
    const sections = await readRootSections(urls.domainUrl);
    // Nothing is stored until both reads have succeeded and the run is still the newest, so
    // addresses and levels always come from the same read. Storing the root drops any deeper
    // levels.
    if (!isNewest()) return;
    setBankUrls(urls);
    setLevels([{ title: ROOT_TITLE, sections }]);
  }, [learnerId, episodeOfCareId, startRun]);
  const { isLoading, readAgain } = useReloadableQuery(loadRoot, { failure: FAILURE });

  /** Opens a domain below the level on screen, or below the root. */
  const drill = async (domain: { readonly id: string; readonly name: string }, fromRoot = false) => {
    // The run is claimed before the read starts. If the read fails, the levels stay untouched and
    // the clinician remains where they were, with an alert.
    const isNewest = startRun();
    setIsDrilling(true);
    try {
      const level = await readDomainLevel(domain);
      // A domain found by search replaces the path below the root: from root and Communication,
      // opening Daily Living gives root and Daily Living, so back leads to the root and not to
      // Communication. The updater form works on the levels as they are when the read ends.
      if (isNewest()) setLevels((current) => [...(fromRoot ? current.slice(0, 1) : current), level]);
    } catch (error) {
      log.warn('Failed to load the sub-domains', { error });
      Alert.alert('Error', `Could not open ${domain.name}. Please try again.`);
    } finally {
      setIsDrilling(false);
    }
  };
  /** False at the root. */
  const goUp = (): boolean => {
    // Also covers the time before the root was read, when there are no levels; the caller then
    // leaves the screen.
    if (levels.length <= 1) return false;
    setLevels(levels.slice(0, -1));
    return true;
  };
  /** There is no level until the root was read. */
  return { level: levels.at(-1), bankUrls, isLoading, isDrilling, readAgain, drill, goUp };
}

/** In the order in which the sections' first items stand in the alphabet. */
async function readRootSections(domainUrl: string): Promise<readonly BrowseSection[]> {
  // The two lists do not depend on each other and are read together. If either fails, the whole
  // root fails; half a root is not shown.
  const [domains, categories] = await Promise.all([
    listCodeSystemConcepts(domainUrl),
    listCodeSystemConcepts(CODE_SYSTEM_URLS.ABA_BEHAVIORS),
  ]);
  // Domains have a level below them, whereas behaviour categories lead straight to their list.
  const sections: readonly BrowseSection[] = [
    { label: 'Skill Acquisition', items: browseItems(domains, 'drill-domain') },
    { label: 'Behavior Reduction', items: browseItems(categories, 'navigate-behaviors') },
  ];
  // Items are sorted first, since the sections are compared by their first items. Empty sections
  // are dropped before that, so the fallback to an empty name only satisfies the type checker.
  // With "Communication" and "Safety" as first items, Skill Acquisition comes first.
  return sections
    .map(({ label, items }) => ({
      label,
      items: items.toSorted((first, second) => first.name.localeCompare(second.name)),
    }))
    .filter(({ items }) => items.length > 0)
    .sort((first, second) => (first.items[0]?.name ?? '').localeCompare(second.items[0]?.name ?? ''));
}

async function readDomainLevel({ id, name }: { readonly id: string; readonly name: string }) {
  // A domain without sub-domains still becomes a level, but one without sections, so no heading
  // stands over an empty list.
  const items = browseItems(await listSubDomains(id), 'navigate-goals');
  return { title: name, sections: items.length > 0 ? [{ label: name, items }] : [] };
}

const browseItems = (
  concepts: readonly { readonly id: string; readonly display: string }[],
  action: BrowseItem['action'],
): readonly BrowseItem[] => concepts.map(({ id, display }) => ({ id, name: display, action }));
