// Numbers of the loads that were begun last: an answer that belongs to an earlier one writes nothing.

export const loadGenerations = { list: 0, target: 0, taSettings: 0 };

/** Begins a load; gives whether it is still the last one. */
export function beginLoad(kind: keyof typeof loadGenerations): () => boolean {
  loadGenerations[kind] += 1;
  const generation = loadGenerations[kind];
  return () => loadGenerations[kind] === generation;
}
