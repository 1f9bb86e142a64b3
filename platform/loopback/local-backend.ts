import { connect, type Socket } from 'node:net'
import { homedir } from 'node:os'
import path from 'node:path'
import { Agent, buildConnector, setGlobalDispatcher } from 'undici'
import { connectToSameUser } from './connect'

const USUAL_PORT = '18080'

/**
 * News from the local back end for the application: its file of accounts was damaged and has been replaced,
 * or something failed there.
 */
export type LocalBackendNews = { damagedFile: string } | { failure: string }

/**
 * Directs all requests for the local back end to this user's one, even after it crashed and was restarted on
 * another port.
 */
export function followLocalBackend(tell: (news: LocalBackendNews) => unknown): void {
  let port: string | null = process.env.NUV_BACKEND_PORT || USUAL_PORT
  /** All ports that the back end has had: addresses that were made earlier still contain a former one. */
  const ports = new Set([port])
  let joined: Promise<void> | null = null

  /**
   * Connects to the back end's socket, which tells its port. The back end runs as long as at least one such
   * connection is open.
   */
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
          // Forget the port of a back end that has ended: another program may answer there now.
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
    const current = port
    const socket = current && (await connectToSameUser(Number(current)))
    if (socket && port === current) return socket
    // If the back end has ended meanwhile, another program may have answered on its port.
    if (socket) socket.destroy()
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
