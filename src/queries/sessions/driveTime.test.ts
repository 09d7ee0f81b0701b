/*
 * Runs the two reads of a drive against a clinical database with sample rows. One group adds
 * places of several kinds and compares the whole ordered list. The other reads one session before
 * and after an update, then moves the stored pull time to either side of the session's own change
 * time. The rows are reset before each test, so that what one test writes doesn't show up in the
 * next.
 */
import { beforeEach, describe, expect, it } from 'vitest';
import { setUpClinicalDb } from '../../../tests/support/database/clinicalDb';
import { STORAGE_KEYS } from '../../config/storageKeys';
import { databaseService } from '../../database/databaseService';
import { envKey } from '../../ground/environment/accountStorageNames';
import { preferencesStorage } from '../../ground/storage/preferencesStorage';
import { fetchDriveTimeLocations, fetchDriveTimeRoute } from './driveTime';

const clinical = setUpClinicalDb();
beforeEach(() => clinical.reset());

/**
 * Turns each place into one string, so that a single comparison covers grouping, naming and order.
 */
const groups = async () =>
  (await fetchDriveTimeLocations()).map(({ name, groupLabel }) => `${groupLabel}: ${name}`);

describe('the places of a drive', () => {
  it('lists offices, then homes by learner, and leaves out telecare and the nameless', async () => {
    const place = (id: string, description: string | null, type: string, owner: string | null) =>
      clinical.put('msemr_location', {
        id,
        msemr_description: description,
        kvt_locationtype: type,
        kvt_patient_id: owner,
      });
    // An empty owner counts as none, so both places land among the offices. A plain comparison of
    // character codes would put "Ábreme" after "Annex"; the expected list has it first.
    await place('annex', 'Annex', '862590002', '');
    await place('north-annex', 'Ábreme', '862590002', '');
    await clinical.put('contact', { id: 'angel', fullname: 'Ángel Ruiz' });
    await place('angel-home', "Ángel's home", '862590000', 'angel');
    // Without a description the place still appears in Mia's group, as "Other".
    await place('unnamed', null, '862590003', clinical.id('mia'));
    // The type can be stored as a code or as the label itself, and the filter has to catch both.
    await place('screen', 'Video call', '862590004', null);
    await place('screen-by-name', 'Video call', 'Telecare', null);
    // A name of one blank is trimmed to nothing. The place of this contact is left out, like the
    // next one, whose owner has no contact row at all: neither has a name to be grouped under.
    await clinical.put('contact', { id: 'nameless', fullname: ' ' });
    await place('orphan', 'Somewhere', '862590000', 'nameless');
    await place('gone', 'Nowhere', '862590000', 'not-on-this-device');

    expect(await groups()).toEqual([
      'Offices and clinics: Ábreme',
      'Offices and clinics: Annex',
      'Offices and clinics: North Clinic',
      "Ángel Ruiz: Ángel's home",
      "Leo Park: Leo's home",
      "Mia Stone: Mia's home",
      'Mia Stone: Other',
      "Zoe Hart: Zoe's home",
    ]);
  });
});

describe('the drive of a session', () => {
  it('reads what is stored, with the place of the encounter where the session has none', async () => {
    const id = clinical.id('session-ready');
    const clinic = clinical.id('clinic');
    // The session has no place of its own yet: the start is borrowed from the encounter, and
    // lineStartLocationId stays null to show it.
    expect(await fetchDriveTimeRoute(id)).toEqual({
      isDriveTime: false,
      startLocationId: clinical.id('mia-home'),
      lineStartLocationId: null,
      startLocationName: "Mia's home",
      endLocationId: null,
      endLocationName: null,
      mileage: null,
      mileageSource: null,
      hasQueuedChange: false,
    });
    await databaseService.updateRecord('kvt_encounterassignment', id, {
      kvt_authorizationservice_id: clinical.id('mia-authorized-drive'),
      kvt_location_id: clinic,
      kvt_endlocation_id: 'not-on-this-device',
      kvt_mileage: 12.25,
      kvt_mileagesource: 862590001,
    });
    // The end keeps its id though no location matches it; only the name, which comes from a left
    // join, is null.
    expect(await fetchDriveTimeRoute(id)).toEqual({
      isDriveTime: true,
      startLocationId: clinic,
      lineStartLocationId: clinic,
      startLocationName: 'North Clinic',
      endLocationId: 'not-on-this-device',
      endLocationName: null,
      mileage: 12.25,
      mileageSource: 862590001,
      hasQueuedChange: true,
    });
  });

  it('waits, once its change is sent, for a pull that began after it', async () => {
    const id = clinical.id('session-ready');
    // Plain SQL sets the change time without a queued change, so the two answers below depend on
    // the pull time alone.
    await clinical.rows(
      "UPDATE kvt_encounterassignment SET UpdatedAt = '2025-05-03 14:00:00' WHERE id = ?",
      id,
    );
    const isWaitingAfterPullOf = async (time: string) => {
      preferencesStorage.setString(envKey(STORAGE_KEYS.LAST_ODATA_PULL_TIMESTAMP), time);
      return (await fetchDriveTimeRoute(id))?.hasQueuedChange;
    };
    // A change at 14:00:00 is later than a pull at 13:59:30, so that pull can't have brought the
    // server's version of it; one at 14:00:30 can.
    expect(await isWaitingAfterPullOf('2025-05-03T13:59:30.000Z')).toBe(true);
    expect(await isWaitingAfterPullOf('2025-05-03T14:00:30.000Z')).toBe(false);
  });
});
