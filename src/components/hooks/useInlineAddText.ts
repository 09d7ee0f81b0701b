// What an inline add row holds: nothing while it is closed, and the text that is typed once it is open.
import { useState } from 'react';

export function useInlineAddText() {
  const [isActive, setIsActive] = useState(false);
  const [text, setText] = useState('');
  return {
    /** What the text names. */
    name: text.trim(),
    close: () => {
      setIsActive(false);
      setText('');
    },
    /** With a text that could not be added, unless another one is being typed by now. */
    reopen: (unadded: string) => {
      setIsActive(true);
      setText((typed) => typed || unadded);
    },
    /** For the row, which also needs to know what submitting does. */
    row: { isActive, text, onOpen: () => setIsActive(true), onChangeText: setText },
  };
}
