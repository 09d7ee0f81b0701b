// The features as this device has them, compared with the server where it said something, and filtered.
import { useState } from 'react';
import { useFeatureFlagRevision } from '../../../components/hooks/useFeatureFlagRevision';
import {
  FEATURE_FLAG_CATALOGUE,
  type FeatureFlagCatalogueEntry,
} from '../../../ground/flags/featureFlagCatalogue';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { useAuthStore } from '../../../stores/auth/useAuthStore';
import {
  customersSeeNote,
  hasServerValues,
  isServerControlledFlag,
  serverValueLine,
} from './serverComparison';

export type FeatureFilter = 'all' | 'inBrevan30' | 'differs';

/**
 * A catalogue entry with its state on this device. Both texts are null when the server gave
 * nothing to compare with.
 */
export interface FeatureToggle extends FeatureFlagCatalogueEntry {
  readonly isOn: boolean;
  readonly serverLine: string | null;
  readonly customersSee: string | null;
}

export function useFeatureToggles() {
  // The result is not used; the call is there so that a change of flags renders the hook again and
  // getAll below is read anew.
  useFeatureFlagRevision();
  const email = useAuthStore((state) => state.userEmail);
  // Taken once on mount, so the server side of the comparison stays put while the switches are
  // being used.
  const [details] = useState(() => featureFlagService.getServerDetails());
  const [filter, setFilter] = useState<FeatureFilter>('all');
  /** Keeps a flag in view that was just made to agree. */
  const [differedBefore, setDifferedBefore] = useState<readonly string[]>([]);

  const values = featureFlagService.getAll();
  const isComparable = hasServerValues(details);
  const toggles = FEATURE_FLAG_CATALOGUE.map((entry): FeatureToggle => {
    const { flag } = entry;
    // A flag the service has no value for counts as off.
    const isOn = values[flag] ?? false;
    const appDefault = featureFlagService.getAppDefault(flag);
    return {
      ...entry,
      isOn,
      serverLine: isComparable ? serverValueLine(flag, details, appDefault, email) : null,
      customersSee: isComparable ? customersSeeNote(flag, isOn, details, appDefault) : null,
    };
  });
  // customersSee doubles as the test for a difference. Without server values it is null
  // throughout, so nothing differs.
  const differing = toggles.filter(({ customersSee }) => customersSee !== null);
  // Under "differs" a flag is also listed if it differed when a filter was last chosen. If A and B
  // differ and A is switched to match, the count drops from 2 to 1 but A keeps its row, so a slip
  // can be undone on the spot.
  const isListed = ({ flag, customersSee }: FeatureToggle) => {
    if (filter === 'all') return true;
    if (filter === 'inBrevan30') return isServerControlledFlag(flag);
    return customersSee !== null || differedBefore.includes(flag);
  };
  return {
    toggles,
    listed: toggles.filter(isListed),
    isComparable,
    filter,
    onCount: toggles.filter(({ isOn }) => isOn).length,
    serverCount: toggles.filter(({ flag }) => isServerControlledFlag(flag)).length,
    differingCount: differing.length,
    // Notes the flags that differ at this moment and replaces the earlier note, so flags that have
    // come to agree since then drop out with the next choice.
    selectFilter: (next: FeatureFilter) => {
      setDifferedBefore(differing.map(({ flag }) => flag));
      setFilter(next);
    },
  };
}
