/*
 * Pairs assigned ids with names by way of a map that is filled from the stored names first and
 * from the options second.
 */
import type { ProviderOption } from '../../../../queries/targets/targetProviders';

export interface NamedProvider {
  readonly id: string;
  readonly name: string;
}

/** The providers whose name is known, by name; an option's name outweighs the stored one. */
export function resolveAssignedProviders(
  ids: readonly string[],
  stored: { readonly ids: readonly string[]; readonly names: readonly string[] },
  providers: readonly Pick<ProviderOption, 'id' | 'fullName'>[],
): NamedProvider[] {
  // Stored ids and names belong together by position. Lower-case keys let ids match that differ
  // only in case.
  const names = new Map(stored.ids.map((id, index) => [id.toLowerCase(), stored.names[index]]));
  // Has to follow the stored names, since a later set replaces the earlier entry.
  for (const { id, fullName } of providers) names.set(id.toLowerCase(), fullName);
  return ids
    .flatMap((id) => {
      // An id with a missing or empty name is dropped. The others keep the spelling they came
      // with, and a repeated id gives a repeated entry.
      const name = names.get(id.toLowerCase());
      return name ? { id, name } : [];
    })
    .sort((first, second) => first.name.localeCompare(second.name));
}
