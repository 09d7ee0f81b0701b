/*
 * Holds the lists and maps that syncedTables derives from TABLES against the clinical schema and
 * against one another. Pull places, push tiers and parent links have to agree, and a new or
 * renamed table that breaks the agreement fails here by name or by place. The remaining cases fix
 * the answers of the small predicates that decide on etags and on retries.
 */
import { expect, it } from 'vitest';
import { DEFAULT_ETAG_VERSION } from '../../config/constants';
import { CLINICAL_TABLES } from './clinicalSchema';
import { entitySetNameOf, NAV_PROPERTY_BINDINGS } from './navPropertyBindings';
import { hasServerEtag } from './pushColumns';
import { TABLES } from './schema/TABLES';
import {
  dependentTablesOf,
  isParkedRetryWithheld,
  PUSH_PARENT_TABLES,
  PUSH_TABLE_PRIORITY,
  SYNCED_TABLES,
} from './syncedTables';

it('pulls every mirrored table but the two that stay here, each at a place of its own', () => {
  const mirrored = CLINICAL_TABLES.map((table) => table.name);
  // Sorted places must read 1, 2, 3 and so on: places 1, 2, 2 fail against 1, 2, 3, and so does a
  // gap. The comparator is needed because the default sort compares as text and puts 10 before 2.
  expect(TABLES.flatMap(({ pull }) => pull?.place ?? []).sort((a, b) => a - b)).toEqual(
    SYNCED_TABLES.map((_, index) => index + 1),
  );
  expect(mirrored.filter((table) => !SYNCED_TABLES.includes(table)).sort()).toEqual([
    'kvt_attestation',
    'msemr_timing',
  ]);
});

it('pushes parents before their children', () => {
  // The loop below walks only the parents map, so a table with a tier but no parents entry would
  // go unchecked without this comparison.
  expect(Object.keys(PUSH_PARENT_TABLES).sort()).toEqual(Object.keys(PUSH_TABLE_PRIORITY).sort());
  for (const [table, parents] of Object.entries(PUSH_PARENT_TABLES)) {
    for (const parent of parents) {
      // Strictly less: a parent in the same tier as its child fails too.
      expect(PUSH_TABLE_PRIORITY[parent], `${parent} before ${table}`).toBeLessThan(
        PUSH_TABLE_PRIORITY[table] ?? 0,
      );
    }
  }
});

it.each([
  ['msemr_observation', ['msemr_observationcomponent', 'kvt_goaltargetobservation']],
  [
    'msemr_encounter',
    [
      'kvt_encounterassignment',
      'msemr_observation',
      'kvt_attestation',
      'msemr_observationcomponent',
      'kvt_goaltargetobservation',
    ],
  ],
  ['contact', []],
])('knows what depends on %s', (table, dependents) => {
  // Spreading the set keeps the order of insertion, so this also fixes the order in which the walk
  // finds the tables.
  expect([...dependentTablesOf([table])]).toEqual(dependents);
});

it('names entity sets and refers only to tables that exist', () => {
  expect(entitySetNameOf('msemr_careplanactivity')).toBe('msemr_careplanactivities');
  const referred = Object.values(NAV_PROPERTY_BINDINGS).flatMap((bindings) => Object.values(bindings));
  const mirrored = CLINICAL_TABLES.map((table) => table.name);
  expect(referred.filter(({ table }) => !mirrored.includes(table))).toEqual([]);
});

it.each([
  [DEFAULT_ETAG_VERSION, false],
  ['', false],
  [null, false],
  ['*', true],
  ['W/"a"', true],
  ['123', true],
])('reads from the version %j whether the server has the row', (version, expected) => {
  // A version need not look like an etag to count: '*' and '123' do as well.
  expect(hasServerEtag(version)).toBe(expected);
});

it('withholds only updates of session data', () => {
  // The second case changes only the operation and the third only the table, so each condition is
  // tested by itself.
  expect(isParkedRetryWithheld('msemr_observation', 'update')).toBe(true);
  expect(isParkedRetryWithheld('msemr_observation', 'insert')).toBe(false);
  expect(isParkedRetryWithheld('msemr_goal', 'update')).toBe(false);
});
