// The answers that a clinician gives in the fields of a configured note, by text keys: the field's id, and under it the
// format of a retyped sentence and the details of chosen options.

export type NoteResponse = string | readonly string[];

export type NoteResponses = Readonly<Record<string, NoteResponse>>;

/** Holds the format sidecar of a retyped sentence, empty when it was retyped without formatting. */
export const fmtKey = (fieldId: string): string => `${fieldId}:fmt`;

export const detailKey = (fieldId: string, option: string): string => `${fieldId}:detail:${option}`;

/** The same map when there is nothing to change. */
export function setResponse(responses: NoteResponses, key: string, value?: NoteResponse): NoteResponses {
  if (value !== undefined) return { ...responses, [key]: value };
  if (!Object.hasOwn(responses, key)) return responses;
  const { [key]: _removed, ...others } = responses;
  return others;
}

export function responseList(entry: NoteResponse | undefined): string[] {
  const entries = typeof entry === 'string' ? [entry] : (entry ?? []);
  return entries.filter((text) => text.trim());
}

export function responseText(entry: NoteResponse | undefined): string {
  return typeof entry === 'string' ? entry.trim() : responseList(entry).join(', ');
}
