// How many forms hold changes that nobody has saved. Some of them may lie in other tabs: whoever closes all screens at once
// asks first.
import { shellCollaborator } from './shellCollaborators';

let forms = 0;

/** Gives the function that ends it. */
export function holdUnsavedForm(): () => void {
  forms += 1;
  return () => {
    forms -= 1;
  };
}

export const hasUnsavedForms = (): boolean => forms > 0;

/** Also corrections of what was recorded, which wait on the screen of their target. */
export const hasUnsavedWork = (): boolean =>
  hasUnsavedForms() || Boolean(shellCollaborator('dataCollection')?.hasUnsavedCorrections());
