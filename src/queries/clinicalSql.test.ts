import { expect, it } from 'vitest';
import { setUpClinicalDb } from '../../tests/support/clinicalDb';
import { TARGET_CONFIG_SQL } from './clinicalSql';

const clinical = setUpClinicalDb();
it('x', async () => {
  const start = Date.now();
  console.log(
    await clinical.rows(
      `SELECT g.msemr_name, ${TARGET_CONFIG_SQL.fields} FROM msemr_goal g WHERE g.id = ?`,
      clinical.id('mia-steps'),
    ),
  );
  await clinical.reset();
  console.log(Date.now() - start);
});
