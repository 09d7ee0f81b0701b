// What the screens of a person leave behind as that person goes. Typed text is saved; the next one finds no question to
// read or to answer.
import { useOnSignedOut } from '../../components/hooks/useOnSignedOut';
import { withdrawQuestions } from '../../components/modals/WebAlertDialog';
import { commitTypedText } from '../../components/page/focusHandoff';
import { databaseService } from '../../database/databaseService';

export function useDeparture(): void {
  useOnSignedOut(() => {
    if (databaseService.isReady()) commitTypedText();
    withdrawQuestions();
  });
}
