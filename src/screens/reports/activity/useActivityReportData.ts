// Everything that an activity report shows of a learner: the figures, the targets and their charts. Whatever was asked before
// the last change of the question is dropped.
import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useEffect, useMemo, useState } from 'react';
import { logger } from '../../../ground/logger/logger';
import { resolveSubDomainUrl } from '../../../queries/learners/authorizations';
import {
  type ActivityReportGoal,
  type ActivityReportScope,
  fetchActivityReportGoals,
  fetchActivityReportStats,
  fetchAverageDataPointsPerSession,
} from '../../../queries/observations/activityReport';
import { type StudentRecord, useStudentsStore } from '../../../stores/useStudentsStore';
import { useUnreadTargets } from '../../carePlan/tab/useUnreadTargets';
import { type ChartHistories, type FoundGoals, useChartHistories } from './useChartHistories';

export interface ActivityReportQuestion {
  readonly patientId: string;
  readonly episodeOfCareId?: string;
  readonly startDate: string | null;
  readonly endDate: string | null;
  readonly displayGraphs: boolean;
  /** Only what this person did; everybody's when absent. */
  readonly providerId?: string | null;
  readonly enabled?: boolean;
}

export interface ActivityReportData {
  readonly isPatientLoading: boolean;
  /** Null when the learner isn't on this device. */
  readonly patient: StudentRecord | null;
  readonly totalSessions: number;
  readonly distinctTargetsCount: number;
  readonly avgTargetsPerSession: number;
  readonly goalGroups: readonly ActivityReportGoal[];
  readonly isGoalsLoading: boolean;
  readonly charts: ChartHistories;
  readonly collapsedSections: ReadonlySet<string>;
  readonly toggleSection: (key: string) => void;
  readonly unreadTargetIds: ReadonlySet<string>;
}

const NO_GOALS: readonly ActivityReportGoal[] = [];
const log = logger.child('ActivityReportShared');

export function useActivityReportData(question: ActivityReportQuestion): ActivityReportData {
  const { patientId, startDate, endDate, displayGraphs, providerId = null, enabled = true } = question;
  const { patient, isPatientLoading } = useLearner(patientId);
  const episodeOfCareId = question.episodeOfCareId ?? patient?.episodeOfCareId ?? null;
  const isAsked = enabled && patient !== null;
  const scope = useMemo(
    () => (isAsked ? { learnerId: patientId, startDate, endDate, providerId, episodeOfCareId } : null),
    [isAsked, patientId, startDate, endDate, providerId, episodeOfCareId],
  );
  const { found, ...report } = useReport(scope);
  const charts = useChartHistories(found, displayGraphs);
  const [collapsedSections, setCollapsedSections] = useState<ReadonlySet<string>>(new Set());
  const toggleSection = useCallback((key: string) => {
    setCollapsedSections((latest) => {
      const next = new Set(latest);
      if (!next.delete(key)) next.add(key);
      return next;
    });
  }, []);
  const targets = found.goals.flatMap((goal) => goal.targets);
  return {
    isPatientLoading,
    patient,
    ...report,
    goalGroups: found.goals,
    distinctTargetsCount: targets.filter(({ observationCount }) => observationCount > 0).length,
    charts,
    collapsedSections,
    toggleSection,
    unreadTargetIds: useUnreadTargetIds(patientId, question.episodeOfCareId),
  };
}

function useLearner(patientId: string) {
  const [found, setFound] = useState<{ patientId: string; patient: StudentRecord | null } | null>(null);
  useEffect(() => {
    let isCurrent = true;
    void useStudentsStore
      .getState()
      .getStudentById(patientId)
      .then((patient) => {
        if (isCurrent) setFound({ patientId, patient });
      });
    return () => {
      isCurrent = false;
    };
  }, [patientId]);
  const isPatientLoading = found?.patientId !== patientId;
  return { isPatientLoading, patient: isPatientLoading ? null : found.patient };
}

/** The scope is the question; null asks nothing. */
function useReport(scope: ActivityReportScope | null) {
  const [figures, setFigures] = useState({ totalSessions: 0, avgTargetsPerSession: 0 });
  const [found, setFound] = useState<FoundGoals>({ scope: null, goals: NO_GOALS });
  useEffect(() => {
    if (!scope) return undefined;
    let isCurrent = true;
    const loadStats = async (inDomain: ActivityReportScope) => {
      const [{ totalSessions }, avgTargetsPerSession] = await Promise.all([
        fetchActivityReportStats(inDomain),
        fetchAverageDataPointsPerSession(inDomain),
      ]);
      if (isCurrent) setFigures({ totalSessions, avgTargetsPerSession });
    };
    const loadGoals = async (inDomain: ActivityReportScope) => {
      const goals = await fetchActivityReportGoals(inDomain).catch((error: unknown) => {
        log.error('loadGoals', error);
        return NO_GOALS;
      });
      if (isCurrent) setFound({ scope, goals });
    };
    const load = async () => {
      const { learnerId, startDate, endDate, episodeOfCareId } = scope;
      const range = { start: startDate, end: endDate };
      const subDomainUrl = await resolveSubDomainUrl(learnerId, range, episodeOfCareId);
      const inDomain = { ...scope, subDomainUrl };
      await Promise.all([loadStats(inDomain), loadGoals(inDomain)]);
    };
    load().catch((error: unknown) => {
      log.error('loadActivityReportFeeds', error);
      if (isCurrent) setFound({ scope, goals: NO_GOALS });
    });
    return () => {
      isCurrent = false;
    };
  }, [scope]);
  return { ...figures, found, isGoalsLoading: scope !== null && found.scope !== scope };
}

function useUnreadTargetIds(patientId: string, episodeOfCareId: string | undefined): ReadonlySet<string> {
  const [focusCount, setFocusCount] = useState(0);
  useFocusEffect(useCallback(() => setFocusCount((count) => count + 1), []));
  const unread = useUnreadTargets({ patientId, episodeOfCareId, focusCount });
  return useMemo(() => new Set(unread.map(({ targetId }) => targetId)), [unread]);
}
