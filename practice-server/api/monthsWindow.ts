// Which rows belong to sessions of a span of time, for pulls that are limited to some months.

import type { Organisation, Row } from '../store/Organisation';
import type { Value } from '../store/storedValue';

export type RowFilter = (table: string, row: Row) => boolean;

/**
 * Has to agree with the cases of the switch below: the pull asks the filter only about these
 * tables and marks them as windowed.
 */
export const WINDOWED_TABLES: ReadonlySet<string> = new Set([
  'msemr_encounter',
  'kvt_encounterassignment',
  'msemr_observation',
  'msemr_observationcomponent',
  'kvt_goaltargetobservation',
]);

/** `to` null leaves the near end open, so that sessions to come are included. */
export function monthsWindow(organisation: Organisation, from: number, to: number | null): RowFilter {
  // The start is inclusive and the end exclusive. A missing or unreadable moment parses to NaN,
  // which fails the first comparison and leaves the row out.
  const within = (moment: Value | undefined) => {
    const time = Date.parse(String(moment));
    return time >= from && (to === null || time < to);
  };
  const filter: RowFilter = (table, row) => {
    // Climbs to the parent row and asks the same filter about it, so a goal target observation is
    // decided through its component, then the observation, then the session. A row whose parent
    // isn't found is kept.
    const parentIsWithin = (parentTable: string, id: Value | undefined) => {
      const parent = organisation.find(parentTable, id);
      return !parent || filter(parentTable, parent);
    };
    switch (table) {
      case 'msemr_encounter':
        return within(row.values.msemr_periodstart);
      case 'kvt_encounterassignment':
        return within(row.values.kvt_periodstart);
      case 'msemr_observation':
        // An observation of a session follows the session's start; only one without a session is
        // judged by its own date.
        return row.values.kvt_encounterservice_id
          ? parentIsWithin('kvt_encounterassignment', row.values.kvt_encounterservice_id)
          : within(row.values.msemr_effectivetypedatetime);
      case 'msemr_observationcomponent':
        return parentIsWithin('msemr_observation', row.values.msemr_observation_id);
      case 'kvt_goaltargetobservation':
        return parentIsWithin('msemr_observationcomponent', row.values.kvt_observationcomponent_id);
      default:
        return true;
    }
  };
  return filter;
}
