import { useEffect, useRef } from 'react'
import { drawFrost } from './frost-drawing'
import { buildFrostPattern, FROST_HEIGHT, FROST_LEAST_WIDTH, type FrostPattern } from './frost-pattern'
import './HudFrostOverlay.css'

const SEED = 20_261
const GROWTH_SECONDS = 2.2

let builtPattern: FrostPattern | undefined
const frostPattern = () => (builtPattern ??= buildFrostPattern(SEED))

export interface HudFrostOverlayProps {
  /** Each new value lets the frost on the HUD's pill grow again from the start. */
  cycleKey?: unknown
  active?: boolean
  backingScale?: number
}

export function HudFrostOverlay({ cycleKey, active = true, backingScale = 1 }: HudFrostOverlayProps) {
  const canvasRef = useRef<HTMLCanvasElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new `cycleKey` restarts the frost
  useEffect(() => {
    const canvas = canvasRef.current
    return canvas && active ? growFrost(canvas, backingScale) : undefined
  }, [cycleKey, active, backingScale])
  return <canvas ref={canvasRef} className="hud-frost" aria-hidden />
}

/**
 * Animates the frost once; afterwards it needs no more CPU time. A hidden page, or a user who prefers reduced
 * motion, gets the finished frost at once.
 */
function growFrost(canvas: HTMLCanvasElement, backingScale: number): (() => void) | undefined {
  const context = canvas.getContext('2d')
  if (!context) return
  const scale = Math.min(4, Math.max(2, (devicePixelRatio || 2) * backingScale))
  const isStill = document.hidden || matchMedia('(prefers-reduced-motion: reduce)').matches
  const start = performance.now()
  let seconds = isStill ? GROWTH_SECONDS : 0
  let frame = 0

  function draw() {
    const width = Math.max(FROST_LEAST_WIDTH, canvas.clientWidth)
    const height = Math.max(FROST_HEIGHT, canvas.clientHeight)
    const [pixelWidth, pixelHeight] = [Math.round(width * scale), Math.round(height * scale)]
    if (canvas.width !== pixelWidth) canvas.width = pixelWidth
    if (canvas.height !== pixelHeight) canvas.height = pixelHeight
    drawFrost(context!, frostPattern(), { width, height, scale }, seconds)
  }

  function grow(now: number) {
    seconds = Math.min(GROWTH_SECONDS, Math.max(0, (now - start) / 1000))
    draw()
    if (seconds < GROWTH_SECONDS) frame = requestAnimationFrame(grow)
  }
  function finish() {
    cancelAnimationFrame(frame)
    seconds = GROWTH_SECONDS
    draw()
  }

  // Draws the frost again when the pill's width changes with its text, and once at the start.
  const sizes = new ResizeObserver(draw)
  sizes.observe(canvas)
  document.addEventListener('visibilitychange', finish)
  if (!isStill) frame = requestAnimationFrame(grow)
  return () => {
    cancelAnimationFrame(frame)
    sizes.disconnect()
    document.removeEventListener('visibilitychange', finish)
  }
}
