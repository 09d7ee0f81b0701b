// How the device and the server stand with each other, and what the user can do about it.

import { HistoricalSyncSection } from '../history/HistoricalSyncSection';
import { SettingsCard } from '../SettingsCard';
import { LastSyncRow } from './LastSyncRow';
import { NetworkRow } from './NetworkRow';
import { SyncNowRow } from './SyncNowRow';
import { UnpushedItemsRow } from './UnpushedItemsRow';

export function SyncSection() {
  return (
    <SettingsCard title="SYNC">
      <LastSyncRow />
      <NetworkRow />
      <UnpushedItemsRow />
      <SyncNowRow />
      <HistoricalSyncSection />
    </SettingsCard>
  );
}
