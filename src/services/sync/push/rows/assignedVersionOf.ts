import { isUsableEtag, normalizeEtag } from '../../../../shared/ids/entityTags';

type Row = Record<string, unknown>;

/** The version that the server gave with its answer; null when it is the one that was sent. */
export function assignedVersionOf(answer: Row | null | undefined, sentVersion: unknown): string | null {
  if (!answer) return null;
  const etagOf = (value: unknown) => (typeof value === 'string' ? normalizeEtag(value) : null);
  const sent = etagOf(sentVersion);
  return (
    [answer['@odata.etag'], answer.version]
      .map(etagOf)
      .find((version) => isUsableEtag(version) && version !== sent) ?? null
  );
}
