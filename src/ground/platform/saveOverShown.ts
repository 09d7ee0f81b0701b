import { ChangedMeanwhileError } from '../../shared/edits/mergeEdit';
import { ask } from './ask';

const SHOWN_LENGTH = 120;

/**
 * Saves a text over the one that it was made from. Where somebody else's text has taken that place, the person chooses.
 * `save` gets the text that may be replaced. False when they go on editing: nothing was written.
 */
export async function saveOverShown(
  /** As in "Replace Comment?". */
  what: string,
  shown: string,
  save: (replaceable: string) => Promise<unknown>,
): Promise<boolean> {
  for (let replaceable = shown; ; ) {
    try {
      await save(replaceable);
      return true;
    } catch (error) {
      if (!(error instanceof ChangedMeanwhileError)) throw error;
      if (!(await askToReplace(what, error.stored))) return false;
      replaceable = error.stored;
    }
  }
}

/** Texts that somebody else wrote and that may be replaced, by the name of their field. */
export type ReplaceableTexts = Readonly<Record<string, string>>;

/** As `saveOverShown`, for a form with several texts. `labels` tells the person which text a question is about. */
export async function saveFormOverShown(
  labels: Readonly<Record<string, string>>,
  save: (replaceable: ReplaceableTexts) => Promise<unknown>,
): Promise<boolean> {
  for (let replaceable: ReplaceableTexts = {}; ; ) {
    try {
      await save(replaceable);
      return true;
    } catch (error) {
      if (!(error instanceof ChangedMeanwhileError)) throw error;
      const { field, stored } = error;
      if (!(await askToReplace(labels[field] ?? 'Text', stored))) return false;
      replaceable = { ...replaceable, [field]: stored };
    }
  }
}

export function askToReplace(what: string, stored: string): Promise<boolean> {
  const text = stored.replace(/\s+/g, ' ').trim();
  const start = text.length > SHOWN_LENGTH ? `${text.slice(0, SHOWN_LENGTH).trimEnd()}…` : text;
  const now = text ? `It begins with “${start}”` : 'It is empty now.';
  return ask(
    `Replace ${what}?`,
    `The ${what.toLowerCase()} was changed in the meantime. ${now}\n\n` +
      (text ? 'If you replace it, that text will be lost.' : ''),
    [
      { text: 'Keep Editing', answer: false, style: 'cancel' },
      { text: 'Replace', answer: true, style: 'destructive' },
    ],
  );
}
