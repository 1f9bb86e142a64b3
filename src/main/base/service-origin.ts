import { buildSettings } from '#shared/build-settings'

/**
 * Where a service of the build settings is reached. Tests run beside a started application and its back end: theirs
 * has a port of its own. Only an address of this machine moves, so that no setting can lead a password elsewhere.
 */
export function serviceOrigin(origin: string, port = process.env.NUV_BACKEND_PORT): string {
  const url = new URL(origin)
  if (url.hostname === '127.0.0.1' && port) url.port = port
  return url.origin
}

/** Pages know the product's web site by the address of the build. */
export function currentAddress(address: string): string {
  const { webOrigin } = buildSettings
  return address.startsWith(`${webOrigin}/`)
    ? serviceOrigin(webOrigin) + address.slice(webOrigin.length)
    : address
}
