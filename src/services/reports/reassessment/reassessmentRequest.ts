// The request for an assessment report. Its members, their order and the type names are the server's.
import { utcOffsetString } from '../../../ground/dates/formatDates';

export interface ReportPeriod {
  readonly start: Date;
  readonly end: Date;
}

const REQUEST_TYPE =
  'Brevan.Fendrix.Common.Models.Reassessment.ReassessmentReportRequest, Brevan.Fendrix.Common';
const TIME_ZONE_TYPE = 'System.TimeZoneInfo, mscorlib';
const UTC_OFFSET = '+00:00';

export function reassessmentRequest(
  { start, end }: ReportPeriod,
  episodeOfCareId: string,
  productServiceType: number | null,
) {
  const timeZone = clientTimeZone(end);
  return {
    $type: REQUEST_TYPE,
    EpisodeOfCareId: episodeOfCareId,
    StartDate: withOffsetOf(end, start).toISOString(),
    EndDate: end.toISOString(),
    ClientTimeZone: timeZone,
    ProductServiceType: productServiceType,
    TargetGraphs: null,
    ClientTimeZoneId: timeZone.Id,
    ClientTimeZoneStandardName: timeZone.Id,
  };
}

/** The same day and time by the clock, where the clocks were changed in between. */
function withOffsetOf(other: Date, date: Date): Date {
  const shiftMinutes = other.getTimezoneOffset() - date.getTimezoneOffset();
  return new Date(date.getTime() + shiftMinutes * 60_000);
}

/** One offset for the whole report: that of its last day. */
function clientTimeZone(end: Date) {
  const offset = utcOffsetString(end);
  const isUtc = offset === UTC_OFFSET;
  const name = isUtc ? 'Coordinated Universal Time' : 'Local Time';
  return {
    $type: TIME_ZONE_TYPE,
    Id: isUtc ? 'UTC' : 'Local',
    DisplayName: `(UTC${isUtc ? '' : offset}) ${name}`,
    StandardName: name,
    DaylightName: name,
    BaseUtcOffset: `${offset.replace('+', '')}:00`,
    AdjustmentRules: null,
    SupportsDaylightSavingTime: false,
  };
}
