import type { UserGoal } from '../../../queries/carePlan/goalBank';

export interface GoalGroup {
  /** A group without a caption holds the whole list. */
  readonly caption?: 'Just added' | 'All goals';
  readonly goals: readonly UserGoal[];
}

/** `justAdded` holds concept ids, newest first. */
export function groupGoals(goals: readonly UserGoal[], justAdded: readonly string[]): readonly GoalGroup[] {
  const added = justAdded.flatMap((id) => goals.find(({ conceptId }) => conceptId === id) ?? []);
  if (added.length === 0) return [{ goals }];
  const others = goals.filter((goal) => !added.includes(goal));
  return [
    { caption: 'Just added', goals: added },
    { caption: 'All goals', goals: others },
  ];
}
