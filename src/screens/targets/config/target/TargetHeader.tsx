// Names the target and offers what can be done with it; while its configuration is being edited, only to save or drop the edits.
import { useNavigation } from '@react-navigation/native';
import { StyleSheet } from 'react-native';
import { ActionMenuButton } from '../../../../components/buttons/ActionMenuButton';
import { Button } from '../../../../components/buttons/Button';
import { StatusChip } from '../../../../components/display/StatusChip';
import { DesktopPageToolbar } from '../../../../components/headers/DesktopPageToolbar';
import { ScreenHeader } from '../../../../components/headers/ScreenHeader';
import { usePalette } from '../../../../components/hooks/usePalette';
import { goalStatusDisplay } from '../../../../components/icons/goalStatusDisplay';
import { useIsDesktop } from '../../../../components/page/layoutHooks';
import { spacing } from '../../../../ground/theme/themeTokens';
import { placeText } from '../../../carePlan/placeText';
import { HistoryAddToolbarActions } from '../../history/add/HistoryAddToolbarActions';
import { historyAddActions } from '../../history/add/historyAddActions';
import type { HistoryNavigation } from '../../history/dataPointRoutes';
import { BreadcrumbAboveCards, BreadcrumbTitle } from '../header/BreadcrumbTitle';
import { TargetStatusBadge } from '../header/TargetStatusBadge';
import { addableMeasure } from './addableMeasure';
import type { TargetForm } from './useTargetForm';
import { useTargetMenu } from './useTargetMenu';

export type TargetTab = 'history' | 'configuration';

interface TargetHeaderProps {
  readonly form: TargetForm;
  /**
   * Read by the desktop header alone, which offers its add actions only on the history tab.
   */
  readonly tab: TargetTab;
  readonly canEditCarePlan: boolean;
}

const TITLE = 'Target Details';

/**
 * Each layout is a component of its own, because they call different hooks and a hook can't be
 * called conditionally. Both take the name, the path and the status from the stored target, so
 * these change only once an edit is saved; the edits themselves show through isDirty, isSaving and
 * canSave.
 */
export function TargetHeader(props: TargetHeaderProps) {
  return useIsDesktop() ? <DesktopHeader {...props} /> : <NarrowHeader {...props} />;
}

function DesktopHeader({ form, tab, canEditCarePlan }: TargetHeaderProps) {
  const { saved, isDirty, isSaving, canSave, savedStatus } = form;
  const navigation = useNavigation<HistoryNavigation>();
  const palette = usePalette();
  const menu = useTargetMenu(form, canEditCarePlan);
  const status = goalStatusDisplay(savedStatus);
  // Put together on each draw, but shown only on the history tab while nothing is edited. The
  // measure passed is the one that new data are taken by, so a DTT target with a prompting
  // workflow goes in as "Prompt".
  const addActions = historyAddActions({
    targetId: saved.form.id,
    targetName: saved.form.name,
    formOfMeasure: addableMeasure(saved.form),
    patientName: saved.form.patientName,
    normalisedStatus: savedStatus,
    navigation,
    showComment: true,
    canEditCarePlan,
    hasData: form.hasData,
  });
  // The toolbar has two states. With unsaved edits it has no way back and no menu, just Cancel and
  // OK, so that the edits are settled first. Without them it has the way back, the add actions on
  // the history tab, and the menu if that has entries. The breadcrumb stays the same in both and
  // starts with the patient, whom the toolbar doesn't name.
  return (
    <>
      <DesktopPageToolbar
        title={saved.form.name || TITLE}
        onBack={isDirty ? undefined : navigation.goBack}
        chip={<StatusChip label={status.label} accent={status.color} />}
        actions={(collapsed) =>
          isDirty ? (
            <>
              <Button label="Cancel" disabled={isSaving} onPress={form.cancel} />
              <Button
                label="OK"
                accessibilityLabel="Save configuration"
                variant="primary"
                disabled={!canSave}
                loading={isSaving}
                loadingLabel="Saving…"
                onPress={form.save}
              />
            </>
          ) : (
            <>
              {tab === 'history' ? (
                <HistoryAddToolbarActions actions={addActions} collapsed={collapsed} />
              ) : null}
              {menu.actions.length > 0 ? (
                <ActionMenuButton
                  actions={menu.actions}
                  onSelect={menu.select}
                  accessibilityLabel="More actions"
                />
              ) : null}
            </>
          )
        }
      />
      <BreadcrumbAboveCards
        path={placeText(saved.form.patientName, pathOf(form))}
        title={saved.form.name}
        theme={palette}
        style={styles.breadcrumb}
      />
    </>
  );
}

/**
 * Pays no heed to the tab, as no add actions are offered in this header. The patient's name is the
 * title, with "Target Details" as the subtitle; without a patient's name "Target Details" becomes
 * the title and there is no subtitle.
 */
function NarrowHeader({ form, canEditCarePlan }: TargetHeaderProps) {
  const { saved, isDirty, isSaving, canSave, savedStatus } = form;
  const { name, patientName } = saved.form;
  const { goBack } = useNavigation();
  const palette = usePalette();
  const menu = useTargetMenu(form, canEditCarePlan);
  // A running save shows in the text, while the label stays the same throughout.
  const save = {
    text: isSaving ? 'Saving…' : 'OK',
    label: 'Save configuration',
    disabled: !canSave,
    onPress: form.save,
  };
  // Used only when the menu has entries and nothing is being edited, so the button never opens an
  // empty menu.
  const more = {
    icon: 'ellipsis-horizontal',
    label: 'More actions',
    menuActions: menu.actions,
    onSelectMenuAction: menu.select,
  };
  // Either Cancel or the way back, never both, so that this header can't be used to leave with
  // unsaved edits. The two take different props of ScreenHeader, which is why a whole object is
  // spread.
  const leading = isDirty
    ? { leadingAction: { text: 'Cancel', label: 'Cancel', onPress: form.cancel } }
    : { onBack: goBack };
  return (
    <ScreenHeader
      flat
      title={patientName || TITLE}
      subtitle={patientName ? TITLE : undefined}
      {...leading}
      trailingActions={isDirty ? [save] : menu.actions.length > 0 ? [more] : []}
    >
      <TargetStatusBadge status={savedStatus} />
      <BreadcrumbTitle path={pathOf(form)} title={name} theme={palette} />
    </ScreenHeader>
  );
}

/**
 * Runs from the widest to the narrowest: domain, subdomain, goal. The desktop header puts the
 * patient in front of it.
 */
const pathOf = ({ saved: { form } }: TargetForm): string =>
  placeText(form.domainName, form.subDomainName, form.goalName);

const styles = StyleSheet.create({
  breadcrumb: { paddingTop: spacing.smd },
});
