// The lists of learners, services and locations that fit what is chosen so far.
import { useCallback, useState } from 'react';
import { databaseService } from '../../../../database/databaseService';
import { getLearnersByDate } from '../../../../queries/learners/learners';
import { formatDateKey } from '../../../../shared/time/calendarDates';
import type { FormLearner, FormLocation, ServicePickerItem } from './formItems';
import { log } from './formLog';
import type { FormValues } from './formValues';
import { reportEmptyLearnerList } from './reportEmptyLearnerList';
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
  const [reloads, setReloads] = useState(0);
  const day = date ? formatDateKey(date) : '';
  const episodeOfCareId = learner?.episodeOfCareId ?? '';
  const learnerId = learner?.id ?? '';
  const asked = (...inputs: string[]) =>
    inputs.every(Boolean) ? [...inputs, userId, reloads].join('|') : null;

  const learners = useFormList<FormLearner>({
    name: 'learners',
    log,
    question: asked(day),
    load: async () => {
      const found = await getLearnersByDate(day, userId ?? '');
      if (found.length === 0 && userId) void reportEmptyLearnerList(userId);
      return found;
    },
  });
  const services = useFormList<ServicePickerItem>({
    name: 'services',
    log,
    question: asked(episodeOfCareId, day),
    load: () => databaseService.getServicesByLearnerAndDate(episodeOfCareId, day, userId),
    isHeld: isPrefilling,
  });
  const locations = useFormList<FormLocation>({
    name: 'locations',
    log,
    question: asked(learnerId),
    load: () => databaseService.getLocationsByLearner(learnerId),
    isHeld: isPrefilling,
  });
  const reload = useCallback(() => setReloads((count) => count + 1), []);
  return { learners, services, locations, reload };
}
