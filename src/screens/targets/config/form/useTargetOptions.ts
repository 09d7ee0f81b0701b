// What the lists of a target's configuration offer. A list that can't be read stays empty; what is chosen is kept.
import { useCallback, useEffect, useState } from 'react';
import { logger } from '../../../../ground/logger/logger';
import {
  type ConceptOption,
  listFormsOfMeasure,
  listInterventionTechniques,
} from '../../../../queries/targets/targetConfigurationForm';
import {
  fetchEpisodeOfCareProvidersForTarget,
  type ProviderOption,
} from '../../../../queries/targets/targetProviders';

const log = logger.child('TargetConfigurationScreen');

/** `techniqueIds`: those that the form opens with. */
export function useMeasureOptions(techniqueIds: readonly string[], targetId?: string) {
  // State keeps the ids of the first render and ignores later ones. Otherwise each technique
  // ticked in the form would make a new load function and read the list again.
  const [chosenIds] = useState(techniqueIds);
  return {
    formsOfMeasure: useOptions<ConceptOption>(listFormsOfMeasure),
    techniques: useOptions(
      useCallback(() => listInterventionTechniques(chosenIds, targetId), [chosenIds, targetId]),
    ),
  };
}

export type MeasureOptions = ReturnType<typeof useMeasureOptions>;

export function useProviderOptions(targetId: string) {
  // The count is never shown. Raising it gives load a new identity, and that makes useOptions run
  // its effect again.
  const [retries, setRetries] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a retry reads again
  const load = useCallback(() => fetchEpisodeOfCareProvidersForTarget(targetId), [targetId, retries]);
  return {
    providers: useOptions<ProviderOption>(load),
    retry: () => setRetries((count) => count + 1),
  };
}

/**
 * load must keep its identity between renders, through useCallback or as a function of a module.
 * One made inline would start a new read after each render that stores a result.
 */
function useOptions<Option>(load: () => Promise<Option[]>): readonly Option[] {
  const [options, setOptions] = useState<readonly Option[]>([]);
  useEffect(() => {
    let isCurrent = true;
    load().then(
      (read) => {
        // An answer that comes after load has changed or the component is gone is dropped, so a
        // slow old read can't overwrite a newer one.
        if (isCurrent) setOptions(read);
      },
      (error: unknown) => log.warn('Failed to load the options of a target', error),
    );
    return () => {
      isCurrent = false;
    };
  }, [load]);
  // Empty until the first read succeeds. A later read that fails leaves the earlier list in place.
  return options;
}
