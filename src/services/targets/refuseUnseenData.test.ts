/*
 * Checks that data arriving with the fetch stop a removal the first time and no longer the second.
 */
import { expect, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { OBSERVATION_CODE_IDS } from '../../config/clinicalIds';
import { syncService } from '../sync/syncService';
import { refuseUnseenData } from './refuseUnseenData';

const clinical = setUpClinicalDb();

it('holds up the removal of a target once, when data come in that nobody has seen', async () => {
  const targetId = clinical.id('mia-future');
  // The first sync brings nothing, so the call resolves.
  const sync = vi.spyOn(syncService, 'sync').mockResolvedValue();
  await refuseUnseenData(targetId);
  // From here a sync stores an observation, which the check after the fetch then finds.
  sync.mockImplementation(() =>
    clinical.put('msemr_observation', {
      id: 'of a technician',
      kvt_target_id: targetId,
      msemr_code_id: OBSERVATION_CODE_IDS.Count,
      msemr_valuetypequantityvalue: 2,
      msemr_effectivetypedatetime: '2030-01-01T10:00:00Z',
      statecode: 'Active',
    }),
  );
  await expect(refuseUnseenData(targetId)).rejects.toThrow('came only now');
  // The data are there before the fetch now, so the first check returns.
  await refuseUnseenData(targetId);
});
