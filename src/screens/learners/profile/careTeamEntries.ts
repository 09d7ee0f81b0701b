// The care team as the profile lists it: the members on this device, with the names and roles that the agency gave.
import type { CareTeamMemberWithRoles } from '../../../queries/learners/careTeamMembers';
import { spokenName } from '../../../shared/text/personNames';
import type { ServedProfileFields } from './servedProfile';

export type CareTeamGroup = 'analyst' | 'technician' | 'other';

/**
 * `key` is the member's id, or a made-up one for people whom only the agency's fields name.
 * `supervising` is true for one entry at most.
 */
export interface CareTeamListEntry {
  readonly key: string;
  readonly name: string;
  readonly roles: readonly string[];
  readonly group: CareTeamGroup;
  readonly supervising: boolean;
}

/**
 * The word boundaries make the short forms count only as whole words: "Lead RBT" matches, "RBTS"
 * doesn't. The long form matches anywhere in a role.
 */
const TECHNICIAN_ROLE = /behavior technician|\b(?:RBT|BT)\b/i;
const GROUP_ORDER: readonly CareTeamGroup[] = ['analyst', 'technician', 'other'];

/** People are the same when their names differ only in case, in spaces, or in whether the last name comes first. */
export const normalizePersonName = (name: string): string =>
  spokenName(name).replace(/\s+/g, ' ').toLowerCase();

/**
 * The flag goes before the roles. A role that merely reads "BCBA" isn't looked at, so without the
 * flag it gives "other".
 */
export function careTeamGroupOf(roles: readonly string[], isBCBA = false): CareTeamGroup {
  if (isBCBA) return 'analyst';
  return roles.some((role) => TECHNICIAN_ROLE.test(role)) ? 'technician' : 'other';
}

/**
 * Starts from the members on this device, adds the people whom only the agency names, then puts
 * the supervisor in front and sorts. Neither argument is changed.
 */
export function mergeCareTeam(
  members: readonly CareTeamMemberWithRoles[],
  served: ServedProfileFields | null,
): CareTeamListEntry[] {
  const team = served?.team ?? [];
  // Of two served entries with the same name the later role counts.
  const servedRoles = new Map(team.map(({ name, role }) => [normalizePersonName(name), role]));
  // The agency's role replaces the roles shown, but the group still comes from the member's own:
  // an RBT whom the agency calls "Lead" stays among the technicians.
  const entries = members.map(({ id, fullName, roles, isBCBA }): CareTeamListEntry => {
    const role = servedRoles.get(normalizePersonName(fullName));
    return {
      key: id,
      name: fullName,
      roles: role ? [role] : roles,
      group: careTeamGroupOf(roles, isBCBA),
      supervising: false,
    };
  });
  // Searches the entries as they are at the time of the call, so a person served twice is found
  // the second time and added once.
  const indexOf = (name: string) =>
    entries.findIndex((entry) => normalizePersonName(entry.name) === normalizePersonName(name));
  for (const [index, { name, role }] of team.entries()) {
    if (indexOf(name) >= 0) continue;
    const roles = role ? [role] : [];
    entries.push({
      key: `served-member-${index}`,
      name,
      roles,
      group: careTeamGroupOf(roles),
      supervising: false,
    });
  }
  if (served?.supervisingBcba) {
    const name = served.supervisingBcba;
    const index = indexOf(name);
    // Takes a known person out to be put back in front with key and roles intact. For an unknown
    // one the list is empty, and the default makes an entry without roles.
    const [known = { key: 'supervising-bcba', name, roles: [] }] = index < 0 ? [] : entries.splice(index, 1);
    entries.unshift({ ...known, group: 'analyst', supervising: true });
  }
  // The sort is stable, so within a group the device's members stay ahead of the added ones.
  return entries.sort(
    (first, second) =>
      Number(second.supervising) - Number(first.supervising) ||
      GROUP_ORDER.indexOf(first.group) - GROUP_ORDER.indexOf(second.group),
  );
}
