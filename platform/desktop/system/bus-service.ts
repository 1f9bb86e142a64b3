/*
 * Answers method calls to one object path on a message bus and sends that object's signals. A call
 * to the path goes to `answer`, which finds the member in the service's tables and gives a
 * signature with values, or null if there is none. Property values are computed anew for each
 * request.
 */
import type { Message, MessageBus } from '@jellybrick/dbus-next'

const PROPERTIES = 'org.freedesktop.DBus.Properties'

/** An object of this process that other programs can use over a message bus. Types are D-Bus signatures. */
export interface BusService {
  interface: string
  /**
   * `call` returns one value per complete type in `returns`: 'u(ia{sv}av)' takes two, a number and
   * a struct.
   */
  methods: Record<string, { returns?: string; call(...args: never[]): unknown[] }>
  properties: Record<string, { type: string; value(): unknown }>
}

export interface ServedObject {
  signal(member: string, signature?: string, ...body: unknown[]): void
}

export async function serveObject(bus: MessageBus, path: string, service: BusService): Promise<ServedObject> {
  const { Message, Variant } = await import('@jellybrick/dbus-next')
  const property = (name: string) => {
    const { type, value } = service.properties[name]!
    return new Variant(type, value())
  }

  function answer({
    interface: asked,
    member,
    body,
  }: Message): [signature: string, values: unknown[]] | null {
    if (asked === PROPERTIES && member === 'GetAll') {
      const names = Object.keys(service.properties)
      return ['a{sv}', [Object.fromEntries(names.map(name => [name, property(name)]))]]
    }
    // Checks own keys only, so an inherited name such as 'toString' finds no property.
    if (asked === PROPERTIES && member === 'Get' && Object.hasOwn(service.properties, body[1] as string)) {
      return ['v', [property(body[1] as string)]]
    }
    if (asked !== service.interface || !Object.hasOwn(service.methods, member)) return null
    const { returns = '', call } = service.methods[member]!
    return [returns, call(...(body as never[]))]
  }

  bus.addMethodHandler(message => {
    const reply = message.path === path ? answer(message) : null
    if (reply) bus.send(Message.newMethodReturn(message, ...reply))
    // False leaves the message to the bus's other handlers, so several objects can share one
    // connection.
    return reply !== null
  })
  return {
    signal: (member, signature = '', ...body) =>
      bus.send(Message.newSignal(path, service.interface, member, signature, body)),
  }
}
