// Lets the note tab show something of its own beneath the input of every configured field.
import { createContext, type ReactNode } from 'react';
import type { ConfiguredField } from '../template/configuredNoteTemplate';

/** Gets the field and the name under which it is shown. */
export type FieldDetailsRenderer = (field: ConfiguredField, name: string) => ReactNode;

export const FieldDetailsContext = createContext<FieldDetailsRenderer | null>(null);
