import { X11Connection } from './connection'

interface InputExtension {
  AllMasterDevices: number
  XISelectEvents(window: number, selection: { deviceId: number; mask: string[] }): void
}

/** Tells of each press of a mouse button that lands beside a window, until the returned function is called. */
export async function watchPressesBeside(
  window: number,
  display: string,
  onPress: () => void,
): Promise<() => void> {
  // What a client hears of the mouse is settled once for all of its parts: this one needs a connection of its own.
  const connection = await X11Connection.open(display)
  const { client, root } = connection
  connection.onEvent(async ({ name }) => {
    if (name !== 'XIRawButtonPress') return
    const under = await connection
      .ask<{ child: number }>(reply => client.QueryPointer(root, reply))
      .catch(() => null)
    if (under && under.child !== window) onPress()
  })
  const input = await connection.extension<InputExtension>('xinput')
  input.XISelectEvents(root, { deviceId: input.AllMasterDevices, mask: ['RawButtonPress'] })
  return () => connection.close()
}
