// The format buttons above a composed sentence. Pressing one with the mouse leaves the focus, and with it the selection,
// in the text box.
import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { useHover } from '../../../components/hooks/useHover';
import { usePalette } from '../../../components/hooks/usePalette';
import {
  BoldIcon,
  BulletedListIcon,
  Heading1Icon,
  Heading2Icon,
  Heading3Icon,
  ItalicIcon,
  NumberedListIcon,
  ResetIcon,
  type StatusIconComponent,
} from '../../../components/icons/statusIcons';
import { borderRadius, spacing } from '../../../ground/theme/themeTokens';
import type { NoteMark } from '../../../services/notes/markup/noteBlocks';
import type { ChosenLineKind } from './formatDraft';
import type { LineKind } from './NoteDraft';

/**
 * The toolbar keeps no state of its own: what is on comes from the draft, and each press is only
 * reported.
 */
export interface FormatToolbarProps {
  /** Of all selected lines; null without focus. */
  readonly lineKind: LineKind | null;
  /**
   * A mark is listed when all of the targeted text has it, so a partly bold selection shows Bold
   * as off.
   */
  readonly marks: readonly NoteMark[];
  /**
   * Also called for the kind that is already on. The caller turns such lines back into paragraphs,
   * which is why there is no button for a paragraph.
   */
  readonly onLineKind: (kind: ChosenLineKind) => void;
  readonly onMark: (mark: NoteMark) => void;
  /** Given while the sentence differs from the generated one. */
  readonly onReset?: () => void;
}

/**
 * `as const` keeps the kinds as literals; as plain strings they couldn't be passed to
 * `onLineKind`.
 */
const HEADINGS = [
  { kind: 'h', name: 'Heading 1', icon: Heading1Icon },
  { kind: 'i', name: 'Heading 2', icon: Heading2Icon },
  { kind: 'j', name: 'Heading 3', icon: Heading3Icon },
] as const;

const ICON_SIZE = 16;

/**
 * Browsers move the focus on mouse down, before the press is reported. Preventing that default
 * keeps the box from blurring, which would clear `lineKind` and `marks` in the middle of a press.
 * The reset group is left out altogether without `onReset`, and no divider precedes it, as it
 * stands apart at the far end.
 */
export function FormatToolbar({ lineKind, marks, onLineKind, onMark, onReset }: FormatToolbarProps) {
  return (
    <View
      role="toolbar"
      accessibilityLabel="Format"
      onMouseDown={(event) => event.preventDefault()}
      style={styles.toolbar}
    >
      <FormatToolbarGroup name="Headings">
        {HEADINGS.map(({ kind, name, icon }) => (
          <FormatToolbarButton
            key={kind}
            name={name}
            isOn={lineKind === kind}
            onPress={() => onLineKind(kind)}
            icon={icon}
          />
        ))}
      </FormatToolbarGroup>
      <FormatToolbarDivider between="Headings-Text styles" />
      <FormatToolbarGroup name="Text styles">
        <FormatToolbarButton
          name="Bold"
          isOn={marks.includes('bold')}
          onPress={() => onMark('bold')}
          icon={BoldIcon}
        />
        <FormatToolbarButton
          name="Italic"
          isOn={marks.includes('italic')}
          onPress={() => onMark('italic')}
          icon={ItalicIcon}
        />
      </FormatToolbarGroup>
      <FormatToolbarDivider between="Text styles-Lists" />
      <FormatToolbarGroup name="Lists">
        <FormatToolbarButton
          name="Bulleted list"
          isOn={lineKind === 'b'}
          onPress={() => onLineKind('b')}
          icon={BulletedListIcon}
        />
        <FormatToolbarButton
          name="Numbered list"
          isOn={lineKind === 'n'}
          onPress={() => onLineKind('n')}
          icon={NumberedListIcon}
        />
      </FormatToolbarGroup>
      {onReset ? (
        <View style={styles.atEnd}>
          <FormatToolbarGroup name="Reset">
            <FormatToolbarButton name="Reset to generated" onPress={onReset} icon={ResetIcon} />
          </FormatToolbarGroup>
        </View>
      ) : null}
    </View>
  );
}

/**
 * The name is read out by screen readers and is also part of the test id, so renaming a group
 * changes both.
 */
function FormatToolbarGroup({ name, children }: { readonly name: string; readonly children: ReactNode }) {
  return (
    <View testID={`format-group-${name}`} role="group" accessibilityLabel={name} style={styles.group}>
      {children}
    </View>
  );
}

/**
 * `between` only makes the test id unique, as in 'format-divider-Text styles-Lists'; nothing of it
 * is shown.
 */
function FormatToolbarDivider({ between }: { readonly between: string }) {
  return (
    <View
      testID={`format-divider-${between}`}
      style={[styles.divider, { backgroundColor: usePalette().separator }]}
    />
  );
}

interface FormatToolbarButtonProps {
  readonly name: string;
  /**
   * Left out by a button that acts once, such as the reset, which is then announced as not
   * selected.
   */
  readonly isOn?: boolean;
  readonly onPress: () => void;
  readonly icon: StatusIconComponent;
}

/**
 * The icon is renamed because JSX takes a lowercase tag for a built-in element and not for a
 * component.
 */
function FormatToolbarButton({ name, isOn = false, onPress, icon: FaceIcon }: FormatToolbarButtonProps) {
  const palette = usePalette();
  const { isHovered, hoverProps } = useHover();
  // Comes last in the list of styles, so a button that is on keeps its fill while the pointer is
  // over it.
  const onFace = { backgroundColor: palette.surfaceHighlight, borderColor: palette.primaryDark };
  return (
    <Touchable
      {...hoverProps}
      accessibilityRole="button"
      accessibilityLabel={name}
      accessibilityState={{ selected: isOn }}
      onPress={onPress}
      style={styles.button}
    >
      <View
        testID={`format-face-${name}`}
        style={[styles.face, isHovered && { backgroundColor: palette.controlFill }, isOn && onFace]}
      >
        <FaceIcon size={ICON_SIZE} color={isOn ? palette.primaryTextStrong : palette.textSecondary} />
      </View>
    </Touchable>
  );
}

/**
 * The pressed area is larger than what is drawn: a face of 32 in a button of 38 by 44 leaves 3 at
 * each side and 6 above and below. The face has its border at all times, transparent while off, so
 * that turning a button on doesn't shift its icon.
 */
const styles = StyleSheet.create({
  toolbar: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', padding: 2 },
  group: { flexDirection: 'row' },
  divider: { width: 1, height: 20, marginHorizontal: spacing.xs },
  atEnd: { marginLeft: 'auto' },
  button: { width: 38, height: 44, alignItems: 'center', justifyContent: 'center' },
  face: {
    width: 32,
    height: 32,
    alignItems: 'center',
    justifyContent: 'center',
    borderWidth: 1,
    borderColor: 'transparent',
    borderRadius: borderRadius.xs,
  },
});
