// Settings that the organisation makes on its server.

import { id, table, text } from './table';

export const ENVIRONMENT_VARIABLE_TABLES = [
  // An environment variable of the server environment.
  table('environmentvariabledefinition', {
    pull: { place: 37 },
    columns: {
      schemaname: text(),
      defaultvalue: text(),
      description: text(),
      displayname: text(),
      type: text(),
    },
  }),
  // The value of an environment variable.
  table('environmentvariablevalue', {
    pull: { place: 38 },
    columns: {
      environmentvariabledefinitionid_id: id({
        index: 'IX_EnvironmentVariableValue_EnvironmentVariableDefinitionId',
      }),
      value: text(),
    },
  }),
] as const;
