// How many forms hold changes that nobody has saved. Some of them may lie in other tabs: whoever closes all screens at once
// asks first.

let forms = 0;

/** Gives the function that ends it. */
export function holdUnsavedForm(): () => void {
  forms += 1;
  return () => {
    forms -= 1;
  };
}

export const hasUnsavedForms = (): boolean => forms > 0;
