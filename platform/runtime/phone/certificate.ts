import { generateKeyPairSync, randomBytes, sign, X509Certificate } from 'node:crypto'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import path from 'node:path'

export interface Certificate {
  /** The certificate in PEM format; `key` has the same format. */
  cert: string
  key: string
  /** SHA-256 of the certificate, in hexadecimal. */
  fingerprint: string
}

/**
 * Loads the certificate of the phone listener, or creates it the first time. It must stay the same, because
 * paired devices accept no other.
 */
export async function loadCertificate(folder: string): Promise<Certificate> {
  const file = path.join(folder, 'listener.pem')
  const pem = await readFile(file, 'utf8').catch(() => null)
  if (pem) {
    try {
      return describe(pem)
    } catch {
      // Ignores a damaged certificate file: a new certificate replaces it below.
    }
  }
  const made = makeCertificate()
  await mkdir(folder, { recursive: true })
  await writeFile(file, made, { mode: 0o600, flush: true })
  return describe(made)
}

/** The same text serves as certificate and as key: it has both as PEM blocks, and TLS picks what it needs. */
function describe(pem: string): Certificate {
  const { fingerprint256 } = new X509Certificate(pem)
  return { cert: pem, key: pem, fingerprint: fingerprint256.replaceAll(':', '').toLowerCase() }
}

// Node reads certificates but can't create them, so the following code does. It builds a minimal one, because
// devices check only its fingerprint.

const INTEGER = 0x02
const BIT_STRING = 0x03
const UTF8_STRING = 0x0c
const UTC_TIME = 0x17
const GENERALIZED_TIME = 0x18
const SEQUENCE = 0x30
const SET = 0x31
const VERSION = 0xa0

const ecdsaWithSha256 = Buffer.from('300a06082a8648ce3d040302', 'hex')
const commonName = Buffer.from('0603550403', 'hex')

function makeCertificate(): string {
  const { privateKey, publicKey } = generateKeyPairSync('ec', { namedCurve: 'P-256' })
  const name = der(SEQUENCE, der(SET, der(SEQUENCE, commonName, der(UTF8_STRING, Buffer.from('Nuvra')))))
  const always = der(
    SEQUENCE,
    der(UTC_TIME, Buffer.from('200101000000Z')),
    der(GENERALIZED_TIME, Buffer.from('99991231235959Z')),
  )
  const content = der(
    SEQUENCE,
    der(VERSION, der(INTEGER, Buffer.from([2]))),
    der(INTEGER, Buffer.from([1]), randomBytes(15)),
    ecdsaWithSha256,
    name,
    always,
    name,
    publicKey.export({ type: 'spki', format: 'der' }),
  )
  const signature = der(BIT_STRING, Buffer.from([0]), sign('sha256', content, privateKey))
  const certificate = der(SEQUENCE, content, ecdsaWithSha256, signature).toString('base64')
  const lines = certificate.match(/.{1,64}/g)!.join('\n')
  return `-----BEGIN CERTIFICATE-----\n${lines}\n-----END CERTIFICATE-----\n${privateKey.export({ type: 'pkcs8', format: 'pem' })}`
}

/** Encodes a value in the DER format: a tag, the length of the content, and the content. */
function der(tag: number, ...parts: Buffer[]): Buffer {
  const body = Buffer.concat(parts)
  const { length } = body
  const lengthBytes = length < 0x80 ? [] : length < 0x100 ? [0x81] : [0x82, length >> 8]
  return Buffer.concat([Buffer.from([tag, ...lengthBytes, length & 0xff]), body])
}
