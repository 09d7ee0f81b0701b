// The clinical database for a test file: open from its first test to its last. A test that changes rows which others
// read calls `reset`.
//
//   const clinical = setUpClinicalDb();
//   it('…', async () => expect(await getStudentById(clinical.id('mia'))).toMatchObject({ firstName: 'Mia' }));
import { afterAll, beforeAll } from 'vitest';
import { type ClinicalDb, type ClinicalDbOptions, openClinicalDb } from './openClinicalDb';

export function setUpClinicalDb(options?: ClinicalDbOptions): ClinicalDb {
  let opened: ClinicalDb | undefined;
  beforeAll(async () => {
    opened = await openClinicalDb(options);
  });
  afterAll(() => opened?.close());
  return new Proxy({} as ClinicalDb, {
    get(_target, name: keyof ClinicalDb) {
      if (!opened) throw new Error('The clinical database opens when the first test starts');
      return opened[name];
    },
  });
}
