// The frame around one target: its name, and the switch between its instructions and the data entry.

import { useNavigation } from '@react-navigation/native';
import { type ReactNode, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { LocalFlagMarker } from '../../../components/display/LocalFlagMarker';
import { KeyboardAvoidingContainer } from '../../../components/fields/KeyboardAvoidingContainer';
import { type Segment, SegmentedControl } from '../../../components/fields/SegmentedControl';
import { useFeatureFlagRevision } from '../../../components/hooks/useFeatureFlagRevision';
import { usePalette } from '../../../components/hooks/usePalette';
import { useIsLowWindow, useReadableColumnStyle } from '../../../components/page/layoutHooks';
import { RECORDING_PAGE } from '../../../components/page/restingHand';
import { useTitleFocus } from '../../../components/page/useTitleFocus';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { EDGE_TO_EDGE } from '../../../ground/theme/edgeToEdge';
import { CARD_AREA_STYLE, SCROLLBAR_GUTTER } from '../../../ground/theme/layoutConstants';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import { isTarget, type TargetListItem } from '../../../services/observations/TargetListItem';
import { useDataCollectionStore } from '../../../stores/observations/useDataCollectionStore';
import { useAppColorScheme } from '../../../stores/useAppearanceStore';
import { TargetInstructionsPanel } from '../instructions/TargetInstructionsPanel';
import { CloseButton, HEADER_SLOT_WIDTH } from './CloseButton';
import { SessionIdeasView } from './SessionIdeasView';

/**
 * The ideas tab is the conditional one: it needs a patient and a feature flag, while the other two
 * can be chosen for any target.
 */
type Tab = 'instructions' | 'observation' | 'ideas';

export interface TargetSidePanelProps {
  readonly target: TargetListItem;
  /** The data entry. */
  readonly children: ReactNode;
  /** Stays in sight under the data entry, where there is height for it. */
  readonly observationFooter?: ReactNode;
  readonly instructionsNote?: ReactNode;
  /**
   * Read once, when the panel mounts. A later change doesn't move the user to another tab. Ideas
   * are excluded because that tab may not be on offer.
   */
  readonly initialTab?: Exclude<Tab, 'ideas'>;
  /**
   * Without the switch nothing else changes the tab, so the panel stays on its initial one.
   */
  readonly hideSegmented?: boolean;
  /**
   * Has no effect when headerLeft is given, since that replaces the close button anyway.
   */
  readonly hideClose?: boolean;
  /**
   * True when left out. Pass false where the surroundings already keep clear of the top safe area,
   * or the space is added twice.
   */
  readonly applyTopInset?: boolean;
  /** In place of the close button. */
  readonly headerLeft?: ReactNode;
  /** Beside the data entry only. */
  readonly headerRight?: ReactNode;
  /**
   * Without it, or with an empty one, the ideas tab is not offered, whatever the flag says.
   */
  readonly patientId?: string;
  readonly carePlanGoals?: readonly unknown[];
  readonly recentSessions?: readonly unknown[];
}

/**
 * One shared array instead of a new one per drawing. The ideas request depends on the identity of
 * its lists, so a fresh empty array each time would start further requests until one had
 * succeeded.
 */
const NOTHING: readonly unknown[] = [];

/** Texts without a control can be scrolled by keyboard too. */
const KEYBOARD_SCROLL = { tabIndex: 0 } as const;

/**
 * Works out the tab and mounts only its content. Switching tabs unmounts the previous content, so
 * whatever must survive a switch can't live in the local state of the children.
 */
export function TargetSidePanel(props: TargetSidePanelProps) {
  const { patientId, applyTopInset = true } = props;
  useFeatureFlagRevision();
  const paddingTop = useSafeAreaInsets().top;
  // Read on every drawing, so the tab can come and go while the panel is open.
  const hasIdeas = Boolean(patientId) && featureFlagService.isEnabled('enableAiSessionIdeas');
  const [chosenTab, setTab] = useState<Tab>(props.initialTab ?? 'observation');
  // If the flag goes off while ideas are open, the data entry is shown instead of an empty panel.
  // The choice itself is kept, so ideas come back if the flag does.
  const tab = chosenTab === 'ideas' && !hasIdeas ? 'observation' : chosenTab;
  return (
    <View
      style={[styles.panel, { backgroundColor: usePalette().background }, applyTopInset && { paddingTop }]}
    >
      <PanelHeader {...props} isObservation={tab === 'observation'} />
      {props.hideSegmented ? null : (
        <TabSwitch target={props.target} tab={tab} hasIdeas={hasIdeas} onChange={setTab} />
      )}
      {tab === 'observation' ? <ObservationTab {...props} /> : null}
      {tab === 'instructions' ? <InstructionsTab {...props} /> : null}
      {tab === 'ideas' && patientId ? (
        <SessionIdeasView
          patientId={patientId}
          carePlanGoals={props.carePlanGoals ?? NOTHING}
          recentSessions={props.recentSessions ?? NOTHING}
        />
      ) : null}
    </View>
  );
}

/**
 * Lays out a left slot, the name and a right slot. The right slot holds headerRight on the
 * observation tab and otherwise an empty spacer of the slot's width, which keeps the name from
 * spreading to the edge.
 */
function PanelHeader(props: TargetSidePanelProps & { readonly isObservation: boolean }) {
  const navigation = useNavigation();
  const { target, hideClose = false, headerLeft, headerRight, isObservation } = props;
  // Behind it the buttons that record are near; the list of targets stands before it.
  const titleFocus = useTitleFocus();
  // Only null or undefined falls through to the close button. If nothing is left in the slot, the
  // name is aligned to the left with some padding instead of being centred.
  const left = headerLeft ?? (hideClose ? null : <CloseButton onPress={navigation.goBack} />);
  return (
    <View style={styles.header}>
      {left}
      <Text
        {...titleFocus}
        accessibilityRole="header"
        style={[styles.name, { color: usePalette().text }, !left && styles.leading]}
      >
        {target.name}
      </Text>
      {(isObservation && headerRight) || <View style={styles.spacer} />}
    </View>
  );
}

interface TabSwitchProps {
  readonly target: TargetListItem;
  readonly tab: Tab;
  readonly hasIdeas: boolean;
  readonly onChange: (tab: Tab) => void;
}

function TabSwitch({ target, tab, hasIdeas, onChange }: TabSwitchProps) {
  // Used for the visible text and the spoken one: a behavior target gives "Behavior Intervention
  // Plan tab", other types give "Instructions tab".
  const label = target.type === 'behavior' ? 'Behavior Intervention Plan' : 'Instructions';
  // Built anew for each drawing, so the push below can't add the ideas segment twice.
  const segments: Segment<Tab>[] = [
    { key: 'instructions', label, accessibilityLabel: `${label} tab`, numberOfLines: 1 },
    { key: 'observation', label: 'Observation', accessibilityLabel: 'Observation tab' },
  ];
  if (hasIdeas) {
    const corner = <LocalFlagMarker flag="enableAiSessionIdeas" />;
    segments.push({ key: 'ideas', label: 'Ideas', accessibilityLabel: 'Session Ideas tab', corner });
  }
  return (
    <SegmentedControl
      segments={segments}
      value={tab}
      onChange={onChange}
      accessibilityRole="tab"
      dark={useAppColorScheme() === 'dark'}
    />
  );
}

/**
 * The footer has two places. In a low window it scrolls along after the children, so that it takes
 * no height from the entry; otherwise it stands fixed below the scroll area.
 */
function ObservationTab({ children, observationFooter }: TargetSidePanelProps) {
  const { separator, surface } = usePalette();
  const isLow = useIsLowWindow();
  const content = (
    <ScrollView
      {...KEYBOARD_SCROLL}
      dataSet={{ ...EDGE_TO_EDGE, ...RECORDING_PAGE }}
      testID="data-collection-observation-scroll"
      style={[styles.body, CARD_AREA_STYLE]}
      contentContainerStyle={[styles.content, styles.besideBar]}
      keyboardShouldPersistTaps="handled"
    >
      {children}
      {isLow ? observationFooter : null}
    </ScrollView>
  );
  // Without a fixed footer the scroll view is returned bare, with no container that makes room for
  // the keyboard.
  if (!observationFooter || isLow) return content;
  // The footer lies inside the container, so the padding for the keyboard lifts it together with
  // the entry.
  return (
    <KeyboardAvoidingContainer
      testID="data-collection-observation-keyboard-avoiding"
      behavior="padding"
      style={styles.body}
    >
      {content}
      <View
        dataSet={EDGE_TO_EDGE}
        style={[styles.footer, { borderTopColor: separator, backgroundColor: surface }]}
      >
        {observationFooter}
      </View>
    </KeyboardAvoidingContainer>
  );
}

/**
 * Looks the target up by id in the store's list. If the list doesn't hold it, for example after
 * another session was loaded, the target from the props is shown.
 */
function InstructionsTab({ target, instructionsNote }: TargetSidePanelProps) {
  // A supervisor may have changed them since the target was opened. The list follows that.
  const listed = useDataCollectionStore(({ listItems }) =>
    listItems.filter(isTarget).find(({ id }) => id === target.id),
  );
  return (
    <ScrollView
      {...KEYBOARD_SCROLL}
      dataSet={EDGE_TO_EDGE}
      style={styles.body}
      contentContainerStyle={[styles.content, useReadableColumnStyle()]}
    >
      <TargetInstructionsPanel target={listed ?? target} instructionsNote={instructionsNote} />
    </ScrollView>
  );
}

/**
 * The order in the style arrays counts: besideBar comes after content and overrides only its right
 * padding, taking off the width of the scrollbar gutter. The left side keeps the full spacing.
 */
const styles = StyleSheet.create({
  panel: { flex: 1 },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: 52,
    paddingHorizontal: spacing.sm,
    paddingVertical: spacing.xs,
  },
  name: { ...typography.headline, flex: 1, minWidth: 0, textAlign: 'center' },
  leading: { textAlign: 'left', paddingLeft: spacing.sm },
  spacer: { width: HEADER_SLOT_WIDTH },
  body: { flex: 1 },
  content: { gap: spacing.md, padding: spacing.md },
  besideBar: { paddingRight: spacing.md - SCROLLBAR_GUTTER },
  footer: { borderTopWidth: StyleSheet.hairlineWidth },
});
