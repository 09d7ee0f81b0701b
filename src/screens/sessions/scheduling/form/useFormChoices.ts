// The lists of learners, services and locations that fit what is chosen so far.
import { useCallback, useState } from 'react';
import { useOnSyncLanded } from '../../../../components/hooks/useOnSyncLanded';
import { BREADCRUMB_ONLY } from '../../../../ground/logger/logRecord';
import { countPractitionerLearnerChain, getLearnersByDate } from '../../../../queries/learners/learners';
import { getLocationsByLearner } from '../../../../queries/learners/locations';
import { getServicesByLearnerAndDate } from '../../../../queries/learners/services';
import { IN_FLIGHT_SYNC_STATUSES } from '../../../../services/sync/scheduler/SyncStatus';
import { syncService } from '../../../../services/sync/syncService';
import { formatDateKey } from '../../../../shared/time/calendarDates';
import type { FormLearner, FormLocation, ServicePickerItem } from './formItems';
import { log } from './formLog';
import type { FormValues } from './formValues';
import { type FilledList, useFormList } from './useFormList';

export interface FormChoices {
  readonly learners: FilledList<FormLearner>;
  readonly services: FilledList<ServicePickerItem>;
  readonly locations: FilledList<FormLocation>;
  /** Loads all three again. */
  readonly reload: () => void;
}

export function useFormChoices(
  { date, learner }: FormValues,
  userId: string | null,
  isPrefilling: boolean,
): FormChoices {
  // Part of each question below, so that raising it makes the lists load again although day,
  // learner and user are the same.
  const [reloads, setReloads] = useState(0);
  const day = date ? formatDateKey(date) : '';
  const episodeOfCareId = learner?.episodeOfCareId ?? '';
  const learnerId = learner?.id ?? '';
  // Builds a list's question, or null as long as one of its inputs is empty. With user 'u1' and no
  // reloads, asked('e1', 'd1') gives 'e1|d1|u1|0', while asked('', 'd1') gives null.
  const asked = (...inputs: string[]) =>
    inputs.every(Boolean) ? [...inputs, userId, reloads].join('|') : null;

  const learners = useFormList<FormLearner>({
    name: 'learners',
    log,
    question: asked(day),
    // Not held during the pre-fill, which brings services and locations but no learners.
    load: async () => {
      const found = await getLearnersByDate(day, userId ?? '');
      // Not awaited, so that the empty list appears without waiting for counts that only the log
      // needs.
      if (found.length === 0 && userId) void reportEmptyLearnerList(userId);
      return found;
    },
  });
  // The pre-fill sets learner and day, which changes this question, and hands over the list
  // itself. The hold keeps that list from being loaded over, and its end doesn't change the
  // question.
  const services = useFormList<ServicePickerItem>({
    name: 'services',
    log,
    question: asked(episodeOfCareId, day),
    load: () => getServicesByLearnerAndDate(episodeOfCareId, day, userId),
    isHeld: isPrefilling,
  });
  const locations = useFormList<FormLocation>({
    name: 'locations',
    log,
    question: asked(learnerId),
    load: () => getLocationsByLearner(learnerId),
    isHeld: isPrefilling,
  });
  const reload = useCallback(() => setReloads((count) => count + 1), []);
  // What is missing may just have come. Lists that offer something stand still under the hand.
  const lists = [day && learners, episodeOfCareId && services, learnerId && locations];
  // A list with nothing to ask yet is a falsy value here and is passed over. One that failed has
  // no items either, so it gets another try.
  useOnSyncLanded(() => {
    if (lists.some((list) => list && !list.isLoading && list.items.length === 0)) reload();
  });
  return { learners, services, locations, reload };
}

/** Tells why a clinician has nobody to schedule: no assignments on that day, or data that this device lacks. */
async function reportEmptyLearnerList(userId: string): Promise<void> {
  try {
    const { participations, reachable } = await countPractitionerLearnerChain(userId);
    const incomplete = syncService.getIncompleteTableCount();
    const status = syncService.getStatus();
    // Two participations with no reachable learner show a gap in the data; two with three learners
    // and no incomplete table only mean that nobody is assigned on that day.
    const lacksData = (participations > 0 && reachable === 0) || incomplete > 0;
    // A sync that is still under way may yet bring what is missing.
    const isFault = lacksData && !IN_FLIGHT_SYNC_STATUSES.includes(status);
    log.warn(
      `empty learner picker — ${participations} care-team participation(s), ${reachable} assigned learner(s) ` +
        `on any date, ${incomplete} table(s) incomplete, sync ${status}`,
      isFault ? {} : BREADCRUMB_ONLY,
    );
  } catch (error) {
    // Nobody awaits this function, so a rejection would go unhandled.
    log.debug('empty learner picker: the assignments could not be counted', error);
  }
}
