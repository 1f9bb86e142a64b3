import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import { z } from 'zod'

export const passwordSchema = z.string().min(8).max(128)

const derive = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt)
const COST: ScryptOptions = { N: 2 ** 14, r: 8, p: 1 }
const KEY_BYTES = 32

export async function hashPassword(password: string): Promise<string> {
  const salt = randomBytes(16)
  const key = await derive(password, salt, KEY_BYTES, COST)
  return `${salt.toString('base64')}:${key.toString('base64')}`
}

export async function isPasswordOf(hash: string, password: string): Promise<boolean> {
  const [salt, key] = hash.split(':').map(part => Buffer.from(part, 'base64'))
  if (!salt || !key) return false
  return timingSafeEqual(await derive(password, salt, KEY_BYTES, COST), key)
}
