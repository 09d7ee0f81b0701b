// Every migration in the order of its number. A number that is missing here never had work of its own.

import type { Migration } from './Migration';
import { m02ConditionName } from './m02ConditionName';
import { m03ObservationStatusLabels } from './m03ObservationStatusLabels';
import { m04ConditionObservations } from './m04ConditionObservations';
import { m05PurgeDeletedRows } from './m05PurgeDeletedRows';
import { m06ObservationIndex } from './m06ObservationIndex';
import { m07LifecycleLabels } from './m07LifecycleLabels';
import { m08CommentTracking } from './m08CommentTracking';
import { m09ManualObservationDates } from './m09ManualObservationDates';
import { m13DropExclusionTables } from './m13DropExclusionTables';
import { m14SignedSnapshot } from './m14SignedSnapshot';
import { m15SubmitConfirmation } from './m15SubmitConfirmation';
import { m16SubmitTimes } from './m16SubmitTimes';
import { m17ParentEncounter } from './m17ParentEncounter';
import { m18Retired } from './m18Retired';
import { m19PreliminaryObservations } from './m19PreliminaryObservations';
import { m20PreliminaryObservationsAgain } from './m20PreliminaryObservationsAgain';
import { m21Retired } from './m21Retired';
import { m22DropConditionInclusion } from './m22DropConditionInclusion';
import { m23ExclusionTrails } from './m23ExclusionTrails';
import { m24RequiresAssignment } from './m24RequiresAssignment';
import { m25RequiresAssignmentAgain } from './m25RequiresAssignmentAgain';
import { m26FloatOptionCodes } from './m26FloatOptionCodes';
import { m27NoteTemplates } from './m27NoteTemplates';
import { m28CommentReadMarks } from './m28CommentReadMarks';
import { m29CodeSequence } from './m29CodeSequence';
import { m30NoteTemplateRepull } from './m30NoteTemplateRepull';
import { m31TemplateAssignment } from './m31TemplateAssignment';
import { m32TemplateServiceTypes } from './m32TemplateServiceTypes';
import { m33LearnerAndCoverage } from './m33LearnerAndCoverage';
import { m34SnapshotTemplate } from './m34SnapshotTemplate';
import { m35AnnotationRepull } from './m35AnnotationRepull';
import { m36FieldDataParts } from './m36FieldDataParts';
import { m37CoverageRepull } from './m37CoverageRepull';
import { m39RearmParkedCreates } from './m39RearmParkedCreates';
import { m40Prompts } from './m40Prompts';
import { m41FieldSentence } from './m41FieldSentence';
import { m43ActivityPractitioner } from './m43ActivityPractitioner';
import { m44SignatureUploadQueue } from './m44SignatureUploadQueue';
import { m45AssignmentRepull } from './m45AssignmentRepull';
import { m47SignatureRequirements } from './m47SignatureRequirements';
import { m48CoverageRepullAgain } from './m48CoverageRepullAgain';
import { m49CareTeamRepull } from './m49CareTeamRepull';
import { m50SignatureRefusal } from './m50SignatureRefusal';
import { m51SignatureFirstRefusal } from './m51SignatureFirstRefusal';
import { m52LibraryRepull } from './m52LibraryRepull';
import { m53ContactRepull } from './m53ContactRepull';
import { m54ConflictQueue } from './m54ConflictQueue';
import { m55CaptureContext } from './m55CaptureContext';
import { m56PhaseCriteria } from './m56PhaseCriteria';
import { m57UtcOffset } from './m57UtcOffset';
import { m58ScopeRepull } from './m58ScopeRepull';
import { m59VisitLocations } from './m59VisitLocations';
import { m60StepRules } from './m60StepRules';
import { m61DetailOptions } from './m61DetailOptions';
import { m62AssignmentService } from './m62AssignmentService';
import { m63CareTeamNoteRepull } from './m63CareTeamNoteRepull';
import { m64AuthorizationRepull } from './m64AuthorizationRepull';
import { m65NoteVersionQueue } from './m65NoteVersionQueue';
import { m66NoteVersionReason } from './m66NoteVersionReason';
import { m67ClientFieldRepull } from './m67ClientFieldRepull';

export const MIGRATIONS: readonly Migration[] = [
  m02ConditionName,
  m03ObservationStatusLabels,
  m04ConditionObservations,
  m05PurgeDeletedRows,
  m06ObservationIndex,
  m07LifecycleLabels,
  m08CommentTracking,
  m09ManualObservationDates,
  m13DropExclusionTables,
  m14SignedSnapshot,
  m15SubmitConfirmation,
  m16SubmitTimes,
  m17ParentEncounter,
  m18Retired,
  m19PreliminaryObservations,
  m20PreliminaryObservationsAgain,
  m21Retired,
  m22DropConditionInclusion,
  m23ExclusionTrails,
  m24RequiresAssignment,
  m25RequiresAssignmentAgain,
  m26FloatOptionCodes,
  m27NoteTemplates,
  m28CommentReadMarks,
  m29CodeSequence,
  m30NoteTemplateRepull,
  m31TemplateAssignment,
  m32TemplateServiceTypes,
  m33LearnerAndCoverage,
  m34SnapshotTemplate,
  m35AnnotationRepull,
  m36FieldDataParts,
  m37CoverageRepull,
  m39RearmParkedCreates,
  m40Prompts,
  m41FieldSentence,
  m43ActivityPractitioner,
  m44SignatureUploadQueue,
  m45AssignmentRepull,
  m47SignatureRequirements,
  m48CoverageRepullAgain,
  m49CareTeamRepull,
  m50SignatureRefusal,
  m51SignatureFirstRefusal,
  m52LibraryRepull,
  m53ContactRepull,
  m54ConflictQueue,
  m55CaptureContext,
  m56PhaseCriteria,
  m57UtcOffset,
  m58ScopeRepull,
  m59VisitLocations,
  m60StepRules,
  m61DetailOptions,
  m62AssignmentService,
  m63CareTeamNoteRepull,
  m64AuthorizationRepull,
  m65NoteVersionQueue,
  m66NoteVersionReason,
  m67ClientFieldRepull,
];
