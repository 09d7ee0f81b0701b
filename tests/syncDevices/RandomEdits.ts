// Chooses what a device changes next: a new value, an earlier one, none at all, or what hangs together in several rows.
import { randomUUID } from 'node:crypto';
import type { SqlValue } from '../../src/database/base/types';
import { typedNoteText } from '../../src/shared/observations/observationNotes';
import type { EditHistory } from './EditHistory';
import type { RandomNumbers } from './randomNumbers';
import { columnsOf, SUBJECTS } from './roundSubjects';
import type { DeviceEdit } from './SyncDevice';
import { typedText } from './typedText';

/** Few, so that both devices add the same level to a target. */
const LEVELS_PER_TARGET = 2;
const OBSERVATIONS = 'msemr_observation';

export class RandomEdits {
  /** By table. */
  readonly ids = new Map<string, string[]>();
  /** The targets that both devices know from the start. */
  private targetIds: readonly string[] = [];
  /** By target. */
  private readonly promptLevelIds = new Map<string, string[]>();
  private lastValue = 0;

  constructor(
    private readonly random: RandomNumbers,
    private readonly history: EditHistory,
  ) {}

  /** `readIds` gives the ids that a query selects. */
  async begin(readIds: (sql: string) => Promise<string[]>): Promise<void> {
    for (const { table, where } of SUBJECTS) {
      this.ids.set(
        table,
        await readIds(`SELECT id FROM ${table} ${where ? `WHERE ${where}` : ''} ORDER BY id`),
      );
    }
    this.targetIds = [...(this.ids.get('msemr_goal') ?? [])];
    this.ids.set('kvt_promptlevel', await readIds('SELECT id FROM kvt_promptlevel ORDER BY id LIMIT 1'));
  }

  /** Of one writer, made together. `now` dates what is kept with its time. */
  next(writer: string, now: () => string): DeviceEdit[] {
    const { random } = this;
    if (random.chance(0.1)) return this.addPromptLevel(writer);
    return Array.from({ length: 1 + random.below(5) }, () =>
      random.chance(0.15) ? this.annotate(writer, now()) : this.changeRow(writer),
    );
  }

  /** A change as the office makes it. */
  nextOnServer(): { table: string; id: string; values: Record<string, SqlValue> } {
    const subject = this.random.pick(SUBJECTS);
    const id = this.random.pick(this.ids.get(subject.table) ?? []);
    return { table: subject.table, id, values: this.nextValues(subject, id, 'server') };
  }

  private changeRow(writer: string): DeviceEdit {
    const { random } = this;
    const subject = random.pick(SUBJECTS);
    const { table, isCreatable, isDeletable } = subject;
    const id = random.pick(this.ids.get(table) ?? []);
    const values = this.nextValues(subject, id, writer);
    if (isCreatable && random.chance(0.2))
      return { kind: 'insert', table, id: randomUUID(), from: id, values };
    if (isDeletable && random.chance(0.08)) return { kind: 'delete', table, id };
    return { kind: 'update', table, id, values };
  }

  private nextValues(
    subject: (typeof SUBJECTS)[number],
    id: string,
    writer: string,
  ): Record<string, SqlValue> {
    const { random } = this;
    const column = random.pick(columnsOf(subject));
    const isNumber = subject.numbers?.includes(column) ?? false;
    const earlier = this.history.valuesOf(`${subject.table}/${id}`, column);
    if (!subject.isNeverEmptied && random.chance(0.2)) return { [column]: null };
    if (earlier.length > 0 && random.chance(0.15)) {
      const value = random.pick(earlier);
      if (value !== 'null') return { [column]: isNumber ? Number(value) : value };
    }
    this.lastValue += 1;
    return { [column]: isNumber ? this.lastValue : typedText(`${writer} ${this.lastValue}`, random) };
  }

  /** Two people write into one text: what they say of a data point, and that it doesn't count. */
  private annotate(writer: string, at: string): DeviceEdit {
    const { random } = this;
    const edit = { table: OBSERVATIONS, id: random.pick(this.ids.get(OBSERVATIONS) ?? []) };
    if (random.chance(0.5)) return { ...edit, kind: 'exclusion', at };
    this.lastValue += 1;
    const note = random.chance(0.2) ? '' : typedNoteText(typedText(`${writer} ${this.lastValue}`, random));
    return { ...edit, kind: 'comment', values: { note } };
  }

  /** The target, itself new at times, names the level, and the level its target. */
  private addPromptLevel(writer: string): DeviceEdit[] {
    const { random } = this;
    const table = 'msemr_goal';
    const modelId = random.pick(this.targetIds);
    const isNewTarget = random.chance(0.5);
    const targetId = isNewTarget ? randomUUID() : modelId;
    const nextName = () => `${writer} ${++this.lastValue}`;
    const levelIds =
      this.promptLevelIds.get(targetId) ?? Array.from({ length: LEVELS_PER_TARGET }, () => randomUUID());
    this.promptLevelIds.set(targetId, levelIds);
    const id = random.pick(levelIds);
    const from = this.ids.get('kvt_promptlevel')?.[0];
    return [
      {
        kind: isNewTarget ? 'insert' : 'update',
        table,
        id: targetId,
        from: modelId,
        values: { msemr_name: nextName() },
      },
      {
        kind: 'insert',
        table: 'kvt_promptlevel',
        id,
        from,
        values: { kvt_name: nextName(), kvt_target_id: targetId },
      },
      { kind: 'update', table, id: targetId, values: { kvt_activeprompt_id: id } },
    ];
  }
}
