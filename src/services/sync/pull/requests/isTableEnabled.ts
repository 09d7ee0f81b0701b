import { TABLE_FEATURE_FLAGS } from '../../../../database/tables/syncedTables';
import { featureFlagService } from '../../../../ground/flags/featureFlagService';

/** Only a table that belongs to a feature can be off. */
export function isTableEnabled(table: string): boolean {
  const flag = TABLE_FEATURE_FLAGS[table];
  return flag === undefined || featureFlagService.isEnabled(flag);
}
