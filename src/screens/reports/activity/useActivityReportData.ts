// Everything that an activity report shows of a learner: the figures, the targets and their charts. Whatever was asked before
// the last change of the question is dropped.
import { useFocusEffect } from '@react-navigation/native';
import { useCallback, useMemo, useState } from 'react';
import { useFollowStoredData } from '../../../components/hooks/useFollowStoredData';
import { useLoaded } from '../../../components/hooks/useLoaded';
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

/**
 * What the report is asked. Any change of learner, episode, dates or provider makes a new
 * question. displayGraphs and enabled aren't part of it: the first governs whether chart histories
 * are read, the second whether the report is read.
 */
export interface ActivityReportQuestion {
  readonly patientId: string;
  readonly episodeOfCareId?: string;
  readonly startDate: string | null;
  readonly endDate: string | null;
  readonly displayGraphs: boolean;
  /** Only what this person did; everybody's when absent. */
  readonly providerId?: string | null;
  /**
   * True when absent. With false the learner is still read, but no report is asked.
   */
  readonly enabled?: boolean;
}

export interface ActivityReportData {
  readonly isPatientLoading: boolean;
  /** Null when the learner isn't on this device. */
  readonly patient: StudentRecord | null;
  /** The learner or the report could not be read. */
  readonly hasFailed: boolean;
  /**
   * Reads the learner again while there is none, and the report once there is one.
   */
  readonly readAgain: () => Promise<void>;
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

/**
 * One shared object, so that found keeps its identity between renders while there is no report. A
 * fresh literal would look like another answer to the effect in useChartHistories.
 */
const NOTHING: { found: FoundGoals; totalSessions: number; avgTargetsPerSession: number } = {
  found: { scope: null, goals: [] },
  totalSessions: 0,
  avgTargetsPerSession: 0,
};

export function useActivityReportData(question: ActivityReportQuestion): ActivityReportData {
  const { patientId, startDate, endDate, displayGraphs, providerId = null, enabled = true } = question;
  const learner = useLearner(patientId);
  const patient = learner.value;
  // The episode that was asked for goes first, then the learner's own. The report can therefore
  // not be asked before the learner is read, which isAsked sees to.
  const episodeOfCareId = question.episodeOfCareId ?? patient?.episodeOfCareId ?? null;
  const isAsked = enabled && patient !== null;
  // Its identity stands for the question: useReport loads anew when it changes, and
  // useChartHistories compares it by reference to tell a new question from a second answer to the
  // same one. Built without the memo, each render would count as a new question.
  const scope = useMemo(
    () => (isAsked ? { learnerId: patientId, startDate, endDate, providerId, episodeOfCareId } : null),
    [isAsked, patientId, startDate, endDate, providerId, episodeOfCareId],
  );
  const report = useReport(scope);
  useFollowStoredData(() => void report.readAgain(), scope !== null);
  // Failure and retry concern one read at a time. Without a learner there is no report to retry,
  // so the learner's read is the one passed on.
  const read = patient ? report : learner;
  const { found, totalSessions, avgTargetsPerSession } = report.value ?? NOTHING;
  const charts = useChartHistories(found, displayGraphs);
  const [collapsedSections, setCollapsedSections] = useState<ReadonlySet<string>>(new Set());
  // Works from the latest set, so the callback can stay the same for the life of the screen. The
  // copy gives React a new reference to notice.
  const toggleSection = useCallback((key: string) => {
    setCollapsedSections((latest) => {
      const next = new Set(latest);
      // Delete tells whether the key was there: an open section isn't found and is added, a
      // collapsed one is taken out.
      if (!next.delete(key)) next.add(key);
      return next;
    });
  }, []);
  // Flattened over the goals for the count below, which leaves out targets without observations:
  // counts of 5, 0 and 2 give 2.
  const targets = found.goals.flatMap((goal) => goal.targets);
  return {
    isPatientLoading: learner.isLoading,
    patient,
    hasFailed: read.hasFailed && !read.isLoading,
    readAgain: read.readAgain,
    ...{ totalSessions, avgTargetsPerSession },
    goalGroups: found.goals,
    isGoalsLoading: report.isLoading,
    distinctTargetsCount: targets.filter(({ observationCount }) => observationCount > 0).length,
    charts,
    collapsedSections,
    toggleSection,
    unreadTargetIds: useUnreadTargetIds(patientId, question.episodeOfCareId),
  };
}

/**
 * Takes the store's state at the time of the call and doesn't subscribe to it. The callback
 * changes with the patient id.
 */
function useLearner(patientId: string) {
  const load = useCallback(() => useStudentsStore.getState().getStudentById(patientId), [patientId]);
  return useLoaded('ActivityReport', load);
}

/** The scope is the question; null asks nothing. */
function useReport(scope: ActivityReportScope | null) {
  const load = useCallback(async () => scope && (await readReport(scope)), [scope]);
  return useLoaded('ActivityReport', load, scope !== null);
}

/**
 * Throws when any of its reads fails, so the figures and the goals are never shown half read.
 */
async function readReport(scope: ActivityReportScope) {
  const { learnerId, startDate, endDate, episodeOfCareId } = scope;
  const range = { start: startDate, end: endDate };
  // Has to be there before the three reads below, which all take it as part of their scope.
  const subDomainUrl = await resolveSubDomainUrl(learnerId, range, episodeOfCareId);
  const inDomain = { ...scope, subDomainUrl };
  const [{ totalSessions }, avgTargetsPerSession, goals] = await Promise.all([
    fetchActivityReportStats(inDomain),
    fetchAverageDataPointsPerSession(inDomain),
    fetchActivityReportGoals(inDomain),
  ]);
  // Hands back the scope that came in, not the copy with the subdomain, because the charts compare
  // it by reference.
  return { totalSessions, avgTargetsPerSession, found: { scope, goals } };
}

/**
 * Counts how often the screen came into focus and passes the count on, so that useUnreadTargets
 * gets a changed argument on each return to the screen.
 */
function useUnreadTargetIds(patientId: string, episodeOfCareId: string | undefined): ReadonlySet<string> {
  const [focusCount, setFocusCount] = useState(0);
  // The inner useCallback is required: useFocusEffect runs again whenever its callback changes,
  // and a new function per render would raise the count, render and run it again without end.
  useFocusEffect(useCallback(() => setFocusCount((count) => count + 1), []));
  const unread = useUnreadTargets({ patientId, episodeOfCareId, focusCount });
  return useMemo(() => new Set(unread.map(({ targetId }) => targetId)), [unread]);
}
