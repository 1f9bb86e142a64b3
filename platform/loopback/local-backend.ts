import { connect, type Socket } from 'node:net'
import { homedir } from 'node:os'
import path from 'node:path'
import { Agent, buildConnector, setGlobalDispatcher } from 'undici'
import { connectToSameUser } from './connect'

const USUAL_PORT = '18080'

/** The file of its accounts was damaged and had to be replaced, or something else went wrong there. */
export type LocalBackendNews = { damagedFile: string } | { failure: string }

/** Lets every request to the local back end reach that of this user, also when it died and came back on another port. */
export function followLocalBackend(tell: (news: LocalBackendNews) => unknown): void {
  let port: string | null = process.env.NUV_BACKEND_PORT || USUAL_PORT
  /** Addresses that were made earlier still name a former one. */
  const ports = new Set([port])
  let joined: Promise<void> | null = null

  /** The back end stays for as long as somebody has joined it, and tells everybody where it listens. */
  function join(): Promise<void> {
    joined ??= new Promise(resolve => {
      const line = connect(path.join(homedir(), '.nuvra/backend.sock'))
      let isJoined = false
      line.on('data', text => {
        const [currentPort, ...news] = String(text).split('\n')
        if (currentPort) {
          isJoined = true
          port = currentPort
          ports.add(port)
          process.env.NUV_BACKEND_PORT = port
          resolve()
        }
        for (const one of news) tell(JSON.parse(one))
      })
      line
        .on('error', () => {})
        .on('close', () => {
          // Whoever answers there now is another.
          if (isJoined) port = null
          joined = null
          resolve()
        })
        .unref()
      line.write('Is there any news?')
    })
    return joined
  }

  async function reach(): Promise<Socket> {
    await join()
    if (port) return connectToSameUser(Number(port))
    throw new Error('The local back end is gone, and the next one is not there yet')
  }

  const connectElsewhere = buildConnector({})
  setGlobalDispatcher(
    new Agent({
      connect(options, connected) {
        if (options.hostname !== '127.0.0.1' || !ports.has(options.port)) connectElsewhere(options, connected)
        else
          reach().then(
            socket => connected(null, socket),
            error => connected(error, null),
          )
      },
    }),
  )
  void join()
}
