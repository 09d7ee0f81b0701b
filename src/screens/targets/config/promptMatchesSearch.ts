/**
 * Tells whether a text occurs in a level's name or description, ignoring case; an empty text
 * matches every level.
 */
interface SearchedPromptLevel {
  readonly name: string;
  readonly description?: string | null;
}

export function promptMatchesSearch({ name, description }: SearchedPromptLevel, text: string): boolean {
  const wanted = text.toLowerCase();
  return [name, description ?? ''].some((value) => value.toLowerCase().includes(wanted));
}
