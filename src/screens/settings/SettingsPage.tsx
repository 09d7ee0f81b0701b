// The frame of every settings screen below the first: header with the way back, and one readable column.
import { useNavigation } from '@react-navigation/native';
import type { ReactElement, ReactNode } from 'react';
import { type RefreshControlProps, ScrollView, StyleSheet, View } from 'react-native';
import { SafeAreaView } from 'react-native-safe-area-context';
import type { HeaderAction } from '../../components/headers/HeaderActionButton';
import { ScreenHeader } from '../../components/headers/ScreenHeader';
import { usePalette } from '../../components/hooks/usePalette';
import { useReadableColumnStyle } from '../../components/page/layoutHooks';
import { EDGE_TO_EDGE } from '../../ground/theme/edgeToEdge';
import { IS_WEB_LAYOUT } from '../../ground/theme/layoutConstants';
import { spacing } from '../../ground/theme/themeTokens';

export interface SettingsPageProps {
  readonly title: string;
  readonly testID?: string;
  readonly trailingActions?: readonly HeaderAction[];
  readonly refreshControl?: ReactElement<RefreshControlProps>;
  /** Stands between the header and the column. */
  readonly top?: ReactNode;
  /** Without a control in it, the page itself takes the focus, to be scrolled with the keyboard. */
  readonly hasControls?: boolean;
  readonly children: ReactNode;
}

export function SettingsPage(props: SettingsPageProps) {
  const { title, testID, trailingActions, refreshControl, top, hasControls = true, children } = props;
  const navigation = useNavigation();
  const palette = usePalette();
  const readableColumn = useReadableColumnStyle();
  return (
    <SafeAreaView testID={testID} style={[styles.screen, { backgroundColor: palette.background }]}>
      <ScreenHeader flat title={title} onBack={navigation.goBack} trailingActions={trailingActions} />
      {top}
      <ScrollView
        dataSet={EDGE_TO_EDGE}
        tabIndex={hasControls ? undefined : 0}
        showsVerticalScrollIndicator={IS_WEB_LAYOUT}
        refreshControl={refreshControl}
      >
        <View style={[styles.column, readableColumn]}>{children}</View>
      </ScrollView>
    </SafeAreaView>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  column: { paddingVertical: spacing.md },
});
