// The system library's targets for a goal. Those that are ticked are added to the learner's care plan, each through the
// clinician's own copy of it.
import { type RouteProp, useRoute } from '@react-navigation/native';
import type { StudentsParams } from '../../../routes/routes';
import { LibraryPicker, type LibraryPickerTexts } from './LibraryPicker';
import { useTargetLibrary } from './useTargetLibrary';

const TEXTS: LibraryPickerTexts = {
  searchPlaceholder: 'Search targets...',
  searchLabel: 'Search target library',
  selectAll: { text: 'Select All', label: 'Select all' },
  deselectAll: { text: 'Deselect All', label: 'Deselect all' },
  selectedCount: (count) => `${count} selected`,
  emptyIcon: 'document-outline',
  noMatch: 'No targets match your search',
  empty: 'No targets available in library',
};

export function TargetDefinitionLibrary() {
  const { params } = useRoute<RouteProp<StudentsParams, 'TargetDefinitionLibrary'>>();
  const { library, save } = useTargetLibrary(params);
  return (
    <LibraryPicker
      title="Target Library"
      library={library}
      texts={TEXTS}
      save={{ text: 'Save', label: 'Save selections', onPress: save }}
      nameLines={2}
      loadingTestID="target-library-loading"
    />
  );
}
