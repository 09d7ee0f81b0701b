import { useState } from 'react';

export type ExpandedField = ReturnType<typeof useExpandedField>;

/** Which of the form's pickers is open; there is one at most. */
export function useExpandedField() {
  const [expanded, setExpanded] = useState<string | null>(null);
  const toggle = (key: string) => setExpanded((current) => (current === key ? null : key));
  return {
    /** The properties of a field with a picker. */
    of: (key: string) => ({ isExpanded: expanded === key, onToggle: () => toggle(key) }),
    collapse: (key: string) => setExpanded((current) => (current === key ? null : current)),
  };
}
