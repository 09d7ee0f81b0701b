/*
 * Gives a step of the review its common frame: a picker sheet with a header and a scrolling body
 * for whatever children it is handed. It keeps no state, so the caller decides when it is visible
 * and where back leads.
 */
import type { ReactNode } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { ScreenHeader } from '../../../../components/headers/ScreenHeader';
import { usePalette } from '../../../../components/hooks/usePalette';
import { PickerSheet } from '../../../../components/modals/PickerSheet';
import { spacing } from '../../../../ground/theme/themeTokens';

export interface ReviewSheetProps {
  readonly visible: boolean;
  readonly title: string;
  readonly subtitle?: string;
  /**
   * Called by the header's back button and by the sheet's own request to close, so both always
   * lead to the same place, be it the step before or no sheet at all.
   */
  readonly onBack: () => void;
  readonly testID: string;
  readonly children?: ReactNode;
}

/** A step of the decision about a behaviour; its way back is also how it is closed. */
export function ReviewSheet({ visible, title, subtitle, onBack, testID, children }: ReviewSheetProps) {
  const palette = usePalette();
  return (
    <PickerSheet visible={visible} onRequestClose={onBack}>
      <View style={[styles.sheet, { backgroundColor: palette.background }]}>
        <ScreenHeader flat title={title} subtitle={subtitle} onBack={onBack} />
        <ScrollView testID={testID} contentContainerStyle={styles.content}>
          {children}
        </ScrollView>
      </View>
    </PickerSheet>
  );
}

const styles = StyleSheet.create({
  sheet: { flex: 1 },
  content: { paddingVertical: spacing.md },
});
