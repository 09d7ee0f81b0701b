// The history of a new device comes table by table, and may break off in between: of its earlier sessions some trials can be
// here and others not. No rule judges them before all of it has arrived.
import { readHistoryBounds } from '../../sync/backfill/historyBounds';
import { type SessionScore, startOf } from './countedWindows';

export function mayBeInPart(sessions: readonly SessionScore[]): boolean {
  const { from, downloading } = readHistoryBounds();
  return downloading && sessions.some((session) => startOf(session) < from.getTime());
}
