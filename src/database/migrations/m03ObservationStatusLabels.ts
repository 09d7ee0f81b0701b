import type { Migration } from './Migration';

/** Statuses of observations take the spelling of the option set. */
export const m03ObservationStatusLabels: Migration = {
  version: 3,
  run: (connection) =>
    connection.executeSql(
      // Readers know an excluded observation by this one spelling.
      `UPDATE msemr_observation
       SET msemr_status = CASE msemr_status WHEN 'EnteredInError' THEN 'entered-in-error' ELSE LOWER(msemr_status) END
       WHERE msemr_status IN ('Final', 'Preliminary', 'Registered', 'Amended', 'Corrected', 'Cancelled',
         'EnteredInError', 'Unknown')`,
      [],
    ),
};
