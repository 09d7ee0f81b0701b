/*
 * Pins how a service type or an encounter class becomes a kind of note, and that a service type
 * outweighs the class when both are given. The assessment row runs against the unmocked flag, so
 * it passes only while that flag is on.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { getTemplateType } from './noteTemplateType';

afterEach(() => {
  vi.restoreAllMocks();
});

test.each([
  ['supervision', 862590002, 'directTreatment'],
  ['supervision', 'DirectTreatment', 'directTreatment'],
  ['groupBehaviorTreatment', null, 'directTreatment'],
  ['3', null, 'familyTraining'],
  ['constructor', null, 'noTemplate'],
  [null, '862590001.0', 'assessment'],
] as const)('the class %s with the service type %s gets the note %s', (encounterClass, serviceType, type) => {
  expect(getTemplateType(encounterClass, serviceType)).toBe(type);
});

test('assessments lose their note with its flag, and unknown services fail', () => {
  // Turns every flag off, for the class route and the service route alike.
  vi.spyOn(featureFlagService, 'isEnabled').mockReturnValue(false);
  expect([getTemplateType('4', null), getTemplateType(null, 'InitialAssessment')]).toEqual([
    'noTemplate',
    'noTemplate',
  ]);
  expect(() => getTemplateType(null, 5)).toThrow('Unhandled ProductServiceType: 5');
});
