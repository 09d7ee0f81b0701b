/*
 * Draws ScreenHeader in four configurations and DesktopPageToolbar in its three variants, all with
 * fixed content. The handlers passed in are the shared no-op, except for the toolbar's tabs. Each
 * SampleToolbar keeps its own active tab, so a choice made in one variant leaves the other two as
 * they are.
 */
import { useState } from 'react';
import { lightTheme } from '../../ground/theme/themeTokens';
import { ActionMenuButton } from '../buttons/ActionMenuButton';
import { Button } from '../buttons/Button';
import { StatusChip } from '../display/StatusChip';
import { DesktopPageToolbar, type DesktopPageToolbarProps } from '../headers/DesktopPageToolbar';
import { ScreenHeader } from '../headers/ScreenHeader';
import { ToolbarTab } from '../headers/ToolbarTab';
import { GallerySection, Sample } from './GallerySection';
import { MENU_ACTIONS, nothing } from './samples';

/**
 * A label is the key, the text and the selected value of its tab at once, so no two may be equal.
 */
const TABS = ['CARE PLAN', 'SESSIONS', 'PROFILE'] as const;

/**
 * The pageHeader sample needs onLight: that variant draws in light colours but paints no
 * background, so in a dark app it would stand on the dark page. The bar paints its own surface and
 * twoRow its own gradient.
 */
export function HeaderSection() {
  return (
    <GallerySection title="Headers">
      <Sample name="ScreenHeader" width={420}>
        <ScreenHeader
          title="Session details"
          onBack={nothing}
          backLabel="Home"
          subtitle="Tuesday, 9:30 AM"
          trailingActions={[
            { icon: 'filter-outline', label: 'Filter', badgeCount: 3, onPress: nothing },
            {
              icon: 'ellipsis-horizontal',
              label: 'More',
              menuActions: MENU_ACTIONS,
              onSelectMenuAction: nothing,
            },
          ]}
        />
        <ScreenHeader
          title="New session"
          flat
          leadingAction={{ text: 'Cancel', onPress: nothing }}
          trailingActions={[{ text: 'Save', disabled: true, onPress: nothing }]}
        />
        <ScreenHeader
          title="Learners"
          titleLeft
          trailingActions={[{ icon: 'add', text: 'Add', pill: true, label: 'Add learner', onPress: nothing }]}
        />
        <ScreenHeader title="Settings" largeTitle />
      </Sample>
      <Sample name="DesktopPageToolbar: bar" width="100%">
        <SampleToolbar />
      </Sample>
      <Sample name="DesktopPageToolbar: pageHeader" width="100%" onLight>
        <SampleToolbar variant="pageHeader" />
      </Sample>
      <Sample name="DesktopPageToolbar: twoRow" width="100%">
        <SampleToolbar variant="twoRow" />
      </Sample>
    </GallerySection>
  );
}

/**
 * The variant stays optional through Pick. The first sample passes none, which shows the toolbar's
 * default.
 */
function SampleToolbar({ variant }: Pick<DesktopPageToolbarProps, 'variant'>) {
  // The explicit string type is needed: inferred from TABS[0], the state would accept only 'CARE
  // PLAN' and setActive(tab) would not compile.
  const [active, setActive] = useState<string>(TABS[0]);
  // When the toolbar reports a narrow title row, the actions function drops "Paper data" and keeps
  // the primary button and the menu, so resizing the window shows both sets.
  return (
    <DesktopPageToolbar
      variant={variant}
      title="Ada Lovelace"
      subtitle="Learner since March 2024"
      breadcrumb={{ parentLabel: 'Learners', onParentPress: nothing }}
      onBack={nothing}
      chip={<StatusChip label="Active" accent={lightTheme.statusInProgress} small />}
      actions={(collapsed) => (
        <>
          {collapsed ? null : <Button label="Paper data" onPress={nothing} />}
          <Button label="Add session" variant="primary" onPress={nothing} />
          <ActionMenuButton actions={MENU_ACTIONS} onSelect={nothing} accessibilityLabel="More options" />
        </>
      )}
      tabs={TABS.map((tab) => (
        <ToolbarTab
          key={tab}
          label={tab}
          active={tab === active}
          badge={tab === 'SESSIONS'}
          onPress={() => setActive(tab)}
        />
      ))}
    />
  );
}
