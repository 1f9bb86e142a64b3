import type { Selection } from '../../x11/clipboard'
import type { X11Connection } from '../../x11/connection'

interface FixesExtension {
  SelectSelectionInput(window: number, selection: number, eventMask: number): void
}

const NEW_OWNER = 1

/**
 * Calls the listener each time something is copied or selected, with the X server's time and the window of
 * the new owner.
 */
export async function onSelectionChanged(
  connection: X11Connection,
  selection: Selection,
  listener: (time: number, owner: number) => void,
): Promise<void> {
  const fixes = await connection.extension<FixesExtension>('fixes')
  const meant = await connection.atom(selection)
  connection.onEvent(event => {
    // Ignores answers to requests for the selection: events of the same name, but without this time.
    const isChange = event.name === 'SelectionNotify' && event.selectionTimestamp !== undefined
    if (isChange && event.selection === meant) listener(event.timestamp as number, event.owner as number)
  })
  fixes.SelectSelectionInput(connection.root, meant, NEW_OWNER)
}
