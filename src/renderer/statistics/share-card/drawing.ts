/*
 * Wraps the few canvas operations that the card needs: styled text, figures with units, and
 * rounded boxes. Each helper sets the font or colours it uses, but none restores them, so they
 * stay on the context. Text alignment is left to the caller, and `drawValueParts` sets just the
 * baseline.
 */
import type { ValuePart } from '../format'

export type Drawing = CanvasRenderingContext2D

interface TextStyle {
  /** The font's weight, and its size in pixels, as in "600 22". */
  font: string
  colour: string
}

const FAMILY = '"Geist Variable", "PingFang SC", "Microsoft YaHei", system-ui, sans-serif'

function setStyle(drawing: Drawing, { font, colour }: TextStyle): void {
  // The "px" is added here, so "600 22" must end with the bare size. A canvas ignores a font it
  // can't parse and keeps the previous one.
  drawing.font = `${font}px ${FAMILY}`
  drawing.fillStyle = colour
}

/** Draws a text and returns its width. */
export function drawText(
  drawing: Drawing,
  text: string,
  x: number,
  baseline: number,
  style: TextStyle,
): number {
  setStyle(drawing, style)
  drawing.fillText(text, x, baseline)
  return drawing.measureText(text).width
}

/**
 * Must get the same style as the later drawing, or the width won't fit.
 */
export function measureText(drawing: Drawing, text: string, style: TextStyle): number {
  setStyle(drawing, style)
  return drawing.measureText(text).width
}

/** Draws numbers, each followed by its unit, as in "2 hr 5 min". */
export function drawValueParts(
  drawing: Drawing,
  x: number,
  baseline: number,
  parts: readonly ValuePart[],
  numberSize: number,
  numberColour: string,
  unitColour: string,
): void {
  drawing.textBaseline = 'alphabetic'
  // Moves right by each text's width plus 5 before a unit or 7 before the next number, which
  // requires left alignment.
  let at = x
  for (const { value, unit } of parts) {
    at += drawText(drawing, value, at, baseline, { font: `700 ${numberSize}`, colour: numberColour }) + 5
    at += drawText(drawing, unit, at, baseline, { font: '400 12', colour: unitColour }) + 7
  }
}

interface Box {
  x: number
  y: number
  width: number
  height: number
  radius: number
}

export function drawBox(
  drawing: Drawing,
  { x, y, width, height, radius }: Box,
  { fill, edge }: { fill: string; edge?: string },
): void {
  // Without a new path, filling would paint the earlier boxes again in this colour.
  drawing.beginPath()
  drawing.roundRect(x, y, width, height, radius)
  drawing.fillStyle = fill
  drawing.fill()
  if (!edge) return
  drawing.lineWidth = 1
  drawing.strokeStyle = edge
  drawing.stroke()
}
