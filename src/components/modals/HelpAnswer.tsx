// Lays out the text of a help answer: lead paragraphs, a boxed list of rules, and closing notes with icons.
import { StyleSheet, Text, View } from 'react-native';
import { borderRadius, spacing, type ThemePalette, typography } from '../../ground/theme/themeTokens';
import { capitalizeFirst } from '../../shared/text/typedText';
import { Icon } from '../icons/Icon';
import { useFontScale } from '../page/layoutHooks';

/**
 * Splits the answer into paragraphs and cuts the list at the first and the last bulleted one. What
 * comes before is drawn as bold lead text, what lies between as rows in a bordered box, and what
 * follows as notes with an icon. An answer with no bullet skips all this and becomes body text.
 * Paragraph texts are the React keys, so within a section they should differ.
 */
export interface HelpAnswerProps {
  readonly answer: string;
  readonly noteIcons?: readonly string[];
  readonly testID: string;
  readonly theme: ThemePalette;
}

/**
 * The space belongs to the marker: "•text" without it is an ordinary paragraph. Its length is also
 * what gets cut off the front of a rule.
 */
const BULLET = '• ';
const DETAIL_SEPARATOR = ': ';
const NOTE_ICON_SIZE = 18;
const SMALL_TYPE = typography.footnote;

export function HelpAnswer({ answer, noteIcons = [], testID, theme }: HelpAnswerProps) {
  // Splits at exactly two line breaks. A third one would stay at the head of the next paragraph
  // and keep a bullet there from being recognised.
  const paragraphs = answer.split('\n\n');
  const isRule = (paragraph: string) => paragraph.startsWith(BULLET);
  const firstRule = paragraphs.findIndex(isRule);
  // One past the last rule, ready for `slice`. For lead, rule, plain, rule, note, `firstRule` is 1
  // and this is 4, so the box holds paragraphs 1 to 3, the plain one included, and the note is
  // paragraph 4. Without rules it is -1 + 1 = 0.
  const afterRules = paragraphs.findLastIndex(isRule) + 1;
  if (firstRule < 0)
    return <Paragraphs texts={paragraphs} style={[typography.body, { color: theme.text }]} />;
  return (
    <View style={styles.answer}>
      <Paragraphs texts={paragraphs.slice(0, firstRule)} style={[styles.lead, { color: theme.text }]} />
      <View testID={`${testID}-rules`} style={[styles.rules, { borderColor: theme.separator }]}>
        {paragraphs.slice(firstRule, afterRules).map((paragraph, index) => (
          <View key={paragraph}>
            {index > 0 ? <View style={[styles.hairline, { backgroundColor: theme.separator }]} /> : null}
            <HelpRuleRow paragraph={paragraph} theme={theme} />
          </View>
        ))}
      </View>
      {paragraphs.slice(afterRules).map((paragraph, index) => (
        <HelpNote
          key={paragraph}
          text={paragraph}
          icon={noteIcons[index] ?? 'information-circle-outline'}
          theme={theme}
        />
      ))}
    </View>
  );
}

function Paragraphs({ texts, style }: { readonly texts: readonly string[]; readonly style: object }) {
  return (
    <View style={styles.answer}>
      {texts.map((text) => (
        <Text key={text} style={style}>
          {text}
        </Text>
      ))}
    </View>
  );
}

/**
 * The group's label joins the two parts again, so a screen reader gets the rule as one phrase.
 * `filter(Boolean)` drops an absent part and with it the separator.
 */
function HelpRuleRow({ paragraph, theme }: { readonly paragraph: string; readonly theme: ThemePalette }) {
  const { title, detail } = splitRule(paragraph);
  return (
    <View
      role="group"
      accessibilityLabel={[title, detail].filter(Boolean).join(DETAIL_SEPARATOR)}
      style={styles.rule}
    >
      {title ? <Text style={[typography.callout, { color: theme.text }]}>{title}</Text> : null}
      {detail ? <Text style={[typography.subhead, { color: theme.textSecondary }]}>{detail}</Text> : null}
    </View>
  );
}

/** A paragraph without its bullet, between two rules, is a detail only. */
function splitRule(paragraph: string): { title?: string; detail?: string } {
  if (!paragraph.startsWith(BULLET)) return { detail: paragraph };
  const rule = paragraph.slice(BULLET.length);
  // Only the first separator counts: "it is active: or kept" becomes the title "It is active" and
  // the detail "Or kept". A result of -1 (none) or 0 (nothing before it) makes the whole rule a
  // title, so a title is never empty because of a leading separator.
  const end = rule.indexOf(DETAIL_SEPARATOR);
  if (end <= 0) return { title: capitalizeFirst(rule) };
  return {
    title: capitalizeFirst(rule.slice(0, end)),
    detail: capitalizeFirst(rule.slice(end + DETAIL_SEPARATOR.length)),
  };
}

interface HelpNoteProps {
  readonly text: string;
  readonly icon: string;
  readonly theme: ThemePalette;
}

function HelpNote({ text, icon, theme }: HelpNoteProps) {
  // Icon size and offset both grow with the font scale, so they keep pace with enlarged text. With
  // a line height of 20 the offset would be (20 - 18) / 2 = 1, and 1.5 at a scale of 1.5.
  const fontScale = useFontScale();
  // Lines the icon up with the first line of the text.
  const marginTop = ((SMALL_TYPE.lineHeight - NOTE_ICON_SIZE) / 2) * fontScale;
  return (
    <View role="group" accessibilityLabel={text} style={styles.note}>
      <Icon name={icon} size={NOTE_ICON_SIZE * fontScale} color={theme.textSecondary} style={{ marginTop }} />
      <Text style={[styles.noteText, { color: theme.textSecondary }]}>{text}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  answer: { gap: spacing.smd },
  lead: { ...SMALL_TYPE, fontWeight: '700' },
  rules: { borderWidth: 1, borderRadius: borderRadius.smd },
  hairline: { height: StyleSheet.hairlineWidth },
  rule: { gap: 2, padding: spacing.smd },
  note: { flexDirection: 'row', gap: spacing.sm },
  noteText: { ...SMALL_TYPE, flex: 1 },
});
