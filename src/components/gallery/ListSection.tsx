/*
 * Shows the list components with small made-up content, from section headers and grouped rows to
 * reordering and swiping. Most handlers do nothing; the parts that need state or a ref sit in
 * helper components of their own. SampleOrder holds the order of its steps and applies each move
 * itself, SampleSwipe opens its row through a ref, and SampleRows asks the copy menu provider for
 * its menu.
 */
import { useRef, useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { typography } from '../../ground/theme/themeTokens';
import { Button } from '../buttons/Button';
import { usePalette } from '../hooks/usePalette';
import { CollapsibleSection } from '../lists/CollapsibleSection';
import { ExpandableSection } from '../lists/ExpandableSection';
import { GroupedList, ThemedListRow } from '../lists/GroupedList';
import { ReorderableList } from '../lists/ReorderableList';
import { SectionHeader } from '../lists/SectionHeader';
import { SwipeableRow, type SwipeableRowHandle } from '../lists/SwipeableRow';
import { useCopyMenu } from '../toasts/CopyMenuProvider';
import { GallerySection, Sample } from './GallerySection';
import { nothing } from './samples';

/**
 * The two CollapsibleSections differ in their start: the first leaves initiallyExpanded to the
 * component's default, the second begins closed. The last ExpandableSection has no children, to
 * show that case.
 */
export function ListSection() {
  const palette = usePalette();
  const text = [typography.body, styles.text, { color: palette.text }];
  return (
    <GallerySection title="Lists">
      <Sample name="SectionHeader, GroupedList, ThemedListRow" width={420}>
        <SectionHeader title="Sessions" subtitle="This week" actionLabel="Show all" onActionPress={nothing} />
        <SampleRows />
      </Sample>
      <Sample name="CollapsibleSection, ExpandableSection" width={360}>
        <CollapsibleSection title="Mastered">
          <Text style={text}>Six goals</Text>
        </CollapsibleSection>
        <CollapsibleSection title="On hold" titleIsHeading initiallyExpanded={false}>
          <Text style={text}>Two goals</Text>
        </CollapsibleSection>
        <ExpandableSection
          title="Participants"
          subtitle="Who attended the session"
          required
          initiallyExpanded
        >
          <Text style={text}>Ada, Grace</Text>
        </ExpandableSection>
        <ExpandableSection title="Barriers" />
      </Sample>
      <Sample name="ReorderableList" width={320}>
        <SampleOrder />
      </Sample>
      <Sample name="SwipeableRow" width={320}>
        <SampleSwipe />
      </Sample>
    </GallerySection>
  );
}

/**
 * The rows cover a value, a long press, a disabled row and a destructive one. The long press hands
 * the pointer's page position to the copy menu; the event may be absent, and then both coordinates
 * are passed as undefined.
 */
function SampleRows() {
  const showCopyMenu = useCopyMenu();
  return (
    <GroupedList>
      <ThemedListRow label="Appearance" icon="contrast-outline" value="Match device" onPress={nothing} />
      <ThemedListRow
        label="Copy me"
        sublabel="Long press or right click"
        icon="copy-outline"
        onLongPress={(event) =>
          showCopyMenu('Copied text', event?.nativeEvent.pageX, event?.nativeEvent.pageY)
        }
      />
      <ThemedListRow label="Environment" icon="server-outline" disabled onPress={nothing} />
      <ThemedListRow label="Sign out" destructive hideChevron onPress={nothing} />
    </GroupedList>
  );
}

/**
 * The step texts are also the keys of the list, so they must stay distinct for a row to keep its
 * identity while it moves.
 */
function SampleOrder() {
  const palette = usePalette();
  const [steps, setSteps] = useState(['Wet hands', 'Take soap', 'Rinse']);
  const move = (from: number, to: number) => {
    // A copy is changed, not the state array: React compares by reference and would skip the
    // render if the same array came back.
    const next = [...steps];
    // The inner splice runs first, so the target index counts in the list without the moved step.
    // Moving 0 to 2 leaves 'Take soap', 'Rinse' and then inserts at 2, which gives 'Take soap',
    // 'Rinse', 'Wet hands'.
    next.splice(to, 0, ...next.splice(from, 1));
    setSteps(next);
  };
  return (
    <ReorderableList
      scrollEnabled={false}
      data={steps}
      keyExtractor={(step) => step}
      renderItem={({ item }) => <Text style={[typography.body, { color: palette.text }]}>{item}</Text>}
      onReordered={move}
    />
  );
}

function SampleSwipe() {
  const palette = usePalette();
  // The ref is null until the row has mounted, hence the optional call in the button's handler.
  const row = useRef<SwipeableRowHandle>(null);
  return (
    <SwipeableRow
      ref={row}
      renderRightActions={() => <Button label="Delete" variant="destructive" onPress={nothing} />}
    >
      <Button label="Toggle the row's actions" variant="ghost" onPress={() => row.current?.openRight()} />
      <Text style={[typography.body, { color: palette.text }]}>A goal</Text>
    </SwipeableRow>
  );
}

const styles = StyleSheet.create({ text: { padding: 12 } });
