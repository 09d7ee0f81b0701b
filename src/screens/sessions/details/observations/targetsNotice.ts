// Why the list of a session's targets is short or empty, for the list itself and for the help in the header.
import type { HelpItem } from '../../../../components/modals/CommonQuestionsButton';
import { featureFlagService } from '../../../../ground/flags/featureFlagService';
import {
  submittedSessionTargetsNotice,
  unconfiguredTargetsNotice,
} from '../../../../services/observations/hiddenTargetNotices';
import type { TargetInclusion } from '../../../../services/observations/TargetInclusion';
import { hiddenTargetsAnswer, hiddenTargetsNotice } from '../../../notes/targetHelp/hiddenTargetsHelp';

const NO_TARGETS_TEXT =
  'There are no in progress targets for this session. Please contact your BCBA for assistance.';
const NOTE_ICONS = ['checkmark-circle-outline', 'lock-closed-outline', 'sync-outline'];

export function targetsNotice(inclusion: TargetInclusion | null): string | null {
  if (!inclusion) return null;
  return featureFlagService.isEnabled('enableHiddenTargetsNotice')
    ? submittedSessionTargetsNotice(inclusion)
    : unconfiguredTargetsNotice(inclusion);
}

/** A provider who is new to the learner is told that the targets are others', not that there are none. */
export function emptyListText(inclusion: TargetInclusion | null): string {
  const notice = targetsNotice(inclusion);
  if (notice || !inclusion?.hiddenByAssignment) return notice ?? NO_TARGETS_TEXT;
  return submittedSessionTargetsNotice(inclusion) ?? NO_TARGETS_TEXT;
}

/** Null when there is nothing to explain. */
export function hiddenTargetsHelp(inclusion: TargetInclusion | null): readonly HelpItem[] | null {
  const notice = targetsNotice(inclusion);
  if (!inclusion || !notice) return null;
  const { loaded, shown, hiddenByAssignment, hiddenByUnconfigured, hiddenByCreatedAfter } = inclusion;
  const isExplained = hiddenByAssignment + hiddenByUnconfigured + hiddenByCreatedAfter > 0;
  if (!isExplained && !(loaded > 0 && shown === 0)) return null;
  return [
    {
      question: 'Why aren’t all targets showing?',
      now: hiddenTargetsNotice(notice, inclusion),
      answer: hiddenTargetsAnswer,
      noteIcons: NOTE_ICONS,
    },
  ];
}
