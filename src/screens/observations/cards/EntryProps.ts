import type { TargetListItem } from '../../../services/observations/TargetListItem';
import type { CollectionView } from '../frame/collectionView';
import type { EntryFigures } from './entryFigures';

/** What every entry card is drawn from. */
export interface EntryProps {
  readonly view: CollectionView;
  readonly target: TargetListItem;
  readonly figures: EntryFigures;
}
