// How long the names of goals, targets and behaviours may be: a setting of the organisation.
import { useEffect, useState } from 'react';
import { getEnvironmentVariableInt } from '../../queries/environmentVariables';

export type NamedKind = 'goal' | 'target' | 'behavior';

const DEFAULT_LIMIT = 80;
const COMMON_VARIABLE = 'kvt_NameCharacterLimit';
const KIND_VARIABLES: Readonly<Record<NamedKind, string>> = {
  goal: 'kvt_GoalCharacterLimit',
  target: 'kvt_TargetCharacterLimit',
  behavior: 'kvt_BehaviorCharacterLimit',
};

export function useCharacterLimit(kind: NamedKind): number {
  const [limit, setLimit] = useState(DEFAULT_LIMIT);
  useEffect(() => {
    let current = true;
    void readLimit(kind).then((read) => {
      if (current) setLimit(read);
    });
    return () => {
      current = false;
    };
  }, [kind]);
  return limit;
}

/** Maximum length of a name input: a stored name that is already longer is never cut. */
export function maxLengthFor(limit: number, text: string): number {
  return Math.max(limit, text.length);
}

async function readLimit(kind: NamedKind): Promise<number> {
  try {
    for (const variable of [COMMON_VARIABLE, KIND_VARIABLES[kind]]) {
      const value = await getEnvironmentVariableInt(variable);
      if (value && value > 0) return value;
    }
  } catch {
    // The default serves as well; a name input must not fail over its limit.
  }
  return DEFAULT_LIMIT;
}
