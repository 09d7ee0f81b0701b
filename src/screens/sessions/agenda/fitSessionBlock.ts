import { sessionBlockHeaderHeight, sessionBlockNameLineHeight } from '../../../ground/theme/timelineGeometry';

export interface SessionBlockFit {
  /** "full": times above the name. "inline": the status icon beside it. "compact": the name alone. */
  readonly form: 'full' | 'inline' | 'compact';
  readonly nameLines: 1 | 2;
  readonly hasDetail: boolean;
}

const DETAIL_LINE_HEIGHT = 14;
const DETAIL_GAP = 1;

/** What of a session's texts its block has room for. */
export function fitSessionBlock(height: number, compact: boolean, fontScale: number): SessionBlockFit {
  const isShort =
    height < sessionBlockHeaderHeight(false, fontScale) + sessionBlockNameLineHeight(false, fontScale);
  const isCompact = compact || isShort;
  const room = height - sessionBlockHeaderHeight(isCompact, fontScale);
  const line = sessionBlockNameLineHeight(isCompact, fontScale);
  const detail = DETAIL_GAP + DETAIL_LINE_HEIGHT * fontScale;
  const hasDetail = room >= line + detail;
  return {
    form: compact ? 'compact' : isShort ? 'inline' : 'full',
    nameLines: room >= 2 * line + (hasDetail ? detail : 0) ? 2 : 1,
    hasDetail,
  };
}
