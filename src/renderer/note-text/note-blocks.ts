/** Arranges what Markdown and web pages allow in the way that notes have it. Otherwise the editor would drop or move it. */
export function arrangeNoteBlocks(body: HTMLElement): void {
  for (const image of body.querySelectorAll('img')) liftOutOfText(image)
  for (const list of body.querySelectorAll('ul[data-type="taskList"]')) divideMixedList(list)
}

/** Images are blocks: one in the middle of a text divides it. */
function liftOutOfText(image: HTMLImageElement): void {
  const text = image.closest('p, h1, h2, h3, h4, h5, h6')
  if (!text) return
  for (const neighbour of [image.previousElementSibling, image.nextElementSibling]) {
    if (neighbour?.localName === 'br') neighbour.remove()
  }
  const start = document.createRange()
  start.setStart(text, 0)
  start.setEndBefore(image)
  const before = text.cloneNode()
  before.appendChild(start.extractContents())
  const isFirstInItem = text.parentElement!.localName === 'li' && !text.previousElementSibling
  if (before.textContent!.trim() || isFirstInItem) text.before(before)
  text.before(image)
  for (const part of [before, text]) trimLine(part)
  if (!text.textContent!.trim() && !text.querySelector('img')) text.remove()
}

function trimLine(line: Node): void {
  const walker = document.createTreeWalker(line, NodeFilter.SHOW_TEXT)
  const texts: Text[] = []
  while (walker.nextNode()) texts.push(walker.currentNode as Text)
  if (texts.length === 0) return
  texts[0]!.data = texts[0]!.data.replace(/^ +/, '')
  texts.at(-1)!.data = texts.at(-1)!.data.replace(/ +$/, '')
}

/** A list holds either tasks or other items. */
function divideMixedList(list: Element): void {
  let part = list
  for (const item of [...list.children]) {
    const isTask = item.hasAttribute('data-type')
    if (isTask !== part.hasAttribute('data-type')) {
      const next = document.createElement('ul')
      if (isTask) next.dataset.type = 'taskList'
      part.after(next)
      part = next
    }
    part.append(item)
  }
  if (list.childElementCount === 0) list.remove()
}
