import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { isSafeExternalLink } from '#shared/notes/note-html'
import { headingOfLink, readHeadings } from './headings'
import { showHeading } from './show-heading'

/**
 * Scrolls to the heading that a link of an imported document leads to, and ignores links to files that lay
 * beside the document. The browser would take both for addresses within the application's own page.
 */
export const linksWithin = Extension.create({
  name: 'linksWithin',

  addProseMirrorPlugins() {
    return [
      new Plugin({
        props: {
          // Keeps the package from selecting the whole paragraph when a link is clicked with a modifier key.
          handleClick: (view, _place, event) => followedLink(view, event) !== null,
          handleDOMEvents: { click: follow, auxclick: follow },
        },
      }),
    ]
  },
})

function follow(view: EditorView, event: MouseEvent): void {
  const href = followedLink(view, event)
  if (!href || isSafeExternalLink(href)) return
  event.preventDefault()
  const heading = headingOfLink(readHeadings(view.state.doc), href)
  if (heading) showHeading(view, heading.pos)
}

/**
 * The address of a clicked link; `null` when the click doesn't follow one. In a text that can be edited, a
 * plain click only places the cursor.
 */
function followedLink({ editable }: EditorView, { target, ctrlKey, metaKey, button }: MouseEvent) {
  const isFollowed = !editable || ctrlKey || metaKey || button === 1
  return isFollowed ? ((target as Element).closest('a')?.getAttribute('href') ?? null) : null
}
