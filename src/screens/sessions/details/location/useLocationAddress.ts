/*
 * Looks up an address whenever the latitude or longitude changes, and drops an answer that comes
 * after the next change or after unmounting.
 */
import { useEffect, useState } from 'react';
import { type ReverseGeocodedAddress, ReverseGeocodeService } from './ReverseGeocodeService';

interface Coordinates {
  readonly latitude: number;
  readonly longitude: number;
}

export interface LocationAddress {
  readonly address: ReverseGeocodedAddress | null;
  readonly isFetching: boolean;
}

/** The address of the latest location. That of the one before it stays until the new one is known. */
export function useLocationAddress(location: Coordinates | null): LocationAddress {
  const [found, setFound] = useState<LocationAddress>({ address: null, isFetching: false });
  // Taken apart so that the effect depends on the numbers: a new object with equal coordinates
  // starts no new request.
  const { latitude, longitude } = location ?? {};
  useEffect(() => {
    if (latitude === undefined || longitude === undefined) {
      setFound({ address: null, isFetching: false });
      return undefined;
    }
    let isCurrent = true;
    // Keeps the old address on view during the lookup; a lookup that finds none then replaces it
    // with null.
    setFound(({ address }) => ({ address, isFetching: true }));
    void ReverseGeocodeService.getAddressFromCoordinates(latitude, longitude).then((address) => {
      if (isCurrent) setFound({ address, isFetching: false });
    });
    return () => {
      isCurrent = false;
    };
  }, [latitude, longitude]);
  return found;
}
