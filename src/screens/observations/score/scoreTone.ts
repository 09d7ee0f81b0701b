// How a score stands against the score that the target must reach, and the colour that tells it.
import type { ThemePalette } from '../../../ground/theme/themeTokens';

export type ScoreTone = 'good' | 'low' | 'neutral';

const DEFAULT_MASTERY_SCORE = 80;
const LOW_SCORE = 50;

export function scoreTone(score: number | null, masteryScore: number | null | undefined): ScoreTone {
  if (score === null) return 'neutral';
  if (score >= (masteryScore || DEFAULT_MASTERY_SCORE)) return 'good';
  return score < LOW_SCORE ? 'low' : 'neutral';
}

export function scoreToneColor(tone: ScoreTone, palette: ThemePalette): string {
  if (tone === 'good') return palette.successTextOnTint;
  return tone === 'low' ? palette.errorTextStrong : palette.text;
}
