// Has the record API make a database key that ends in a PIN, or give the one that exists.
import { getConfig } from '../../../ground/environment/environments';
import { generateId } from '../../../ground/ids/ids';
import { logger } from '../../../ground/logger/logger';
import { apiClient } from '../../api/apiClient';

const log = logger.child('pinService');

class PinService {
  /** Gives the new database key. */
  async setPin(pin: string): Promise<string> {
    const { data } = await apiClient.post<string | null>(getConfig().pinEndpoint, JSON.stringify(pin), {
      headers: { 'Content-Type': 'application/json' },
    });
    if (!data) throw new Error('Server returned an empty database key from POST /api/user/pin');
    log.info('setPin: db key received from server');
    return data;
  }

  /** For people without a PIN: the key ends in four digits that nobody is told. */
  async mintKeyWithoutPin(): Promise<string> {
    log.info('mintKeyWithoutPin: minting a no-PIN database key');
    const pairs = generateId('pin').replaceAll('-', '').slice(0, 8).match(/../g) ?? [];
    return this.setPin(pairs.map((pair) => Number.parseInt(pair, 16) % 10).join(''));
  }

  async getKey(options: { expectSubject?: string } = {}): Promise<string> {
    const { data } = await apiClient.get<string | null>(getConfig().pinEndpoint, options);
    if (!data) throw new Error('Server returned an empty database key from GET /api/user/pin');
    log.info('getKey: db key received from server');
    return data;
  }
}

export const pinService = new PinService();
