// How the ABC observation report looks on paper: always in the light colours.
import { lightTheme } from '../../ground/theme/themeTokens';

/**
 * The colours are read once, when the module loads, and from the light theme directly, so the
 * theme the app is showing has no effect on the printed page.
 */
const { background, controlFill, primary, separator, text, textSecondary, textTertiary } = lightTheme;

/**
 * The class names must match those written by the report's builders. Browsers may drop backgrounds
 * in print, so `print-color-adjust: exact` is what keeps the bars and tiles visible. A section
 * stays on one page, except the history, which may run over several while each row stays whole.
 * The fixed table layout makes the column widths hold against long texts, and `pre-line` keeps the
 * line breaks of a comment.
 */
export const ABC_REPORT_PRINT_STYLES = `
@page { size: letter; margin: 0.5in; }
* { -webkit-print-color-adjust: exact; print-color-adjust: exact; box-sizing: border-box; }
body { margin: 0; font: 11px/1.45 system-ui, -apple-system, 'Segoe UI', Roboto, sans-serif; color: ${text}; }
header { border-bottom: 2px solid ${primary}; padding-bottom: 8px; margin-bottom: 12px; }
h1 { font-size: 17px; margin: 0; }
h2 { font-size: 13px; margin: 0; }
.muted { color: ${textTertiary}; font-size: 10px; }
.secondary { color: ${textSecondary}; }
.pill { display: inline-block; padding: 0 8px; border-radius: 9px; background: ${controlFill}; font-size: 10px; }
.tiles { display: flex; gap: 8px; margin-bottom: 14px; }
.tile { flex: 1 1 0; min-width: 0; padding: 8px; border-radius: 6px; background: ${background}; }
.tileLabel { font-size: 9px; text-transform: uppercase; color: ${textTertiary}; }
.count { font-size: 20px; font-weight: 600; }
.option { font-size: 12px; font-weight: 600; overflow-wrap: anywhere; }
section { margin-bottom: 14px; break-inside: avoid; }
section.history { break-inside: auto; }
.bar { display: flex; align-items: center; gap: 8px; }
.barLabel { width: 34%; overflow-wrap: anywhere; }
.track { flex: 1; height: 10px; }
.fill { height: 10px; border-radius: 2px; }
.barValue { width: 64px; text-align: right; }
.empty { padding: 14px; margin-bottom: 14px; border-radius: 6px; background: ${background}; text-align: center; }
table { width: 100%; border-collapse: collapse; table-layout: fixed; }
th, td {
  padding: 4px 6px 4px 0; border-bottom: 1px solid ${separator}; text-align: left; vertical-align: top;
  overflow-wrap: anywhere; white-space: pre-line;
}
th { font-size: 9px; font-weight: 600; text-transform: uppercase; color: ${textTertiary}; }
tr { break-inside: avoid; }
footer { margin-top: 16px; font-size: 9px; color: ${textTertiary}; }
`;
