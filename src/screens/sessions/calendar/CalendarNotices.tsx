// What the calendar says above its body: why no session can be added in this period, and why some may be missing.
import { StyleSheet, View } from 'react-native';
import { InfoBanner } from '../../../components/banners/InfoBanner';
import { CornerFlagMarker } from '../../../components/display/LocalFlagMarker';
import { useMissingHistoryText } from '../../../components/display/MissingHistoryNote';
import { featureFlagService } from '../../../ground/flags/featureFlagService';
import { spacing, type ThemePalette } from '../../../ground/theme/themeTokens';
import type { SessionListViewProps } from './SessionListViewProps';
import { calendarDaysForView } from './sessionCalendar';

/**
 * The date, the view and the start of the week are needed only to find the first day of the
 * period, on which the note about missing history depends.
 */
interface CalendarNoticesProps
  extends Pick<
    SessionListViewProps,
    | 'canAddSession'
    | 'addSessionBlockedReason'
    | 'unsyncedNotice'
    | 'unsyncedNoticeAction'
    | 'date'
    | 'viewMode'
    | 'weekStartsOn'
  > {
  readonly theme: ThemePalette;
}

/**
 * The three notices don't exclude each other. When several apply they stand below one another in
 * this order, each with its own margin, and when none applies nothing takes up room.
 */
export function CalendarNotices(props: CalendarNoticesProps) {
  const { canAddSession, addSessionBlockedReason: reason, unsyncedNotice, theme } = props;
  // The default steps in when the view gives no days at all, so the hook below gets a date in any
  // case.
  const [firstDay = props.date] = calendarDaysForView(props.date, props.viewMode, props.weekStartsOn);
  // The user's own sessions are here as far back as the history that came by itself.
  const missingHistory = useMissingHistoryText(firstDay, new Date(0));
  // The note also needs a reason, checked below: a period that is blocked without one shows
  // nothing. An undefined `canAddSession` counts as blocked here.
  const isReasonShown = !canAddSession && featureFlagService.isEnabled('enableAddSessionBlockedNote');
  return (
    <>
      {reason && isReasonShown ? (
        <View style={styles.notice}>
          <InfoBanner
            testID="add-session-blocked-note"
            {...splitReason(reason)}
            accessibilityLabel={reason}
            theme={theme}
          />
          <CornerFlagMarker flag="enableAddSessionBlockedNote" />
        </View>
      ) : null}
      {missingHistory ? (
        <View style={styles.notice}>
          <InfoBanner testID="missing-history-notice" message={missingHistory} theme={theme} />
        </View>
      ) : null}
      {unsyncedNotice ? (
        <View style={styles.notice}>
          <InfoBanner
            testID="unsynced-sessions-notice"
            message={unsyncedNotice}
            action={props.unsyncedNoticeAction}
            theme={theme}
          />
          <CornerFlagMarker flag="enableUnsyncedSessionsNotice" />
        </View>
      ) : null}
    </>
  );
}

/** The first sentence is the message. */
function splitReason(reason: string): { message: string; detail: string | null } {
  // Adding 1 turns the -1 of "not found" into 0 and otherwise keeps the full stop with the
  // message. "Week is locked. Ask the office." has its ". " at 14, so `end` is 15, the message is
  // "Week is locked." and the detail "Ask the office.". A single sentence has no space after its
  // full stop and stays whole.
  const end = reason.indexOf('. ') + 1;
  return end === 0
    ? { message: reason, detail: null }
    : { message: reason.slice(0, end), detail: reason.slice(end).trim() };
}

const styles = StyleSheet.create({
  notice: { marginHorizontal: spacing.md, marginTop: spacing.sm },
});
