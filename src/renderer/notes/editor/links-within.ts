import { Extension } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { isSafeExternalLink } from '#shared/notes/note-html'
import { headingOfLink, readHeadings } from './headings'
import { showHeading } from './show-heading'

/**
 * Imported documents have links to their own headings, and to files that stood beside them. For the browser both are addresses
 * of the application's own page.
 */
export const linksWithin = Extension.create({
  name: 'linksWithin',

  addProseMirrorPlugins() {
    return [
      new Plugin({
        props: {
          // With a key held, the package would select the whole paragraph.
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

/** A plain click puts the cursor there while somebody writes. */
function followedLink({ editable }: EditorView, { target, ctrlKey, metaKey, button }: MouseEvent) {
  const isFollowed = !editable || ctrlKey || metaKey || button === 1
  return isFollowed ? ((target as Element).closest('a')?.getAttribute('href') ?? null) : null
}
