// The checked servers one below the other. A row whose certificates were seen opens to show them.
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Touchable } from '../../../components/buttons/Touchable';
import { usePalette } from '../../../components/hooks/usePalette';
import { Icon } from '../../../components/icons/Icon';
import { spacing, typography } from '../../../ground/theme/themeTokens';
import type { NetworkCheckResult } from '../../../services/networkDiagnostics/networkCheckTypes';
import { STATUS_COLORS, STATUS_ICONS, serviceVerdictText } from './networkCheckTexts';

/**
 * How many leading characters of a fingerprint are shown. A shorter value, such as 'ab', appears
 * whole, and the ellipsis follows it all the same.
 */
const FINGERPRINT_DIGITS = 16;

/**
 * Keeps the opened rows here by `key` and not inside the rows. When `results` turns empty and
 * later fills again, the rows are unmounted and mounted anew, yet those with a known key come back
 * open.
 */
export function NetworkServiceRows({ results }: { readonly results: readonly NetworkCheckResult[] }) {
  const palette = usePalette();
  // Keys of the open rows. A key may stay in the set while no result carries it, which does no
  // more than wait for that result to return.
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set());
  const toggle = (key: string) => {
    // React compares state by reference, so changing the existing set and passing it back would
    // not draw the rows again.
    const next = new Set(expanded);
    // `delete` returns true if the key was there, which closes an open row; false means it was
    // closed, so it is added. With 'auth0' open, one press leaves an empty set and the next one
    // holds 'auth0' again.
    if (!next.delete(key)) next.add(key);
    setExpanded(next);
  };
  // The dividing line belongs to the lower of two rows, so the first has none. For it the style is
  // `false`, which React Native ignores.
  return (
    <View>
      {results.map((result, index) => (
        <View key={result.key} style={index > 0 && [styles.separated, { borderTopColor: palette.separator }]}>
          <ServiceRow
            result={result}
            isExpanded={expanded.has(result.key)}
            onToggle={() => toggle(result.key)}
          />
        </View>
      ))}
    </View>
  );
}

interface ServiceRowProps {
  readonly result: NetworkCheckResult;
  readonly isExpanded: boolean;
  readonly onToggle: () => void;
}

/**
 * Draws the same summary in two ways, as a plain group or as a button. Both carry the same test ID
 * and spoken label, so neither depends on whether certificates were seen.
 */
function ServiceRow({ result, isExpanded, onToggle }: ServiceRowProps) {
  const testID = `network-check-row-${result.key}`;
  const accessibilityLabel = `${result.label}: ${serviceVerdictText(result)}`;
  // Without certificates there is nothing to open, so the row offers no press and no chevron, even
  // if its key is still among the open ones.
  if (result.chain.length === 0) {
    return (
      <View accessible role="group" testID={testID} accessibilityLabel={accessibilityLabel}>
        <ServiceSummary result={result} />
      </View>
    );
  }
  // The chain stands beside the pressable part and not within it, so touching a certificate does
  // not close the row.
  return (
    <>
      <Touchable
        testID={testID}
        accessibilityRole="button"
        accessibilityLabel={accessibilityLabel}
        accessibilityHint="Double tap to show the certificate chain"
        accessibilityState={{ expanded: isExpanded }}
        onPress={onToggle}
      >
        <ServiceSummary result={result} chevron={isExpanded ? 'chevron-up' : 'chevron-down'} />
      </Touchable>
      {isExpanded ? <CertificateChain chain={result.chain} /> : null}
    </>
  );
}

function ServiceSummary({
  result,
  chevron,
}: {
  readonly result: NetworkCheckResult;
  /**
   * Left out for a row that cannot be opened, and then no icon is drawn.
   */
  readonly chevron?: string;
}) {
  const palette = usePalette();
  // The icon takes the plain status colour, while the verdict below the host takes the text
  // variant of it.
  const { status, onTint } = STATUS_COLORS[result.status];
  return (
    <View style={styles.row}>
      <Icon name={STATUS_ICONS[result.status]} size={20} color={palette[status]} />
      <View style={styles.texts}>
        <Text style={[typography.callout, { color: palette.text }]}>{result.label}</Text>
        <Text numberOfLines={1} style={[typography.caption1, { color: palette.textSecondary }]}>
          {result.host}
        </Text>
        <Text style={[typography.caption1, { color: palette[onTint] }]}>{serviceVerdictText(result)}</Text>
      </View>
      {result.reachable ? (
        <Text style={[typography.caption2, { color: palette.textSecondary }]}>{answerText(result)}</Text>
      ) : null}
      {chevron ? <Icon name={chevron} size={16} color={palette.textTertiaryStrong} /> : null}
    </View>
  );
}

/**
 * The order of `chain` is kept, and an arrow marks each entry after the first: subjects 'server'
 * and '' read "server" and "↳ (unnamed certificate)". The fingerprint serves as the React key, so
 * it must not occur twice in one chain.
 */
function CertificateChain({ chain }: Pick<NetworkCheckResult, 'chain'>) {
  const palette = usePalette();
  return (
    <View style={styles.chain}>
      {chain.map(({ subject, sha256 }, index) => (
        <View key={sha256}>
          <Text numberOfLines={1} style={[typography.caption1, { color: palette.text }]}>
            {`${index > 0 ? '↳ ' : ''}${subject || '(unnamed certificate)'}`}
          </Text>
          <Text numberOfLines={1} style={[typography.caption2, { color: palette.textSecondary }]}>
            {`SHA-256 ${sha256.slice(0, FINGERPRINT_DIGITS)}…`}
          </Text>
        </View>
      ))}
    </View>
  );
}

/**
 * A negative `httpStatus` stands for no status to show, which leaves the time alone. 200 and 20
 * give "HTTP 200 · 20 ms", while -1 and 20 give "20 ms".
 */
function answerText({ httpStatus, latencyMs }: NetworkCheckResult): string {
  return httpStatus >= 0 ? `HTTP ${httpStatus} · ${latencyMs} ms` : `${latencyMs} ms`;
}

/**
 * `flex: 1` with `minWidth: 0` lets the text column become narrower than its content, so a long
 * host is cut off instead of pushing the time and chevron out of the row.
 */
const styles = StyleSheet.create({
  separated: { borderTopWidth: StyleSheet.hairlineWidth },
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.smd, paddingVertical: spacing.smd },
  texts: { flex: 1, minWidth: 0 },
  chain: { gap: spacing.sm, paddingLeft: 32, paddingBottom: spacing.smd },
});
