// @vitest-environment jsdom
import { createNavigationContainerRef, NavigationContainer } from '@react-navigation/native';
import { act, cleanup, render, screen } from '@testing-library/react';
import { Text } from 'react-native';
import { afterEach, it, vi } from 'vitest';
import { setUpClinicalDb } from '../../../../../tests/support/database/clinicalDb';
import { createPlainStack } from '../../../../../tests/support/screens/plainStack';
import { databaseService } from '../../../../database/databaseService';
import type { Session } from '../../../../services/sessions/list/Session';
import { syncService } from '../../../../services/sync/syncService';
import { useStoredRoute } from './useStoredRoute';

const clinical = setUpClinicalDb();
const Stack = createPlainStack();
const navigation = createNavigationContainerRef<{
  SessionDetails: undefined;
  SessionScheduling: undefined;
}>();
// The push to the server is replaced by a stub that does nothing, so whatever asks for one during
// this test sends nothing out.
vi.spyOn(syncService, 'pushAfterMutation').mockReturnValue();
afterEach(cleanup);

/**
 * The navigator renders Details without props, so the session reaches it through this variable,
 * which must be set before the render.
 */
let session: Session;
/**
 * Until the first read is done the route is null and this shows "undefined miles", which is why
 * the test waits with findByText.
 */
const Details = () => <Text>{`${useStoredRoute(session)?.mileage} miles`}</Text>;
const Form = () => null;

it('shows the miles that were just corrected in the form over it', async () => {
  session = { id: clinical.id('session-ready') } as Session;
  const drive = { kvt_endlocation_id: clinical.id('clinic'), kvt_mileagesource: 862590001 };
  // The end location makes this record a drive for the hook, which would otherwise return null.
  await databaseService.updateRecord('kvt_encounterassignment', session.id, { ...drive, kvt_mileage: 12.5 });
  render(
    <NavigationContainer ref={navigation}>
      <Stack.Navigator>
        <Stack.Screen name="SessionDetails" component={Details} />
        <Stack.Screen name="SessionScheduling" component={Form} />
      </Stack.Navigator>
    </NavigationContainer>,
  );
  await screen.findByText('12.5 miles');
  await act(async () => navigation.navigate('SessionScheduling'));
  // The session object stays the same one, so no change of session prompts this read: the 20 miles
  // arrive because the hook follows the stored data.
  await databaseService.updateRecord('kvt_encounterassignment', session.id, { kvt_mileage: 20 });
  await act(async () => navigation.goBack());
  await screen.findByText('20 miles');
});
