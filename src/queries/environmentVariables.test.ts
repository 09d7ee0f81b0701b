/*
 * Checks how settings are read from a definition, which carries a type and a default, and from an
 * optional stored value. The first test puts the same five names through the boolean, integer and
 * text readers, so each result list follows the order of `names`. The second checks the session
 * thresholds built from such settings.
 */
import { expect, it } from 'vitest';
import { setUpClinicalDb } from '../../tests/support/database/clinicalDb';
import {
  getEnvironmentVariableBool,
  getEnvironmentVariableInt,
  getEnvironmentVariableString,
  getSessionActivityThresholdSettings,
} from './environmentVariables';

const clinical = setUpClinicalDb();

/**
 * Without `stored` no value row is made, which leaves the readers only the default.
 */
async function define(name: string, type: string, defaultvalue: string | null, stored?: string) {
  await clinical.put('environmentvariabledefinition', { id: name, schemaname: name, type, defaultvalue });
  if (stored === undefined) return;
  await clinical.put('environmentvariablevalue', {
    id: `${name} value`,
    environmentvariabledefinitionid_id: name,
    value: stored,
  });
}

it('prefers the stored value to the default and reads each kind by its own rules', async () => {
  await define('stored', '100000002', 'no', 'yes');
  await define('empty', 'boolean', 'yes', '');
  await define('text', 'string', 'yes');
  await define('minutes', 'string', '15', '20.9');
  const names = ['stored', 'empty', 'text', 'minutes', 'missing'];
  // "text" holds "yes" too, but its type is string, so it gives null and not true.
  expect(await Promise.all(names.map((name) => getEnvironmentVariableBool(name)))).toEqual([
    true,
    false,
    null,
    null,
    null,
  ]);
  // The stored "20.9" wins over the default 15 and loses its fraction.
  expect(await Promise.all(names.map((name) => getEnvironmentVariableInt(name)))).toEqual([
    null,
    null,
    null,
    20,
    null,
  ]);
  expect(await Promise.all(names.map((name) => getEnvironmentVariableString(name)))).toEqual([
    'yes',
    null,
    'yes',
    '20.9',
    null,
  ]);
});

it('falls back to targets per hour and never asks for less than nothing', async () => {
  const name = (suffix: string) => `kvt_SessionActivity${suffix}`;
  // Definitions already in the database could supply thresholds that this test expects to be
  // absent.
  await clinical.rows(
    "DELETE FROM environmentvariabledefinition WHERE schemaname LIKE 'kvt_SessionActivity%'",
  );
  await define(name('MinimumTargetsPerHour'), 'string', '4');
  await define(name('MinimumProgramsAddressed'), 'string', '-2');
  await define(name('ElapsedMinutesBeforeEvaluation'), 'string', '0');
  // The minimum of -2 is raised to 0, and 0 elapsed minutes gives way to 60.
  expect(await getSessionActivityThresholdSettings()).toEqual({
    enabled: false,
    elapsedMinutesBeforeEvaluation: 60,
    minimumProgramsAddressed: 0,
    minimumSkillAcquisitionTargetsAddressed: 4,
    minimumBehaviorReductionObjectivesAddressed: 0,
  });
});
