/** What the form rows with a picker of their own have in common. The form decides which one is open. */
export interface InlinePickerProps {
  readonly label: string;
  readonly isExpanded: boolean;
  readonly onToggle: () => void;
  readonly disabled?: boolean;
}

/** Shown while nothing is chosen. */
export const SELECT_LABEL = 'Select';
