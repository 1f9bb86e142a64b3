import { execFile } from 'node:child_process'
import { readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import path from 'node:path'
import { environmentProxies, type Proxies } from '#shared/fetch-outside'
import { isKde } from '../../../wayland/desktop-name'

/**
 * The proxies from the environment variables or, if there are none, from the desktop's network settings,
 * which browsers use.
 */
export async function desktopProxies(): Promise<Proxies> {
  const proxies = environmentProxies()
  if (proxies.http || proxies.https) return proxies
  return isKde() ? kdeProxies() : gnomeProxies()
}

/** Reads the proxies from GNOME's settings. Most other GTK desktops store theirs in the same place. */
async function gnomeProxies(): Promise<Proxies> {
  const settings = await new Promise<string>(resolve =>
    execFile('gsettings', ['list-recursively', 'org.gnome.system.proxy'], (_, output) => resolve(output)),
  )
  if (!settings.includes("proxy mode 'manual'")) return {}
  const proxyFor = (scheme: string) => {
    const read = (key: string) => new RegExp(`proxy\\.${scheme} ${key} '?([^'\\n]+)`).exec(settings)?.[1]
    return proxyAddress(read('host'), read('port'))
  }
  return { http: proxyFor('http'), https: proxyFor('https') }
}

const KDE_MANUAL = 1

async function kdeProxies(): Promise<Proxies> {
  const folder = process.env.XDG_CONFIG_HOME || path.join(homedir(), '.config')
  const settings = await readFile(path.join(folder, 'kioslaverc'), 'utf8').catch(() => '')
  const read = (key: string) => new RegExp(`^${key}=(.+)$`, 'm').exec(settings)?.[1]
  if (Number(read('ProxyType')) !== KDE_MANUAL) return {}
  // Split the address of each proxy at the blank that KDE puts between the host and the port.
  const proxyFor = (scheme: string) => proxyAddress(...(read(`${scheme}Proxy`)?.trim().split(' ') ?? []))
  return { http: proxyFor('http'), https: proxyFor('https') }
}

/** Builds the address of a proxy. Users enter the host as "proxy.example" or as "http://proxy.example/". */
function proxyAddress(host = '', port = ''): string | undefined {
  const address = host.includes('://') ? host : `http://${host}`
  if (!URL.canParse(address)) return undefined
  const url = new URL(address)
  if (Number(port)) url.port = port
  return url.href
}
