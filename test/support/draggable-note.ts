import type { Page } from 'puppeteer-core'
import { waitUntil } from '../../platform/virtual-desktop/wait-until'
import type { DictatingUser } from './dictating-user'

const KEY = 'ctrl+alt+k'

/** A note that the user drags out of the capsule. */
export class DraggableNote {
  readonly #user: DictatingUser
  readonly #capsule: Page

  private constructor(user: DictatingUser, capsule: Page) {
    this.#user = user
    this.#capsule = capsule
  }

  static async write(user: DictatingUser, html: string): Promise<DraggableNote> {
    await user.page.evaluate(async finalText => {
      const { settings } = await nuv.getSnapshot()
      await nuv.saveSettings({ ...settings, capsuleHotkey: 'Ctrl+Alt+K' }, settings)
      await nuv.createNote()
      const [note] = (await nuv.getSnapshot()).notes
      await nuv.updateNoteText({ sessionId: note!.sessionId, finalText })
    }, html)
    return new DraggableNote(user, await user.application.page('capsule'))
  }

  /** Opens the capsule and starts to drag the newest note out of it. */
  async pull(): Promise<void> {
    const { desktop } = this.#user
    await desktop.press(KEY)
    const place = await waitUntil('the capsule has slid in', () =>
      this.#capsule.evaluate(() => {
        const { x, y, width } = document.querySelector('.capsule-pill')!.getBoundingClientRect()
        const isThere = document.hasFocus() && x + width < innerWidth
        return isThere && { x: Math.round(screenX + x + width / 2), y: Math.round(screenY + y + 10) }
      }),
    )
    await desktop.movePointer(place.x, place.y)
    await desktop.run('xdotool', 'mousedown', '1')
    await desktop.movePointer(place.x - 20, place.y)
    const isOnItsWay = async () => (await this.#user.snapshot()).capsule.mode === 'dragging'
    await waitUntil('the note is on its way', isOnItsWay)
  }

  async letGo(): Promise<void> {
    await this.#user.desktop.run('xdotool', 'mouseup', '1')
  }

  async dragTo({ x, y }: { x: number; y: number }): Promise<void> {
    await this.pull()
    await this.#user.desktop.movePointer(x, y)
    await this.letGo()
  }
}
