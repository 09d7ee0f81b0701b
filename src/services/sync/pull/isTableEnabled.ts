import { TABLE_FEATURE_FLAGS } from '../../../database/syncedTables';
import { featureFlagService } from '../../flags/featureFlagService';
import { isFeatureFlag } from '../../flags/featureFlags';

/** Only a table that belongs to a feature can be off. */
export function isTableEnabled(table: string): boolean {
  const flag = TABLE_FEATURE_FLAGS[table];
  return flag === undefined || (isFeatureFlag(flag) && featureFlagService.isEnabled(flag));
}
