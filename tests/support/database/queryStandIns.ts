// What the queries of a test get: nobody is signed in, no data are missing, and nothing is sent. What a query needs an answer
// from is the real service, loaded by the first test that asks for it.
import type { QueryParts } from '../../../src/queries/queryParts';

export const queryStandIns: QueryParts = {
  signedInUserId: () => null,
  recordedDataStart: () => new Date(0),
  pushAfterMutation: () => undefined,
  notifyDataPointChanged: () => undefined,
  scoreTargets: async (...call) =>
    (await import('../../../src/services/observations/scoreTargets')).scoreTargets(...call),
  describeStepRuleById: async (...call) =>
    (await import('../../../src/services/targets/steps/stepRuleStorage')).describeStepRuleById(...call),
  copyPhaseRules: async (...call) =>
    (await import('../../../src/services/targets/phases/phaseRuleStorage')).copyPhaseChangeCriteria(...call),
};
