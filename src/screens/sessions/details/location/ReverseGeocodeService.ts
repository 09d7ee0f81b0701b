// Turns the coordinates of a visit into an address that the clinician recognises. Advisory: whatever fails, there is no
// address, and the coordinates remain.
import { settings } from '../../../../config/settings';
import { logger } from '../../../../ground/logger/logger';
import { fetchWithTimeout } from '../../../../services/accounts/deviceJobs/fetchWithTimeout';

export interface ReverseGeocodedAddress {
  /** The street line; may be empty. */
  readonly address: string;
  readonly houseNumber?: string;
  readonly city?: string;
  readonly state?: string;
  readonly country?: string;
}

type AddressParts = Partial<
  Record<
    'house_number' | 'road' | 'neighbourhood' | 'suburb' | 'city' | 'town' | 'village' | 'state' | 'country',
    string
  >
>;

const REQUEST_TIMEOUT_MS = 5_000;
const REQUEST = { headers: { 'User-Agent': 'BrevanVima-Mobile' } };

const log = logger.child('ReverseGeocodeService');

export const ReverseGeocodeService = {
  REQUEST_TIMEOUT_MS,

  /** Never rejects. */
  async getAddressFromCoordinates(
    latitude: number,
    longitude: number,
  ): Promise<ReverseGeocodedAddress | null> {
    const place = `lat=${latitude}&lon=${longitude}`;
    const url = `${settings.reverseGeocodingUrl}/reverse?format=json&zoom=18&addressdetails=1&${place}`;
    // Spans the request and the parsing, so an answer that isn't JSON ends as null too.
    try {
      const response = await fetchWithTimeout(url, REQUEST, REQUEST_TIMEOUT_MS);
      // Fetch resolves for an error status as well; without this check the body of a 503 would be
      // read as an address.
      if (!response.ok) {
        log.note('Nominatim API error', { status: response.status });
        return null;
      }
      const answer: { address?: AddressParts } | null = await response.json();
      // An answer of null or without address details gives null. An empty details object still
      // gives an address, with an empty street line.
      return answer?.address ? toAddress(answer.address) : null;
    } catch {
      // Offline or too slow: there is nothing that anybody could do about it.
      return null;
    }
  },

  formatLocationDisplay(address: ReverseGeocodedAddress, latitude: number, longitude: number): string {
    // Empty and absent parts are dropped, so no stray commas appear. With none left, the empty
    // string gives way to the coordinates: 1 and 2 become "1.000000, 2.000000".
    const parts = [address.address, address.city, address.state].filter(Boolean);
    return parts.join(', ') || formatCoordinates(latitude, longitude);
  },
};

export const formatCoordinates = (latitude: number, longitude: number): string =>
  `${latitude.toFixed(6)}, ${longitude.toFixed(6)}`;

/**
 * House number and road make "5 Elm Street"; with neither, the neighbourhood and then the suburb
 * take their place, as in "Harlem". The settlement comes under one of three keys, city before town
 * before village.
 */
function toAddress(parts: AddressParts): ReverseGeocodedAddress {
  const street = [parts.house_number, parts.road].filter(Boolean).join(' ');
  return {
    address: street || parts.neighbourhood || parts.suburb || '',
    houseNumber: parts.house_number,
    city: parts.city ?? parts.town ?? parts.village,
    state: parts.state,
    country: parts.country,
  };
}
