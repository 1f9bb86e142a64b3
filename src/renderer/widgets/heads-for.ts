type Movement = Pick<MouseEvent, 'clientX' | 'clientY' | 'movementX' | 'movementY'>
type Edges = Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>

/** Whether the pointer, keeping its direction, will reach the near side of a rectangle (the open submenu). */
export function headsFor(pointer: Movement, { left, right, top, bottom }: Edges): boolean {
  const { clientX, clientY, movementX, movementY } = pointer
  const steps = ((movementX > 0 ? left : right) - clientX) / movementX
  const arrival = clientY + steps * movementY
  return steps > 0 && arrival >= top && arrival <= bottom
}
