// Creates a session or a repeating series, or edits a session. Each field waits for the one before it.
import { type RouteProp, useNavigation, useRoute } from '@react-navigation/native';
import type { StackNavigationProp } from '@react-navigation/stack';
import { format } from 'date-fns';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { Button } from '../../../components/buttons/Button';
import { Touchable } from '../../../components/buttons/Touchable';
import { SavingOverlay } from '../../../components/display/SavingOverlay';
import { SeriesSaveProgress } from '../../../components/display/SeriesSaveProgress';
import { DesktopPageToolbar } from '../../../components/headers/DesktopPageToolbar';
import { useDesktopEditLock } from '../../../components/hooks/useDesktopEditLock';
import { usePalette } from '../../../components/hooks/usePalette';
import { CalendarIcon } from '../../../components/icons/CalendarIcon';
import { GroupedList } from '../../../components/lists/GroupedList';
import { ReadFailure } from '../../../components/lists/ReadFailure';
import { CommonQuestionsButton } from '../../../components/modals/CommonQuestionsButton';
import { useIsDesktop, useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { LONG_DATE_FORMAT } from '../../../config/constants';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { SessionsParams } from '../../../routes/routes';
import { isSessionEditable } from '../../../services/sessions/status/sessionStatusRules';
import { useSessionsStore } from '../../../stores/sessions/useSessionsStore';
import { FormHeader } from './FormHeader';
import { FormPickers } from './form/FormPickers';
import { nextDayEnd } from './form/formTimes';
import { type SaveSession, useSaveSession } from './form/useSaveSession';
import { type SessionFormModel, useSessionForm } from './form/useSessionForm';
import { RepeatSection } from './repeat/RepeatSection';
import { hiddenRepeatHelp } from './repeat/repeatHidingRules';
import { FieldRow } from './sections/FieldRow';
import { FormBanner } from './sections/FormBanner';
import { SwitchRow } from './sections/SwitchRow';
import { TimesSection } from './sections/TimesSection';
import { WhoAndWhereSection } from './sections/WhoAndWhereSection';

const LOCATION_UNAVAILABLE_MESSAGE = "This session's location is no longer available. Choose a location.";

/**
 * One form model and one save object are made here and handed down, so the header, the sections
 * and the pickers work on the same state. Calling either hook again in a child would give that
 * child a state of its own.
 */
export function SessionSchedulingScreen() {
  // A route opened without params falls back to an empty object, so reading params.date below
  // cannot fail.
  const { params = {} } = useRoute<RouteProp<SessionsParams, 'SessionScheduling'>>();
  const form = useSessionForm(params);
  const saving = useSaveSession(form);
  const palette = usePalette();
  const readableColumn = useReadableColumnStyle();
  // The lock follows the dirty flag of the form: it gets a new value as soon as the user changes
  // something, and again when the changes are let go.
  useDesktopEditLock(form.values.isDirty);
  const { openPicker } = form.pickers;
  // The page must not scroll while one of these three pickers is open, so the scroll view below is
  // disabled for them. With another picker open, or none, it scrolls as usual.
  const isCalendarOpen = openPicker === 'date' || openPicker === 'startTime' || openPicker === 'endTime';
  // A form that could not be read offers readAgain, and then the retry notice takes the place of
  // all sections, so nobody edits half-filled fields. The saving overlay sits in the inner view
  // beside the scroll area, which keeps it apart from the header. The pickers and the series
  // progress stand outside the scroll view and so do not move with the page.
  return (
    <View style={[styles.screen, { backgroundColor: palette.background }]}>
      <Header form={form} saving={saving} />
      <View style={styles.screen}>
        <ScrollView
          testID="scheduling-scroll"
          keyboardShouldPersistTaps="handled"
          scrollEnabled={!isCalendarOpen}
          style={styles.page}
        >
          <View style={[styles.column, readableColumn]}>
            {form.readAgain ? <ReadFailure onRetry={form.readAgain} /> : <FormSections form={form} />}
          </View>
        </ScrollView>
        <SavingOverlay visible={saving.isSaving} theme={palette} />
      </View>
      <FormPickers form={form} openedOn={params.date} />
      <SeriesSaveProgress progress={saving.shownProgress} />
    </View>
  );
}

interface HeaderProps {
  readonly form: SessionFormModel;
  readonly saving: SaveSession;
}

function Header({ form, saving }: HeaderProps) {
  const navigation = useNavigation();
  const isDesktop = useIsDesktop();
  // Only an undefined id means a new session; the same test holds for both layouts of the header.
  const title = form.sessionId === undefined ? 'New Session' : 'Edit Session';
  const { hidingRule } = form.repeat;
  // The rule that hides the repeat section in FormSections also gives the help button one entry
  // that explains it. Without such a rule the falsy value itself is passed on, not an empty list.
  const help = <CommonQuestionsButton items={hidingRule && [hiddenRepeatHelp(hidingRule)]} />;
  // The press handlers expect no result, so void drops what save returns. Anything the user should
  // learn about the save comes through the saving object instead.
  const save = () => void saving.save();
  // Both layouts share title, help, save action and the test id ok-button, so a change to one
  // usually belongs in the other too. In both, canSave decides whether the button can be pressed,
  // and isSaving is passed separately to show a save under way.
  if (!isDesktop) {
    return (
      <FormHeader
        title={title}
        titleAccessory={help}
        confirmTestID="ok-button"
        isConfirmDisabled={!form.canSave}
        isSaving={saving.isSaving}
        onCancel={navigation.goBack}
        onConfirm={save}
      />
    );
  }
  // The toolbar has no cancel slot in use here, so Cancel is a button of its own and does the same
  // as the back action.
  return (
    <DesktopPageToolbar
      title={title}
      onBack={navigation.goBack}
      actions={
        <>
          {help}
          <Button label="Cancel" onPress={navigation.goBack} />
          <Button
            testID="ok-button"
            variant="primary"
            label="Save"
            disabled={!form.canSave}
            loading={saving.isSaving}
            onPress={save}
          />
        </>
      }
    />
  );
}

function FormSections({ form }: { readonly form: SessionFormModel }) {
  const { values, validation, pickers, repeat } = form;
  // Falsy unless the session ends on the day after it starts; otherwise it is the date named in
  // the notice near the end of the form.
  const nextDay = nextDayEnd(values);
  // The order matters to the reader: validation errors come first, and the warning about a lost
  // location stands right below the section where a new one is chosen. The date is formatted only
  // once there is one, since format throws on an invalid date; until then the row shows its
  // prompt. The row is also disabled while the form is being prefilled, so that a choice does not
  // compete with the values still coming in.
  return (
    <>
      <FormBanner icon="warning" tone="warning" messages={validation.errors} />
      <GroupedList>
        <FieldRow
          label="Date"
          value={values.date && format(values.date, LONG_DATE_FORMAT)}
          prompt="Select date"
          isEnabled={!form.isPrefilling}
          trailing={<CalendarIcon />}
          onPress={() => pickers.show('date')}
        />
      </GroupedList>
      <WhoAndWhereSection form={form} />
      {values.isLocationUnavailable ? (
        <FormBanner icon="warning" tone="warning" messages={[LOCATION_UNAVAILABLE_MESSAGE]} />
      ) : null}
      <TelecareSection form={form} />
      <TimesSection form={form} />
      {repeat.hidingRule ? null : <RepeatSection repeat={repeat} values={values} />}
      {nextDay ? (
        <FormBanner
          icon="moon"
          tone="info"
          messages={[`This session ends the next day (${format(nextDay, LONG_DATE_FORMAT)}).`]}
        />
      ) : null}
      <CancelSessionButton form={form} />
    </>
  );
}

function TelecareSection({ form }: { readonly form: SessionFormModel }) {
  // Both conditions must hold: the feature flag is on, and the chosen service allows telehealth.
  // While no service is chosen the optional chain gives undefined, so the switch stays away until
  // then.
  const isOffered =
    featureFlagService.isEnabled('enableTelecareSession') && form.values.service?.telehealthAllowed;
  if (!isOffered) return null;
  return (
    <GroupedList>
      <SwitchRow
        label="Telecare Session"
        value={form.values.isTelecare}
        onChange={form.actions.setIsTelecare}
      />
    </GroupedList>
  );
}

/** Only for a session that may still be edited, and that no authorization planned. */
function CancelSessionButton({ form: { sessionId, rules } }: { readonly form: SessionFormModel }) {
  // The type argument lets the compiler check the route name and the params of the navigate call
  // below.
  const navigation = useNavigation<StackNavigationProp<SessionsParams>>();
  const palette = usePalette();
  // The selector takes the status alone, not the whole session, because nothing else is needed
  // here. It gives undefined for a new session and for one that the store does not hold.
  const status = useSessionsStore(({ getSessionById }) => sessionId && getSessionById(sessionId)?.status);
  // All hooks have run by this point, as React needs the same hooks in the same order on each
  // render. Early returns must stay below them.
  if (!sessionId || !status || !isSessionEditable(status)) return null;
  // Missing rules hide the button as well: as long as it is unknown whether an authorization
  // planned the session, cancelling is not offered.
  if (!rules || rules.wasScheduledAgainstAuthorization) return null;
  // The cancel screen reads the session id from encounterAssignmentId, so the key must match the
  // one it uses.
  return (
    <Touchable
      accessibilityRole="button"
      accessibilityLabel="Cancel session"
      onPress={() => navigation.navigate('CancelSession', { encounterAssignmentId: sessionId })}
      style={styles.cancel}
    >
      <Text style={[typography.headline, { color: palette.errorTextStrong }]}>Cancel Session</Text>
    </Touchable>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  // The column stays where it is when the form grows longer than the window.
  page: { scrollbarGutter: 'stable' },
  column: { paddingVertical: spacing.sm },
  cancel: { alignItems: 'center', padding: spacing.md },
});
