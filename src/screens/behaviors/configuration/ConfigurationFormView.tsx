/*
 * Lays out the form for one objective around a single `form` object from `useConfigurationForm`.
 * That object goes to the header, the settings cards and the instructions, which read `edits` for
 * what is entered and `saved` for what was loaded. A field reports its change as a partial object
 * to `form.change`, and the new value returns to it through `edits`. Saving, cancelling and
 * removing are also left to `form`; the views here just call them and reflect `isSaving`,
 * `canSave` and `canRemove`.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { SavingOverlay } from '../../../components/display/SavingOverlay';
import { CaretFollowingScrollView } from '../../../components/fields/CaretFollowingScrollView';
import { CaretTrackedTextInput } from '../../../components/fields/CaretTrackedTextInput';
import { RING_ROOM } from '../../../components/fields/fieldRowStyles';
import { ScreenHeader } from '../../../components/headers/ScreenHeader';
import { useAutoGrowTextArea } from '../../../components/hooks/useAutoGrowTextArea';
import { usePalette } from '../../../components/hooks/usePalette';
import { GroupedList } from '../../../components/lists/GroupedList';
import { useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { placeText } from '../../carePlan/placeText';
import { BreadcrumbAboveCards } from '../../targets/config/header/BreadcrumbTitle';
import { FormSection } from './FormSection';
import { GeneralSettings } from './GeneralSettings';
import { ObjectiveMeasureSettings } from './ObjectiveMeasureSettings';
import type { ObjectiveConfiguration } from './objectiveConfiguration';
import { type ConfigurationForm, useConfigurationForm } from './useConfigurationForm';
import type { useObjectiveConfiguration } from './useObjectiveConfiguration';

/**
 * Derived from the hook, so the screen can spread its result into the form. `saved` is declared
 * anew because it can't be missing here: the screen mounts the form only when it has one.
 */
type ConfigurationFormViewProps = Pick<
  ReturnType<typeof useObjectiveConfiguration>,
  'objectiveId' | 'providers' | 'retryProviders'
> & { readonly saved: ObjectiveConfiguration };

/**
 * Calls the form hook once for the whole view, so that the header's save button and the fields
 * work on the same edits. The overlay stands beside the scroll view, not in it, and so doesn't
 * scroll away with the cards.
 */
export function ConfigurationFormView(props: ConfigurationFormViewProps) {
  const { objectiveId, saved, providers, retryProviders } = props;
  const palette = usePalette();
  const readableColumn = useReadableColumnStyle();
  const form = useConfigurationForm(objectiveId, saved);
  return (
    <>
      <FormHeader form={form} />
      <CaretFollowingScrollView contentContainerStyle={[styles.content, readableColumn]}>
        <GeneralSettings form={form} providers={providers} onRetryProviders={retryProviders} />
        <ObjectiveMeasureSettings form={form} />
        <FormSection title="INSTRUCTIONS">
          <Instructions form={form} />
        </FormSection>
        {form.canRemove ? (
          <GroupedList>
            <Touchable
              accessibilityRole="button"
              accessibilityLabel="Remove objective"
              accessibilityHint="Double tap to permanently remove this objective"
              onPress={form.remove}
              style={styles.remove}
            >
              <Text style={[typography.body, { color: palette.errorTextStrong }]}>Remove Objective</Text>
            </Touchable>
          </GroupedList>
        ) : null}
      </CaretFollowingScrollView>
      <SavingOverlay visible={form.isSaving} theme={palette} />
    </>
  );
}

/**
 * An empty patient name falls back to the goal's name as the title, and then the subtitle is
 * dropped too. The names come from `saved`, so edits don't alter them. The button's text switches
 * between "OK" and "Saving…" while its label stays "Save configuration", by which screen readers
 * and the tests find it.
 */
function FormHeader({ form }: { readonly form: ConfigurationForm }) {
  const { goalName, patientName, behaviorName, categoryName } = form.saved;
  const palette = usePalette();
  return (
    <ScreenHeader
      flat
      wrapperStyle={{ backgroundColor: palette.background }}
      title={patientName || goalName}
      subtitle={patientName ? 'Objective Details' : undefined}
      leadingAction={{ text: 'Cancel', label: 'Cancel', onPress: form.cancel }}
      trailingActions={[
        {
          text: form.isSaving ? 'Saving…' : 'OK',
          label: 'Save configuration',
          disabled: !form.canSave,
          onPress: form.save,
        },
      ]}
    >
      <BreadcrumbAboveCards
        path={placeText(categoryName, behaviorName)}
        title={goalName}
        theme={palette}
        style={styles.breadcrumb}
      />
    </ScreenHeader>
  );
}

/**
 * When the form can't be edited the text stays readable, in the secondary colour, but takes no
 * input.
 */
function Instructions({ form }: { readonly form: ConfigurationForm }) {
  const { edits, isEditable, change } = form;
  const palette = usePalette();
  // Gets the current text at each render, which lets the height follow it. Its result is spread
  // first on the input, so the props written after it win if both set the same one.
  const growing = useAutoGrowTextArea({
    value: edits.instructions,
    style: [styles.input, { color: isEditable ? palette.text : palette.textSecondary }],
  });
  return (
    <View style={styles.instructions}>
      <CaretTrackedTextInput
        {...growing}
        multiline
        editable={isEditable}
        value={edits.instructions}
        onChangeText={(instructions) => change({ instructions })}
        placeholder="Enter instructions…"
        placeholderTextColor={palette.textTertiaryStronger}
        textAlignVertical="top"
        accessibilityLabel="Instructions"
      />
    </View>
  );
}

/**
 * In `input` the height and the vertical padding come after the spread styles and so override the
 * same keys in them; moving them up could change the field's size.
 */
const styles = StyleSheet.create({
  /** Without the header's padding, which the cards don't have. */
  breadcrumb: { marginHorizontal: -spacing.md },
  content: { paddingTop: spacing.sm, paddingBottom: spacing.xl },
  instructions: { paddingHorizontal: spacing.md, paddingVertical: spacing.smd },
  /** The focus is drawn around it, within the card. */
  input: { ...typography.body, ...RING_ROOM, minHeight: 56, paddingVertical: spacing.xs },
  remove: { minHeight: 50, alignItems: 'center', justifyContent: 'center' },
});
