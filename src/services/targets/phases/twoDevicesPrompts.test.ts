/*
 * Lets two devices change the prompt level of one target apart from each other, syncs them through
 * one server and expects both to end with the level that a person chose. The cases vary which
 * device syncs first and whether the competing change is an automatic fade or an older choice.
 * Each device's edits go into its own database first and reach the other only through the sync
 * rounds.
 */
import { expect, it } from 'vitest';
import { serveDevices } from '../../../../tests/support/serveDevices';
import { compareDevices } from '../../../../tests/syncDevices/compareDevices';
import { ORGANISATION } from '../../../../tests/syncDevices/roundSubjects';
import type { DeviceEdit } from '../../../../tests/syncDevices/SyncDevice';
import { SYSTEM_CONTACT_ID } from '../../../config/clinicalIds';
import { generateId } from '../../../ground/ids/ids';
import { fadeChangeId } from '../../../queries/targets/targetPrompts';
import { toSqlUtcDateTime } from '../../../shared/time/dates';

/**
 * The time limit of each case, which has to cover the start of two devices and six syncs.
 */
const LONGEST_MS = 60_000;
const HOUR_MS = 3_600_000;
const ACTIVITY = 'kvt_promptlifecycleactivity';

const { server, createDevice } = await serveDevices();

it.each([
  ['somebody has chosen outlives a fade that did not know it', 'fading', true],
  ['somebody has chosen outlives a fade that did not know it', 'choosing', true],
  ['was chosen last outlives another choice', 'fading', false],
  ['was chosen last outlives another choice', 'choosing', false],
])(
  'a prompt level that %s, whoever syncs first: the %s device',
  async (_case, firstName, isFade) => {
    server.control.reset({ flags: 'all' });
    const fading = createDevice('fading');
    const choosing = createDevice('choosing');
    // The order in which the devices sync; the one named by the case comes first.
    const devices = [fading, choosing].sort((one) => (one.name === firstName ? -1 : 1));
    const targetId = server.ids['mia-prompted'] ?? '';
    const [first = '', faded = '', chosen = ''] = server.control
      .rows(ORGANISATION, 'kvt_promptlevel')
      .map(({ id }) => String(id));
    // The activity from which both changes set out. It is on the server before the devices start,
    // so both know it, and at two hours old it is older than either change.
    const beganWith = generateId();
    server.control.changeRow(ORGANISATION, ACTIVITY, beganWith, {
      kvt_target_id: targetId,
      kvt_promptlevel_id: first,
      kvt_changedby_id: server.ids.supervisor,
      kvt_changedon: new Date(Date.now() - 2 * HOUR_MS).toISOString(),
    });
    await Promise.all(devices.map((device) => device.start()));
    // A change of level is two writes that have to agree: a new activity for the history and the
    // active prompt of the target.
    const change = (id: string, levelId: string, changedBy: string, agoMs: number): DeviceEdit[] => {
      const kvt_changedon = toSqlUtcDateTime(new Date(Date.now() - agoMs));
      const values = { kvt_promptlevel_id: levelId, kvt_changedby_id: changedBy, kvt_changedon };
      const active = { kvt_activeprompt_id: levelId };
      return [
        { kind: 'insert', table: ACTIVITY, id, values, from: beganWith },
        { kind: 'update', table: 'msemr_goal', id: targetId, values: active },
      ];
    };
    const person = server.ids.clinician ?? '';
    // Against a fade the choice is an hour old and the fade is new, so it has to win although its
    // time is earlier. Against another choice it is the newer one and wins by time.
    await choosing.call('edit', change(generateId(), chosen, person, isFade ? HOUR_MS : 0));
    // The id of a fade is made from the activity it began with and the level it leads to, whereas
    // a choice gets a generated one.
    const other = isFade
      ? change(fadeChangeId(beganWith, faded), faded, SYSTEM_CONTACT_ID, 0)
      : change(generateId(), faded, person, HOUR_MS);
    await fading.call('edit', other);
    // Three rounds in the same order: the device that syncs first can get the other's change only
    // in a later round.
    for (const device of [...devices, ...devices, ...devices]) await device.call('sync');

    expect(await compareDevices(fading, choosing)).toEqual([]);
    const sql = `SELECT kvt_activeprompt_id AS active, (SELECT kvt_promptlevel_id FROM ${ACTIVITY}
      WHERE kvt_target_id = g.id ORDER BY datetime(kvt_changedon) DESC LIMIT 1) AS newest FROM msemr_goal g WHERE id = ?`;
    for (const device of devices) {
      // Equal devices could still agree on the wrong level, so the chosen one is checked by name,
      // both as the active prompt and as the newest in the history.
      expect(await device.call('query', { sql, params: [targetId] })).toEqual([
        { active: chosen, newest: chosen },
      ]);
    }
  },
  LONGEST_MS,
);
