/*
 * Shows the number, time and option pickers, in normal, empty, locked and invalid states. Most of
 * these are controlled: the value sits in state here and comes back through a callback.
 * SampleStepper and SampleTimes keep the state of their own fields, while PickerSection holds the
 * count and the prompt level. The remaining pickers get fixed values and a handler that does
 * nothing.
 */
import { useState } from 'react';
import { NumberStepper } from '../fields/NumberStepper';
import { TimeFieldRow } from '../fields/TimeFieldRow';
import { WebDateTimeInput } from '../fields/WebDateTimeInput';
import { usePalette } from '../hooks/usePalette';
import { TimePickerSheet } from '../modals/TimePickerSheet';
import { DrumPickerWheel } from '../pickers/DrumPickerWheel';
import { PickerToggleRow } from '../pickers/PickerToggleRow';
import { PromptLevelSelect } from '../pickers/PromptLevelSelect';
import { QuarterHourList } from '../pickers/QuarterHourList';
import { RateCountPicker } from '../pickers/RateCountPicker';
import { GallerySection, Sample } from './GallerySection';
import { nothing } from './samples';

/**
 * Used twice: as it stands for PromptLevelSelect, and mapped to label and value pairs for the drum
 * wheel, whose selectedValue 'partial' must be one of these ids.
 */
const LEVELS = [
  { id: 'full', name: 'Full physical' },
  { id: 'partial', name: 'Partial physical' },
  { id: 'none', name: 'Independent', isIndependent: true },
];

/**
 * Months count from zero in the Date constructor, so new Date(2026, 2, 3, 10, 15) is 3 March 2026,
 * 10:15 local time. The WebDateTimeInput gets a new Date() on each render, so its value moves on
 * whenever the section renders again.
 */
export function PickerSection() {
  const palette = usePalette();
  const [count, setCount] = useState(3);
  // No entry of LEVELS has the id 'gone', so the select first shows how it treats a level it
  // cannot find. Choosing a level replaces it with a real id.
  const [levelId, setLevelId] = useState('gone');
  return (
    <GallerySection title="Pickers">
      <Sample name="NumberStepper" width={420}>
        <SampleStepper label="Trials" initial={8} />
        <SampleStepper label="Mastery" initial={80} suffix="%" />
        <SampleStepper label="Observation period" initial={null} />
        <NumberStepper
          label="Locked"
          value={5}
          max={10}
          disabled
          isExpanded={false}
          onToggle={nothing}
          onChange={nothing}
          theme={palette}
        />
      </Sample>
      <Sample name="TimeFieldRow, TimePickerSheet" width={420}>
        <SampleTimes />
        <WebDateTimeInput value={new Date()} mode="datetime" onChange={nothing} />
      </Sample>
      <Sample name="PickerToggleRow, RateCountPicker, PromptLevelSelect">
        <PickerToggleRow
          valueLabel="3 per minute"
          color={palette.primary}
          expanded
          onToggleExpand={nothing}
        />
        <RateCountPicker
          id="rate"
          count={count}
          ratePeriod="perMinute"
          onSelect={(_id, next) => setCount(next)}
        />
        <PromptLevelSelect
          id="trial"
          currentLevelId={levelId}
          levels={LEVELS}
          onSelect={(_id, level) => setLevelId(level.id)}
        />
      </Sample>
      <Sample name="QuarterHourList" width={220}>
        <QuarterHourList value={new Date(2026, 2, 3, 10, 15)} onPick={nothing} />
      </Sample>
      <Sample name="DrumPickerWheel">
        <DrumPickerWheel
          options={LEVELS.map(({ id, name }) => ({ label: name, value: id }))}
          selectedValue="partial"
          onValueChange={nothing}
          theme={palette}
        />
      </Sample>
    </GallerySection>
  );
}

interface SampleStepperProps {
  readonly label: string;
  /**
   * Null starts the stepper without a value. It is read on the first render only; later changes of
   * the prop have no effect.
   */
  readonly initial: number | null;
  readonly suffix?: string;
}

/**
 * A suffix also decides the range: with "%" the maximum is 100, without one it is 10. The initial
 * 80 of Mastery fits only because of its suffix, while the 8 of Trials fits under 10.
 */
function SampleStepper({ label, initial, suffix }: SampleStepperProps) {
  const palette = usePalette();
  const [value, setValue] = useState(initial);
  const [isExpanded, setIsExpanded] = useState(false);
  return (
    <NumberStepper
      label={label}
      value={value}
      onChange={setValue}
      max={suffix ? 100 : 10}
      valueSuffix={suffix}
      isExpanded={isExpanded}
      onToggle={() => setIsExpanded(!isExpanded)}
      theme={palette}
    />
  );
}

/**
 * Three rows show a filled field, an empty one marked invalid and a disabled one. Only the first
 * is live: it can be changed in place through onChange or through the sheet, and both write the
 * same state.
 */
function SampleTimes() {
  // 10:07 lies between two quarter hours, unlike the 10:15 given to QuarterHourList. The state may
  // become null, which is why the sheet falls back to the current time.
  const [time, setTime] = useState<Date | null>(new Date(2026, 2, 3, 10, 7));
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <TimeFieldRow
        label="Start time"
        time={time}
        dayOf={time}
        enabled
        onChange={setTime}
        onOpenPicker={() => setIsOpen(true)}
      />
      <TimeFieldRow label="End time" time={null} enabled invalid onChange={nothing} onOpenPicker={nothing} />
      <TimeFieldRow
        label="Drive time"
        time={null}
        enabled={false}
        onChange={nothing}
        onOpenPicker={nothing}
      />
      <TimePickerSheet
        visible={isOpen}
        value={time ?? new Date()}
        mode="time"
        onCancel={() => setIsOpen(false)}
        onConfirm={(chosen) => {
          // The choice is stored and the sheet closed together. Cancelling only closes it, so the
          // earlier time remains.
          setTime(chosen);
          setIsOpen(false);
        }}
      />
    </>
  );
}
