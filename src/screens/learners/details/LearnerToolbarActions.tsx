// What can be done on the present tab of a learner's screen, at the right of the page toolbar.
import { StyleSheet, Text, View } from 'react-native';
import { ActionMenu } from '../../../components/buttons/ActionMenu';
import { ActionMenuButton } from '../../../components/buttons/ActionMenuButton';
import { Button } from '../../../components/buttons/Button';
import { SearchField } from '../../../components/fields/SearchField';
import { Icon } from '../../../components/icons/Icon';
import { lightTheme } from '../../../ground/theme/themeTokens';
import type { LearnerDetailsTab } from '../../../routes/LearnerDetailsTab';
import type { CarePlanSearchControls } from './useCarePlanSearch';
import type { CarePlanViews } from './useCarePlanViews';
import type { ReportMenu } from './useReportMenu';

/**
 * Picks the buttons at the right of the toolbar from the tab, the editor's role and whether a
 * session may be added. The sessions tab gets one button at most; the care plan tab gets search
 * and menus, and for editors the controls that change things; other tabs get nothing. No state is
 * held here: typed text goes to search, menu choices go to views and reports, and what comes of
 * them returns as new props.
 */
export interface LearnerToolbarActionsProps {
  readonly tab: LearnerDetailsTab;
  readonly isEditor: boolean;
  readonly search: CarePlanSearchControls;
  readonly views: CarePlanViews;
  readonly reports: ReportMenu;
  readonly onAdd: () => void;
  /** Absent while no session may be added. */
  readonly onAddSession?: () => void;
}

export function LearnerToolbarActions(props: LearnerToolbarActionsProps) {
  const { tab, isEditor, search, views, reports, onAddSession } = props;
  // Without onAddSession the sessions tab falls through to the next check and gives null, so the
  // button is left out rather than shown disabled.
  if (tab === 'sessions' && onAddSession) {
    return <Button variant="primary" label="New Session" onPress={onAddSession} />;
  }
  // From here on the care plan is shown. Search and the reports menu are there for viewers too;
  // isEditor guards the View menu and Add.
  if (tab !== 'carePlan') return null;
  return (
    <>
      <View testID="care-plan-search-field">
        <SearchField
          compact
          value={search.query}
          onChangeText={search.type}
          placeholder="Search targets"
          accessibilityLabel="Search targets"
          style={styles.search}
        />
      </View>
      {isEditor ? <ViewMenu views={views} /> : null}
      <ActionMenuButton
        accessibilityLabel="More options"
        actions={reports.actions}
        onSelect={reports.select}
      />
      {isEditor ? (
        <Button variant="primary" label="Add" accessibilityLabel="Add to care plan" onPress={props.onAdd} />
      ) : null}
    </>
  );
}

/**
 * The trigger is a plain View, so its role, label and popup hint are set by hand for it to be
 * announced as a button that opens a menu. Entries and handler both come from views, so the ids
 * match.
 */
function ViewMenu({ views }: { readonly views: CarePlanViews }) {
  return (
    <ActionMenu actions={views.menu} onSelect={views.selectFromMenu}>
      <View
        accessible
        accessibilityRole="button"
        accessibilityLabel="Change care plan view"
        aria-haspopup="menu"
        style={styles.menu}
      >
        <Text style={styles.menuLabel}>View</Text>
        <Icon name="chevron-down" size={14} color={lightTheme.textSecondary} />
      </View>
    </ActionMenu>
  );
}

const styles = StyleSheet.create({
  search: { width: 200, paddingHorizontal: 0, paddingVertical: 0 },
  menu: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
    height: 32,
    paddingHorizontal: 12,
    borderWidth: 1,
    borderRadius: 8,
    borderColor: 'rgba(60,60,67,0.22)',
    backgroundColor: '#FFFFFF',
    cursor: 'pointer',
  },
  menuLabel: { fontSize: 13, lineHeight: 18, fontWeight: '600', color: lightTheme.textSecondary },
});
