// How a text input tells the scroll area around it where the caret is.
import { createContext } from 'react';
import type { TextInput } from 'react-native';

export interface CaretHandle {
  readonly setNode: (node: TextInput | null) => void;
  readonly onFocus: () => void;
  readonly onBlur: () => void;
  readonly onChangeText: () => void;
  readonly onSelectionChange: () => void;
  readonly onContentSizeChange: () => void;
}

/** Called on every render of an input; the handle stays the same for the same id. */
export type RegisterCaretInput = (
  id: string,
  textLength: number | undefined,
  caretLineHeight: number | undefined,
) => CaretHandle | undefined;

export const CaretRegistrationContext = createContext<RegisterCaretInput | null>(null);
