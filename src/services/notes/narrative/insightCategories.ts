// How the insights of a session are grouped and named on the note screens, and which fields of a configured note draw on
// them.
import { SESSION_DATA_ITEMS } from '../../../config/sessionCodes';
import { isDataField } from '../fields/noteFields';
import type { InsightCategory } from '../insights/CategorizedInsight';
import type { ConfiguredField } from '../template/configuredNoteTemplate';

/** In the order in which they are shown. */
export const INSIGHT_CATEGORIES: readonly InsightCategory[] = [
  'improving',
  'regressing',
  'incomplete',
  'problemBehavior',
];

export const SCORE_INSIGHT_CATEGORIES: readonly InsightCategory[] = ['improving', 'regressing'];

export const INSIGHT_CATEGORY_LABELS: Readonly<Record<InsightCategory, string>> = {
  improving: 'Improving Scores',
  regressing: 'Regressing Scores',
  incomplete: 'Incomplete Scores',
  problemBehavior: 'Problem Behaviors',
};

const SKILL_CATEGORIES: readonly InsightCategory[] = ['improving', 'regressing', 'incomplete'];

export const INSIGHT_CATEGORIES_BY_DATA_ITEM: Readonly<Partial<Record<number, readonly InsightCategory[]>>> =
  {
    [SESSION_DATA_ITEMS.skillTargetCount]: SKILL_CATEGORIES,
    [SESSION_DATA_ITEMS.skillAreas]: SKILL_CATEGORIES,
    [SESSION_DATA_ITEMS.problemBehaviors]: ['problemBehavior'],
  };

type DataField = Pick<ConfiguredField, 'type' | 'dataParts'>;

export const fieldPrintsSessionInsights = (field: DataField): boolean =>
  isDataField(field) && (field.dataParts?.includes(SESSION_DATA_ITEMS.sessionInsights) ?? false);

export const fieldUsesInsights = (field: DataField): boolean =>
  fieldPrintsSessionInsights(field) ||
  (field.dataParts ?? []).some((code) => INSIGHT_CATEGORIES_BY_DATA_ITEM[code] !== undefined);
