import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';

const derive = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt);
const KEY_BYTES = 32;
const MAX_MEMORY = 2 ** 28;

/** The cost stands in the hash, so that it can change without ending older passwords. */
export async function hashPassword(password: string, cost: number): Promise<string> {
  const salt = randomBytes(16);
  const key = await deriveKey(password, salt, cost);
  return [cost, salt.toString('base64url'), key.toString('base64url')].join(':');
}

export async function isPassword(password: string, hash: string): Promise<boolean> {
  const [cost = '', salt = '', key = ''] = hash.split(':');
  const expected = Buffer.from(key, 'base64url');
  return timingSafeEqual(await deriveKey(password, Buffer.from(salt, 'base64url'), Number(cost)), expected);
}

function deriveKey(password: string, salt: Buffer, cost: number): Promise<Buffer> {
  return derive(password.normalize('NFC'), salt, KEY_BYTES, { N: cost, maxmem: MAX_MEMORY });
}
