// One structured log line for every local change that is lost, stuck, in conflict, pushed or dropped. Lines name
// tables, records and fields and never carry the value of a field. They don't depend on the logger's level.
import { errorReporter } from '../reporting/errorReporter';
import type { LogLevel } from './logRecord';

type CaptureLevel = 'values' | 'structure' | 'off';
type Attributes = Record<string, unknown>;

/** How much of a record a line tells: field names and counts. */
export function dataTraceCaptureLevel(): CaptureLevel {
  return 'structure';
}

interface TracedRecord {
  table: string;
  recordId: string;
  /** The push operation. */
  op: string;
  fields: Readonly<Record<string, unknown>>;
}

interface TracedConflict {
  table: string;
  recordId: string;
  resolution: string;
  httpStatus?: number;
  fieldNames?: readonly string[];
}

export const dataTrace = {
  lossEvent(
    kind: string,
    attributes: Attributes = {},
    level: Extract<LogLevel, 'info' | 'warn' | 'error'> = 'warn',
  ): void {
    trace(level, `data.loss.${kind}`, attributes);
  },

  captureRecord(kind: string, { table, recordId, op, fields }: TracedRecord): void {
    const names = Object.keys(fields);
    trace('info', `data.record.${kind}`, {
      table,
      record_id: recordId,
      op,
      field_names: names.join(','),
      field_count: names.length,
    });
  },

  captureConflict({ table, recordId, resolution, httpStatus, fieldNames }: TracedConflict): void {
    trace('warn', 'data.conflict', {
      table,
      record_id: recordId,
      resolution,
      http_status: httpStatus,
      ...(fieldNames && { field_names: fieldNames.join(',') }),
    });
  },
};

function trace(level: LogLevel, message: string, attributes: Attributes): void {
  errorReporter.captureLog(level, message, {
    data_trace: 'true',
    capture_level: dataTraceCaptureLevel(),
    ...attributes,
  });
}
