import { rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { createInterface } from 'node:readline'
import { z } from 'zod'
import type { CommandParts, Commands } from './commands'
import { RuntimeFailure } from './failure'

const orderSchema = z.discriminatedUnion('order', [
  z.object({ order: z.literal('unplug'), device: z.string() }),
  z.object({ order: z.literal('plug'), device: z.string() }),
  /** From now on, the runtime program answers no command. */
  z.object({ order: z.literal('hang') }),
  /** From now on, commands at this path fail with this error code and message. */
  z.object({ order: z.literal('refuse'), path: z.string(), code: z.string(), message: z.string() }),
  /** Ends the faults that a test has caused by `hang` and `refuse`. */
  z.object({ order: z.literal('recover') }),
  z.object({ order: z.literal('crash') }),
])

/**
 * Lets a test cause faults in the runtime program, such as an unplugged microphone or a request without an
 * answer. Reads one JSON order per line from a Unix socket and answers each, except `crash`, with "ok" once
 * it takes effect.
 */
export function controlledCommands(socketPath: string) {
  return (commands: Commands, { devices }: CommandParts): Commands => {
    let isHanging = false
    const refused = new Map<string, RuntimeFailure>()

    const obey = (order: z.infer<typeof orderSchema>) => {
      if (order.order === 'unplug' || order.order === 'plug') {
        devices.setPlugged(order.device, order.order === 'plug')
      } else if (order.order === 'hang') {
        isHanging = true
      } else if (order.order === 'refuse') {
        refused.set(order.path, new RuntimeFailure(order.code, order.message))
      } else if (order.order === 'recover') {
        isHanging = false
        refused.clear()
      } else {
        process.kill(process.pid, 'SIGKILL')
      }
    }
    const server = createServer(connection => {
      createInterface(connection).on('line', line => {
        obey(orderSchema.parse(JSON.parse(line)))
        connection.write('ok\n')
      })
    })
    // Deletes the socket file that a crash has left behind, because listening would fail.
    rmSync(socketPath, { force: true })
    server.listen(socketPath)
    server.unref()

    return Object.fromEntries(
      Object.entries(commands).map(([name, command]) => [
        name,
        (asked: never, id: string) => {
          if (isHanging) return new Promise(() => {})
          const failure = refused.get(name.slice(name.indexOf(' ') + 1))
          if (failure) throw failure
          return command(asked, id)
        },
      ]),
    ) as unknown as Commands
  }
}
