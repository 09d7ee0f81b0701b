/** The promise's value; the fallback when it rejects, or isn't there in time. */
export async function resolveWithinBudget<T>(promise: Promise<T>, budgetMs: number, fallback: T): Promise<T> {
  const value = promise.catch(() => fallback);
  if (budgetMs <= 0) return fallback;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const limit = new Promise<T>((resolve) => {
    timer = setTimeout(resolve, budgetMs, fallback);
  });
  try {
    return await Promise.race([value, limit]);
  } finally {
    clearTimeout(timer);
  }
}
