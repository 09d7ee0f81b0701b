/*
 * Warns with a banner that a configuration is incomplete, and lists the labels of the missing
 * fields in the order given.
 */
import { InfoBanner } from '../../../../components/banners/InfoBanner';
import { usePalette } from '../../../../components/hooks/usePalette';
import { spacing } from '../../../../ground/theme/themeTokens';
import type { MissingConfigField } from '../../../../shared/targets/configurationCompleteness';

/** What a target still needs. */
export function MissingFields({ missing }: { readonly missing: readonly MissingConfigField[] }) {
  const palette = usePalette();
  // Stands after the palette hook, since hooks have to run in the same order on each draw. With
  // nothing missing there is no banner, so callers need no check.
  if (missing.length === 0) return null;
  return (
    <InfoBanner
      message="The configuration is incomplete."
      detail={`Missing: ${missing.map(({ label }) => label).join(', ')}`}
      theme={palette}
      style={{ marginHorizontal: spacing.md, marginVertical: spacing.sm }}
      testID="missing-target-fields"
    />
  );
}
