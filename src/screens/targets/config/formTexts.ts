export const DISCARD_QUESTION = 'You have unsaved changes. Are you sure you want to discard them?';
export const SAVE_FAILED = 'Failed to save configuration. Please try again.';
