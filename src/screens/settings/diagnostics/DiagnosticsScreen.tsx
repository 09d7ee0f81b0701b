// Facts about the app, its database and its sync, on one screen for support. It only reads.
import { type ReactNode, useCallback, useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { usePullToRefresh } from '../../../components/lists/usePullToRefresh';
import { getEnvironmentName } from '../../../ground/environment/environments';
import { EDGE_TO_EDGE } from '../../../ground/theme/edgeToEdge';
import { typography } from '../../../ground/theme/themeTokens';
import { useSyncStore } from '../../../stores/useSyncStore';
import { SettingsCard } from '../SettingsCard';
import { SettingsNote } from '../SettingsNote';
import { SettingsPage } from '../SettingsPage';
import { DiagnosticsRow } from './DiagnosticsRow';
import { type DiagnosticFact, readDiagnostics } from './readDiagnostics';

/**
 * The literal types kept by "as const" feed the Tab type, so the two cannot drift apart. A key
 * added here also needs its own branch in useTabRows, or its tab shows the collected snapshot.
 */
const TABS = [
  { key: 'feeds', title: 'Feeds' },
  { key: 'loggers', title: 'Loggers' },
  { key: 'settings', title: 'Settings' },
  { key: 'exceptions', title: 'Errors' },
] as const;

type Tab = (typeof TABS)[number]['key'];

/**
 * Holds the chosen tab and the last collected facts, and lets useTabRows pick the rows from them.
 * Until the first read resolves the snapshot is empty, so the Settings tab has no rows for that
 * moment.
 */
export function DiagnosticsScreen() {
  const [tab, setTab] = useState<Tab>('feeds');
  const [snapshot, setSnapshot] = useState<readonly DiagnosticFact[]>([]);
  // The empty dependency list keeps this function the same between renders. Otherwise the effect
  // below would run after each render, and since each read stores a new array, the two would keep
  // setting each other off.
  const collect = useCallback(async () => setSnapshot(await readDiagnostics()), []);
  // Collects once on mount. The void matters: an effect may return only a cleanup function or
  // nothing, not a promise.
  useEffect(() => void collect(), [collect]);
  // Refreshing runs the same collect, which replaces the whole snapshot instead of merging into
  // it.
  const { refreshControl, refreshAction } = usePullToRefresh(collect);
  const rows = useTabRows(tab, snapshot);
  return (
    <SettingsPage
      title="Diagnostics"
      trailingActions={[refreshAction]}
      refreshControl={refreshControl}
      top={<TabBar selected={tab} onSelect={setTab} />}
    >
      <SettingsCard>{rows}</SettingsCard>
    </SettingsPage>
  );
}

/**
 * Keeps no selection of its own: a press reports the key, and the bar changes when the screen
 * passes the new one back.
 */
function TabBar({ selected, onSelect }: { readonly selected: Tab; readonly onSelect: (tab: Tab) => void }) {
  const palette = usePalette();
  return (
    <View role="tablist" dataSet={EDGE_TO_EDGE} style={[styles.tabs, { backgroundColor: palette.surface }]}>
      {TABS.map(({ key, title }) => {
        // Drives the border, the text colour and the accessibility state together. A tab that is
        // not selected keeps a transparent border of the same width, so its title does not shift
        // when it is chosen.
        const isSelected = key === selected;
        return (
          <Touchable
            key={key}
            accessibilityRole="tab"
            accessibilityLabel={title}
            accessibilityState={{ selected: isSelected }}
            onPress={() => onSelect(key)}
            style={[styles.tab, { borderBottomColor: isSelected ? palette.primary : 'transparent' }]}
          >
            <Text
              style={[
                typography.callout,
                { color: isSelected ? palette.primaryTextStrong : palette.textSecondary },
              ]}
            >
              {title}
            </Text>
          </Touchable>
        );
      })}
    </View>
  );
}

/** The first tab follows a sync as it runs; the settings stay as they were last collected. */
function useTabRows(tab: Tab, snapshot: readonly DiagnosticFact[]): ReactNode {
  // Read before the early returns because hooks have to run in the same order on every render.
  // Without a selector it listens to the whole store, so the live facts are rebuilt whenever the
  // sync state changes.
  const { status, lastSyncTimestamp, pendingChanges } = useSyncStore();
  if (tab === 'loggers') return <SettingsNote text="No log entries captured in this session." />;
  if (tab === 'exceptions') return <SettingsNote text="No exceptions captured in this session." />;
  const liveFacts = [
    { label: 'Sync Status', value: status },
    { label: 'Last Sync', value: lastSyncTimestamp ?? 'Never' },
    { label: 'Pending Changes', value: String(pendingChanges) },
    { label: 'Environment', value: getEnvironmentName() },
  ];
  const facts = tab === 'feeds' ? liveFacts : snapshot;
  // The label is the React key, so labels must be unique within a tab.
  return facts.map((fact) => <DiagnosticsRow key={fact.label} {...fact} />);
}

const styles = StyleSheet.create({
  tabs: { flexDirection: 'row' },
  tab: { flex: 1, alignItems: 'center', justifyContent: 'center', minHeight: 44, borderBottomWidth: 2 },
});
