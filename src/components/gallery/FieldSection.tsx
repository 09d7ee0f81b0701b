/*
 * Shows the fields of the kit as working samples that can be typed into. The fields are
 * controlled, so each text, segment and PIN lives in state here and comes back to its field as a
 * prop. The add row and the text area have components of their own, because they need more than
 * one value or a hook to work. Nothing is stored: the entries are gone when the section unmounts.
 */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors, typography } from '../../ground/theme/themeTokens';
import { useAppColorScheme } from '../../stores/useAppearanceStore';
import { InlineAddRow } from '../buttons/InlineAddRow';
import { CaretFollowingScrollView } from '../fields/CaretFollowingScrollView';
import { CaretTrackedTextInput } from '../fields/CaretTrackedTextInput';
import { PinSetupStepLabel } from '../fields/PinSetupStepLabel';
import { PinSlots } from '../fields/PinSlots';
import { SearchField } from '../fields/SearchField';
import { SegmentedControl } from '../fields/SegmentedControl';
import { useAutoGrowTextArea } from '../hooks/useAutoGrowTextArea';
import { usePalette } from '../hooks/usePalette';
import { GallerySection, Sample } from './GallerySection';

/**
 * The key is what the state holds and onChange reports, the label is only shown. One segment has a
 * badge, and it is also the one selected at first.
 */
const SEGMENTS = [
  { key: 'day', label: 'Day' },
  { key: 'week', label: 'Week', badge: true },
  { key: 'month', label: 'Month' },
];

export function FieldSection() {
  const dark = useAppColorScheme() === 'dark';
  const palette = usePalette();
  // The plain and the compact search field share this text, so typing in one shows in the other.
  const [search, setSearch] = useState('');
  const [segment, setSegment] = useState('week');
  // Starts with two digits, so that filled and empty places are seen together.
  const [pin, setPin] = useState('12');
  return (
    <GallerySection title="Fields">
      <Sample name="SearchField, SegmentedControl" width={360}>
        <SearchField value={search} onChangeText={setSearch} theme={palette} placeholder="Search learners" />
        <SearchField value="Ada" onChangeText={setSearch} theme={palette} variant="outlined" />
        <SearchField value={search} onChangeText={setSearch} theme={palette} compact />
        <SegmentedControl
          dark={dark}
          segments={SEGMENTS}
          value={segment}
          onChange={setSegment}
          accessibilityRole="tab"
        />
      </Sample>
      <Sample name="PinSlots, PinSetupStepLabel" width={320}>
        <PinSetupStepLabel confirming={false} />
        <PinSlots value={pin} onChangeValue={setPin} accessibilityLabel="PIN" testID="pin" />
        <PinSetupStepLabel confirming />
      </Sample>
      <Sample name="InlineAddRow, growing text area" width={360}>
        <SampleAddRow />
        <SampleTextArea />
      </Sample>
    </GallerySection>
  );
}

function SampleAddRow() {
  const palette = usePalette();
  const [isActive, setIsActive] = useState(false);
  const [text, setText] = useState('');
  const [added, setAdded] = useState<readonly string[]>([]);
  // Called by the row when its text is submitted. The row closes and its text is emptied in any
  // case, so submitting a blank text is a way to leave without adding.
  const submit = () => {
    // Spaces around the name are dropped, and a text of spaces only adds nothing. The list is
    // replaced by a new array, as React would not notice a change inside the old one.
    if (text.trim()) setAdded([...added, text.trim()]);
    setText('');
    setIsActive(false);
  };
  return (
    <View style={{ backgroundColor: palette.surface }}>
      {added.map((name) => (
        <Text key={name} style={[typography.body, styles.added, { color: palette.text }]}>
          {name}
        </Text>
      ))}
      <InlineAddRow
        isActive={isActive}
        text={text}
        maxLength={80}
        offersCommitCircle
        onOpen={() => setIsActive(true)}
        onChangeText={setText}
        onSubmit={submit}
      />
    </View>
  );
}

function SampleTextArea() {
  const palette = usePalette();
  const [text, setText] = useState('Grows with its text.\nThe area around it keeps the caret in view.');
  // Gets the same text as the input below, since the height has to follow it. Its result is spread
  // first there, so the props written after it win.
  const growing = useAutoGrowTextArea({
    value: text,
    style: [typography.body, styles.area, { color: palette.text, borderColor: palette.separator }],
  });
  // The scroll area ends at a height of 140 while the text area goes on growing inside it. From
  // then on the caret can leave the view, which is the case this sample is for.
  return (
    <CaretFollowingScrollView style={styles.scroll} contentContainerStyle={styles.scrollContent}>
      <CaretTrackedTextInput
        {...growing}
        multiline
        value={text}
        onChangeText={setText}
        accessibilityLabel="Notes"
      />
    </CaretFollowingScrollView>
  );
}

const styles = StyleSheet.create({
  added: { paddingHorizontal: 16, paddingVertical: 8 },
  scroll: { maxHeight: 140, backgroundColor: colors.light.separatorLight },
  scrollContent: { padding: 4 },
  area: { padding: 8, borderWidth: 1, borderRadius: 10 },
});
