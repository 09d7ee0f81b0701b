// Touch ID needs the operating system's own prompt, which this framework has no way to show.

import type { SystemPreferences } from '../types';

export const systemPreferences: SystemPreferences = {
  canPromptTouchID: () => false,
  promptTouchID: async () => {
    throw new Error('Touch ID is not available');
  },
};
