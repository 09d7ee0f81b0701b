// The columns of a session that only make sense together: a conflict in one of them is decided for the whole group.

export interface PropertyGroup {
  groupName: string;
  propertyNames: readonly string[];
}

export interface PropertyGroupsProvider {
  getPropertyGroupsInfo(): { propertyGroups: Readonly<Record<string, readonly PropertyGroup[]>> };
}

export const PROPERTY_GROUPS: Readonly<Record<string, readonly PropertyGroup[]>> = {
  msemr_encounter: [
    { groupName: 'Time', propertyNames: ['msemr_periodstart', 'kvtemr_periodend', 'kvtemr_duration'] },
    { groupName: 'Service', propertyNames: ['kvt_form_service_id'] },
    { groupName: 'Location', propertyNames: ['kvt_location_id'] },
  ],
  kvt_encounterassignment: [
    {
      groupName: 'Time',
      propertyNames: [
        'kvt_periodstart',
        'kvt_periodend',
        'kvt_scheduledperiodstart',
        'kvt_scheduledperiodend',
        'kvt_actualperiodstart',
        'kvt_actualperiodend',
        'kvt_duration',
      ],
    },
    { groupName: 'StartGeoLocation', propertyNames: ['kvt_startlatitude', 'kvt_startlongitude'] },
    { groupName: 'EndGeoLocation', propertyNames: ['kvt_endlatitude', 'kvt_endlongitude'] },
    { groupName: 'Validation', propertyNames: ['kvt_validationstatus'] },
    { groupName: 'Status', propertyNames: ['kvt_cancellationreason', 'kvt_submittedon', 'statuscode'] },
    { groupName: 'ServiceLinks', propertyNames: ['kvt_careplanactivity_id', 'kvt_authorizationservice_id'] },
    { groupName: 'Telecare', propertyNames: ['kvt_bcbasupervisionviatelehealth'] },
  ],
};

export const propertyGroupsProvider: PropertyGroupsProvider = {
  getPropertyGroupsInfo: () => ({ propertyGroups: PROPERTY_GROUPS }),
};

export const hasPropertyGroups = (table: string): boolean => Object.hasOwn(PROPERTY_GROUPS, table);

/** The column's whole group, or the column alone; names in lower case. */
export function columnsDecidedWith(table: string, column: string): readonly string[] {
  const name = column.toLowerCase();
  const group = PROPERTY_GROUPS[table]?.find(({ propertyNames }) => propertyNames.includes(name));
  return group?.propertyNames ?? [name];
}
