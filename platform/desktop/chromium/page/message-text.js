// Converts messages to text and back, including what JSON alone would lose, such as bytes, dates, maps and
// sets. The same code runs in Node and in pages (see page-scripts.ts), so it imports nothing.

const TAG = '$type'

/** @param {unknown} value */
export function toMessageText(value) {
  return JSON.stringify(pack(value))
}

/** @param {string} text */
export function fromMessageText(text) {
  const value = JSON.parse(text)
  return text.includes(`"${TAG}"`) ? unpack(value) : value
}

/** Returns the value itself where JSON keeps it as it is: large records of plain data are never copied. */
function pack(value) {
  switch (typeof value) {
    case 'string':
    case 'boolean':
      return value
    case 'number':
      return Number.isFinite(value) ? value : tagged('number', String(value))
    case 'undefined':
      return tagged('undefined')
    case 'bigint':
      return tagged('bigint', String(value))
    case 'object':
      return value === null ? null : packObject(value)
    default:
      throw new TypeError(`A ${typeof value} can't be sent in a message`)
  }
}

function packObject(value) {
  if (Array.isArray(value)) {
    const packed = value.map(pack)
    return packed.every((item, index) => item === value[index]) ? value : packed
  }
  if (value instanceof Date) return tagged('date', value.getTime())
  if (value instanceof Map) return tagged('map', [...value].map(pack))
  if (value instanceof Set) return tagged('set', [...value].map(pack))
  if (value instanceof ArrayBuffer) return tagged('buffer', toBase64(new Uint8Array(value)))
  if (ArrayBuffer.isView(value)) {
    return tagged('bytes', toBase64(new Uint8Array(value.buffer, value.byteOffset, value.byteLength)))
  }
  if (value instanceof Error) return tagged('error', value.message)
  return packRecord(value)
}

function packRecord(record) {
  let packed = record
  for (const key of Object.keys(record)) {
    const member = record[key]
    // Undefined members need no conversion: JSON leaves them out by itself.
    const packedMember = member === undefined ? undefined : pack(member)
    if (packedMember === member) continue
    if (packed === record) packed = { ...record }
    packed[key] = packedMember
  }
  return TAG in record ? tagged('record', packed) : packed
}

function tagged(type, value = undefined) {
  return { [TAG]: type, value }
}

function unpack(value) {
  if (typeof value !== 'object' || value === null) return value
  if (Array.isArray(value)) return value.map(unpack)
  if (!(TAG in value)) return unpackMembers(value)
  switch (value[TAG]) {
    case 'number':
      return Number(value.value)
    case 'bigint':
      return BigInt(value.value)
    case 'date':
      return new Date(value.value)
    case 'map':
      return new Map(unpack(value.value))
    case 'set':
      return new Set(unpack(value.value))
    case 'buffer':
      return fromBase64(value.value).buffer
    case 'bytes':
      return fromBase64(value.value)
    case 'error':
      return new Error(value.value)
    case 'record':
      return unpackMembers(value.value)
    default:
      return undefined
  }
}

function unpackMembers(record) {
  for (const key of Object.keys(record)) record[key] = unpack(record[key])
  return record
}

function toBase64(bytes) {
  const { Buffer } = globalThis
  return Buffer
    ? Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length).toString('base64')
    : bytes.toBase64()
}

function fromBase64(text) {
  const { Buffer } = globalThis
  return Buffer ? new Uint8Array(Buffer.from(text, 'base64')) : Uint8Array.fromBase64(text)
}
