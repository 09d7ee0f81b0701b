// The header of a learner's screen: who it is, the tabs, and what can be done on the present tab. Wide windows have the page
// toolbar, narrow ones a band of their own.
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { LinearGradient } from '../../../components/display/LinearGradient';
import { DesktopPageToolbar } from '../../../components/headers/DesktopPageToolbar';
import { HeaderActionButton } from '../../../components/headers/HeaderActionButton';
import { ToolbarTab } from '../../../components/headers/ToolbarTab';
import { UnreadCommentsDot, withUnreadCommentsLabel } from '../../../components/headers/unreadComments';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { useIsDesktop } from '../../../components/page/layoutHooks';
import { useTopInset } from '../../../components/page/windowControlsInset';
import { HEADER_MAX_FONT_SCALE } from '../../../ground/theme/layoutConstants';
import { lightTheme, spacing, typography } from '../../../ground/theme/themeTokens';
import type { LearnerDetailsTab } from '../../../routes/LearnerDetailsTab';
import { AllergiesBadge } from '../profile/AllergiesBadge';
import { LearnerToolbarActions, type LearnerToolbarActionsProps } from './LearnerToolbarActions';

/**
 * Draws the top of a learner's screen in one of two layouts: a desktop window fills the shared
 * page toolbar, another gets a title row with a tab bar below it. Both take the same props and
 * keep no state, so the shown tab, the search and the menus belong to the caller and change
 * through its callbacks. A third component draws only the coloured band, for the time before there
 * is a name. The tab list and the gradient are shared, which keeps the layouts alike.
 */
export interface LearnerHeaderProps extends LearnerToolbarActionsProps {
  readonly name: string;
  /**
   * Empty when there is nothing to say; both layouts then leave it out.
   */
  readonly subtitle: string;
  /** Null when they could not be read, absent without any. */
  readonly allergies: string | null | undefined;
  readonly showTab: (tab: LearnerDetailsTab) => void;
  readonly hasUnreadComments: boolean;
  readonly onBack: () => void;
  readonly onShowLearners: () => void;
}

/**
 * The order here is the order on screen in both layouts. The keys are compared with the shown tab,
 * and 'carePlan' is also the one that carries the mark for unread comments.
 */
const TABS: readonly { readonly key: LearnerDetailsTab; readonly label: string }[] = [
  { key: 'carePlan', label: 'CARE PLAN' },
  { key: 'sessions', label: 'SESSIONS' },
  { key: 'profile', label: 'PROFILE' },
];

/**
 * Used by the styles of the narrow header and by the height of the empty band, so both change
 * together.
 */
const ROW_HEIGHT = 60;
const TAB_BAR_HEIGHT = 36;

/**
 * The two layouts are different components, so crossing the desktop limit unmounts one and mounts
 * the other.
 */
export function LearnerHeader(props: LearnerHeaderProps) {
  return useIsDesktop() ? <WideHeader {...props} /> : <NarrowHeader {...props} />;
}

/** The band of the header while there is nobody to name yet. */
export function LearnerHeaderBand() {
  const palette = usePalette();
  // Adds up to the height of the narrow header: with a top inset of 20 it is 20 + 60 + 36 = 116.
  // The content below therefore doesn't jump when the name arrives.
  const height = useTopInset() + ROW_HEIGHT + TAB_BAR_HEIGHT;
  const isDesktop = useIsDesktop();
  return (
    <LinearGradient {...ACROSS} colors={bandColors(isDesktop ? lightTheme : palette)} style={{ height }} />
  );
}

/**
 * The band takes its colours from lightTheme whatever the palette is, as LearnerHeaderBand does on
 * a desktop. An empty subtitle is turned into undefined for the toolbar. Only undefined allergies
 * leave the chip out; null still draws the badge, since unknown allergies must not look like none.
 */
function WideHeader(props: LearnerHeaderProps) {
  const { name, subtitle, allergies, tab, showTab, hasUnreadComments } = props;
  return (
    <LinearGradient {...ACROSS} colors={bandColors(lightTheme)} style={styles.wideBand}>
      <DesktopPageToolbar
        variant="pageHeader"
        title={name}
        subtitle={subtitle || undefined}
        breadcrumb={{ parentLabel: 'Learners', onParentPress: props.onShowLearners }}
        onBack={props.onBack}
        chip={allergies === undefined ? undefined : <AllergiesBadge allergies={allergies} />}
        actions={<LearnerToolbarActions {...props} />}
        tabs={TABS.map(({ key, label }) => (
          <ToolbarTab
            key={key}
            label={label}
            active={key === tab}
            badge={key === 'carePlan' && hasUnreadComments}
            onPress={() => showTab(key)}
          />
        ))}
      />
    </LinearGradient>
  );
}

/**
 * Follows the palette, unlike the wide layout, and hands it to the allergies badge as well. Action
 * buttons are drawn on the care plan tab only; on the others the title block takes their room.
 */
function NarrowHeader(props: LearnerHeaderProps) {
  const { name, subtitle, allergies, onBack } = props;
  const palette = usePalette();
  // Made ahead because it has two possible places: alone under the name, or in a row beside the
  // allergies badge. Without a subtitle it is null, and the badge can stand there by itself.
  const subtitleText = subtitle ? (
    <Text numberOfLines={1} style={[styles.subtitle, { color: palette.textSecondary }]}>
      {subtitle}
    </Text>
  ) : null;
  // useTopInset is a hook called inside the JSX, so this element must stay unconditional. The
  // title's font scale is capped because the row has a fixed height and would cut off larger text.
  return (
    <LinearGradient {...ACROSS} colors={bandColors(palette)} style={{ paddingTop: useTopInset() }}>
      <View style={styles.row}>
        <Touchable
          accessibilityRole="button"
          accessibilityLabel="Go back"
          onPress={onBack}
          style={styles.back}
        >
          <Icon name="chevron-back" size={24} color={palette.primaryTextStrong} />
        </Touchable>
        <View style={styles.titleBlock}>
          <Text
            accessibilityRole="header"
            numberOfLines={1}
            maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
            style={[typography.title3, { color: palette.text }]}
          >
            {name}
          </Text>
          {allergies === undefined ? (
            subtitleText
          ) : (
            <View testID="header-subtitle-row" style={styles.subtitleRow}>
              {subtitleText}
              <AllergiesBadge allergies={allergies} theme={palette} />
            </View>
          )}
        </View>
        {props.tab === 'carePlan' ? <NarrowActions {...props} /> : null}
      </View>
      <TabBar {...props} />
    </LinearGradient>
  );
}

/**
 * The search button calls the same toggle in both states; only its icon, label and colour tell
 * whether it opens or closes. The button for the view is for editors only, while search and the
 * menu of reports are there for everyone.
 */
function NarrowActions({ search, isEditor, views, reports }: LearnerHeaderProps) {
  const { error } = usePalette();
  return (
    <View style={styles.actions}>
      <HeaderActionButton
        action={
          search.isOpen
            ? { icon: 'close', color: error, label: 'Close search', onPress: search.toggle }
            : { icon: 'search', label: 'Search targets', onPress: search.toggle }
        }
      />
      {isEditor ? (
        <HeaderActionButton
          action={{ icon: 'options-outline', label: 'Change care plan view', onPress: views.openSelector }}
        />
      ) : null}
      <HeaderActionButton
        action={{
          icon: 'ellipsis-vertical',
          label: 'More options',
          menuActions: reports.actions,
          onSelectMenuAction: reports.select,
        }}
      />
    </View>
  );
}

function TabBar({ tab, showTab, hasUnreadComments }: LearnerHeaderProps) {
  const palette = usePalette();
  return (
    <View role="tablist" style={styles.tabs}>
      {TABS.map(({ key, label }) => {
        const isSelected = key === tab;
        // Besides the dot, this goes into the accessible label, so the unread comments are also
        // announced and not only seen.
        const hasDot = key === 'carePlan' && hasUnreadComments;
        // The line below an unselected tab is transparent rather than absent. Its 3 units of
        // height stay reserved, and the labels don't move when the selection does.
        return (
          <Touchable
            key={key}
            accessibilityRole="tab"
            accessibilityLabel={withUnreadCommentsLabel(`${label} tab`, hasDot)}
            accessibilityState={{ selected: isSelected }}
            onPress={() => showTab(key)}
            style={[styles.tab, { borderBottomColor: isSelected ? palette.primary : 'transparent' }]}
          >
            <Text
              numberOfLines={1}
              maxFontSizeMultiplier={HEADER_MAX_FONT_SCALE}
              style={[
                styles.tabLabel,
                { color: isSelected ? palette.primaryTextStrong : palette.textTertiaryStronger },
              ]}
            >
              {label}
            </Text>
            {hasDot ? <UnreadCommentsDot /> : null}
          </Touchable>
        );
      })}
    </View>
  );
}

/**
 * Runs from the left edge to the right at half height. This and bandColors stand below the
 * components that use them, which works because they are read only while rendering, after the
 * module has been evaluated.
 */
const ACROSS = { start: { x: 0, y: 0.5 }, end: { x: 1, y: 0.5 } };
/**
 * Takes anything with the two gradient colours, so lightTheme and the palette both fit. The order
 * counts: the first colour lies at the left.
 */
const bandColors = ({ gradientStart, gradientEnd }: { gradientStart: string; gradientEnd: string }) => [
  gradientStart,
  gradientEnd,
];

/**
 * The row and the tab bar take their heights from the constants that the empty band adds up, so a
 * height written here directly would break the match. The subtitle may shrink, which leaves room
 * for the allergies badge beside a long one.
 */
const styles = StyleSheet.create({
  wideBand: { borderBottomWidth: StyleSheet.hairlineWidth, borderBottomColor: lightTheme.separator },
  row: { flexDirection: 'row', alignItems: 'center', height: ROW_HEIGHT, paddingHorizontal: spacing.sm },
  back: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  titleBlock: { flex: 1, minWidth: 0 },
  subtitle: { ...typography.caption1, flexShrink: 1 },
  subtitleRow: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  actions: { flexDirection: 'row', alignItems: 'center' },
  tabs: { flexDirection: 'row', height: TAB_BAR_HEIGHT },
  tab: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 4,
    borderBottomWidth: 3,
  },
  tabLabel: { ...typography.caption1, fontWeight: '700', letterSpacing: 0.6 },
});
