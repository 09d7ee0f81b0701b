import { ask } from './ask';
import { hasUnsavedWork } from './unsavedForms';

/** True when nothing unsaved stands in a form, and when the person gives it up. `act` names what would take it along. */
export async function mayLoseForms(act: 'Reload' | 'Restart'): Promise<boolean> {
  if (!hasUnsavedWork()) return true;
  return ask(
    `${act} without saving?`,
    'Changes that have not been saved will be lost.',
    [
      { text: 'Cancel', style: 'cancel', answer: false },
      { text: act, style: 'destructive', answer: true },
    ],
    { overLock: true },
  );
}
