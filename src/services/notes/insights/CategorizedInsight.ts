// How a target or a behaviour fared in a session, as the session note shows it.
import type { GoalStatus } from '../../../shared/targets/goalStatus';

export type InsightCategory = 'improving' | 'regressing' | 'incomplete' | 'problemBehavior';

export interface CategorizedInsight {
  readonly id: string;
  readonly name: string;
  readonly category: InsightCategory;
  /** As it is shown: "80%". */
  readonly scoreString: string;
  /** The phase of a skill target; "active" for every phase in which it is taught. */
  readonly targetStatus: GoalStatus | 'active' | 'behavior';
  /** The skill area. */
  readonly subdomain?: string;
}
