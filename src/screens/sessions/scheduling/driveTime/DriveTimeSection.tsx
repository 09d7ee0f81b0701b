// The rows by which a drive differs from other sessions: where it ends, and its miles.
import { useState } from 'react';
import { StyleSheet, Text, TextInput, View } from 'react-native';
import { Touchable } from '../../../../components/buttons/Touchable';
import { usePalette } from '../../../../components/hooks/usePalette';
import { setAriaDescription } from '../../../../components/page/setAriaDescription';
import { borderRadius, commonStyles, spacing, typography } from '../../../../ground/theme/themeTokens';
import { MILEAGE_SOURCE_CODES } from '../../../../shared/sessions/driveTime';
import { SearchablePicker } from '../pickers/SearchablePicker';
import { FieldRow } from '../sections/FieldRow';
import type { DriveTimeForm } from './useDriveTimeRoute';

/**
 * Used twice, as the native accessibility hint and as the ARIA description, so both say the same.
 */
const MILEAGE_HINT = 'Typing a figure replaces the mileage calculated from the route';

/**
 * The drive itself lives in the driveTime object of the form; the only state kept here is whether
 * the picker is open.
 */
export function DriveTimeSection({ driveTime }: { readonly driveTime: DriveTimeForm }) {
  const { isDriveTime, isEditable, endLocation, locations } = driveTime;
  const palette = usePalette();
  const [isPickerOpen, setIsPickerOpen] = useState(false);
  // Stands after the hooks, which must run on each render, also for sessions that are no drive.
  if (!isDriveTime) return null;
  // Null when no end is chosen: the row then shows its prompt, and the spoken label says "not
  // selected".
  const endName = endLocation?.name ?? null;
  // When the drive may not be edited, the row turns from a button into text, and its prompt states
  // a fact instead of asking for a choice. Its trailing element is then null and not undefined,
  // because an undefined prop counts as not given. A pick in the list goes straight to
  // setEndLocation, which ignores the place already chosen.
  return (
    <View>
      <FieldRow
        testID="drive-time-ending-location"
        label="Ending location"
        value={endName}
        prompt={isEditable ? 'Select location' : 'Not set'}
        accessibilityLabel={`Ending location, ${endName ?? 'not selected'}`}
        accessibilityRole={isEditable ? 'button' : 'text'}
        isEnabled={isEditable}
        trailing={isEditable ? undefined : null}
        onPress={() => setIsPickerOpen(true)}
      />
      <View style={[commonStyles.separator, styles.separator, { backgroundColor: palette.separator }]} />
      <MileageRow driveTime={driveTime} />
      <SearchablePicker
        visible={isPickerOpen}
        title="Ending location"
        searchable
        searchPlaceholder="Search locations"
        items={locations.items}
        emptyTitle="No locations available"
        emptyBody="There are no locations on this device to drive to."
        isLoading={locations.isLoading}
        loadFailed={locations.hasFailed}
        onRetry={driveTime.reloadLocations}
        onSelect={driveTime.setEndLocation}
        onClose={() => setIsPickerOpen(false)}
      />
    </View>
  );
}

function MileageRow({ driveTime }: { readonly driveTime: DriveTimeForm }) {
  const { isEditable, mileageLine } = driveTime;
  const palette = usePalette();
  // Typing makes the miles manual, and only the reset makes them calculated again. A user who
  // types 12 and then clears the field is therefore still in manual mode: the placeholder reads
  // "Miles" and the reset button stays.
  const isManual = driveTime.mileageSource === MILEAGE_SOURCE_CODES.manual;
  // The input and the reset button exist only while the drive is editable; the line below the
  // input is shown either way. It joins value and note, for instance "8.0 mi · Calculated from
  // route". Filtering out a missing note also drops the dot, so "Not calculated yet" stands alone.
  return (
    <View style={styles.mileage}>
      <View style={styles.row}>
        <Text style={[typography.body, { color: palette.textSecondary }]}>Mileage</Text>
        {isEditable ? (
          <TextInput
            ref={describeMileage}
            testID="drive-time-mileage-input"
            value={driveTime.mileageText}
            onChangeText={driveTime.setMileageText}
            keyboardType="decimal-pad"
            placeholder={isManual ? 'Miles' : 'Enter miles'}
            placeholderTextColor={palette.textTertiaryStrong}
            accessibilityLabel="Mileage in miles"
            accessibilityHint={MILEAGE_HINT}
            style={[styles.input, { color: palette.text, borderColor: palette.separator }]}
          />
        ) : null}
      </View>
      <View style={styles.row}>
        <Text
          testID="drive-time-mileage-line"
          style={[typography.caption1, { color: palette.textSecondary }]}
        >
          {[mileageLine.value, mileageLine.note].filter(Boolean).join(' · ')}
        </Text>
        {isEditable && isManual ? (
          <Touchable
            accessibilityRole="button"
            testID="drive-time-reset-mileage"
            hitSlop={8}
            onPress={driveTime.resetToCalculated}
          >
            <Text style={[typography.callout, { color: palette.primaryTextStrong }]}>
              Reset to calculated
            </Text>
          </Touchable>
        ) : null}
      </View>
    </View>
  );
}

/**
 * Defined outside the component so that the ref keeps its identity. React then calls it when the
 * input mounts, and with null when it unmounts; an inline function would run again after each
 * render.
 */
function describeMileage(node: TextInput | null): void {
  setAriaDescription(node, MILEAGE_HINT);
}

const styles = StyleSheet.create({
  separator: { marginLeft: spacing.md },
  mileage: { gap: spacing.xs, paddingHorizontal: spacing.md, paddingVertical: spacing.smd },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: spacing.md,
  },
  input: {
    ...typography.body,
    width: 128,
    height: 32,
    paddingHorizontal: 8,
    borderWidth: 1,
    borderRadius: borderRadius.sm,
    textAlign: 'right',
  },
});
