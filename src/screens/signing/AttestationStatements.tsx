// What a signer agrees to with the button that records an electronic signature.
import { StyleSheet, Text, View } from 'react-native';
import { usePalette } from '../../components/hooks/usePalette';
import { spacing, typography } from '../../ground/theme/themeTokens';

/** What everybody who signs a session's note agrees to. */
export const SESSION_IS_ACCURATE = 'I confirmed the session details and data are accurate.';

/**
 * The texts that the statements are built from. The caller supplies all of them; nothing is looked
 * up here.
 */
export interface AttestationStatementsProps {
  /** Trimmed; empty when it isn't known. */
  readonly signerFirstName: string;
  /**
   * Quoted in the consent, so it has to match the words on the button that the signer presses.
   */
  readonly buttonLabel: string;
  /**
   * Each text is also its React key, so the same statement must not appear twice.
   */
  readonly statements: readonly string[];
}

/**
 * The consent ends in a colon and leads into the list, so it has to stand directly above it. The
 * bullets are hidden from screen readers, which already learn of the items from the list roles.
 */
export function AttestationStatements(props: AttestationStatementsProps) {
  const { signerFirstName, buttonLabel, statements } = props;
  const { text } = usePalette();
  const style = [typography.subhead, { color: text }];
  return (
    <View style={styles.block}>
      <Text style={style}>{electronicSignatureConsent(signerFirstName, buttonLabel)}</Text>
      <View role="list" style={styles.list}>
        {statements.map((statement) => (
          <View key={statement} role="listitem" style={styles.item}>
            <Text aria-hidden style={style}>
              •
            </Text>
            <Text style={[style, styles.statement]}>{statement}</Text>
          </View>
        ))}
      </View>
    </View>
  );
}

export function electronicSignatureConsent(firstName: string, buttonLabel: string): string {
  const signer = firstName ? `I, ${firstName},` : 'I';
  return (
    `By clicking ${buttonLabel}: ${signer} hereby acknowledge that I'm completing an electronic signature. ` +
    'In addition, I agree to be legally bound to this document and the following statements:'
  );
}

const styles = StyleSheet.create({
  block: { gap: spacing.sm, marginHorizontal: spacing.md, marginVertical: spacing.sm },
  list: { gap: spacing.xs },
  item: { flexDirection: 'row', gap: spacing.sm },
  statement: { flex: 1 },
});
