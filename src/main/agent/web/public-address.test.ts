/*
 * Checks which addresses the agent may fetch, from single IP addresses through whole URLs to the
 * results of a DNS lookup. The lookup is passed in as a function, so no test needs the network.
 */
import { expect, test } from 'vitest'
import { assertFetchableUrl, isPublicAddress, resolvePublicAddresses } from './public-address'

test.each([
  ['8.8.8.8', true],
  ['172.15.0.1', true],
  ['172.31.255.255', false],
  ['100.64.0.1', false],
  ['192.0.2.1', false],
  ['255.255.255.255', false],
  ['8.8', false],
  ['example.org', false],
  ['2606:4700::1111', true],
  ['::1', false],
  ['fe80::1%eth0', false],
  ['fd00::1', false],
  ['2001:db8::1', false],
  ['::ffff:10.0.0.1', false],
  ['::ffff:8.8.8.8', true],
  ['::8.8.8.8', false],
  ['64:ff9b::a00:1', false],
  ['64:ff9b::808:808', true],
  ['2002:808:808::1', true],
  ['2002:c0a8:1::1', false],
])('%s is a public address: %s', (address, expected) => {
  expect(isPublicAddress(address)).toBe(expected)
})

test.each([
  ['http://127.0.0.1:8080/', 'blocked_address'],
  ['http://0x7f.1/', 'blocked_address'],
  ['http://[::ffff:10.0.0.1]/', 'blocked_address'],
  ['http://LOCALHOST./', 'blocked_address'],
  ['https://db.internal/', 'blocked_address'],
  ['https://user@example.org/', 'bad_url'],
  ['file:///etc/passwd', 'bad_url'],
])('%s is refused: %s', (url, code) => {
  expect(() => assertFetchableUrl(new URL(url))).toThrow(expect.objectContaining({ code }))
})

// `localhost.example.org` shows that a local name counts only at the end of the host.
test('public hosts may be fetched at any port', () => {
  for (const url of [
    'http://example.org:8080/',
    'https://[2606:4700::1111]/',
    'https://localhost.example.org/',
  ]) {
    expect(() => assertFetchableUrl(new URL(url))).not.toThrow()
  }
})

test('a host with one address that is not public is refused as a whole', async () => {
  const addresses = [
    { address: '8.8.8.8', family: 4 },
    { address: '10.0.0.1', family: 4 },
  ]
  await expect(resolvePublicAddresses('mixed.example', async () => addresses)).rejects.toMatchObject({
    code: 'blocked_address',
    message: 'Refusing to fetch a non-public network address: mixed.example',
  })
})
