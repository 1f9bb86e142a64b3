import { FROST_HEIGHT, type FrostPattern } from './frost-pattern'

export interface FrostArea {
  /** Size of the HUD's pill in CSS pixels. */
  width: number
  height: number
  /** Canvas pixels per CSS pixel. */
  scale: number
}

type Canvas = CanvasRenderingContext2D
type Anchored = { anchor: 'left' | 'right' }

const easeOut = (progress: number) => 1 - (1 - progress) ** 3
const part = (time: number, start: number, duration: number) =>
  Math.min(1, Math.max(0, (time - start) / duration))

/** Draws the frost on the HUD's pill as it looks `time` seconds after it began to grow. */
export function drawFrost(canvas: Canvas, pattern: FrostPattern, area: FrostArea, time: number): void {
  const { width, height, scale } = area
  const stretch = height / FROST_HEIGHT
  const across = ({ anchor }: Anchored, x: number) => (anchor === 'right' ? width + x : x)
  canvas.setTransform(scale, 0, 0, scale, 0, 0)
  canvas.clearRect(0, 0, width, height)

  for (const haze of pattern.haze) {
    const grown = easeOut(part(time, haze.start, haze.duration))
    if (grown === 0) continue
    const opacity = haze.opacity * grown
    canvas.save()
    canvas.translate(across(haze, haze.x), haze.y * stretch)
    canvas.scale(1, (haze.ry * stretch) / haze.rx)
    const cloud = canvas.createRadialGradient(0, 0, 0, 0, 0, haze.rx * (0.4 + 0.6 * grown))
    cloud.addColorStop(0, `rgb(206 228 250 / ${opacity})`)
    cloud.addColorStop(0.55, `rgb(196 220 246 / ${0.34 * opacity})`)
    cloud.addColorStop(1, 'rgb(196 220 246 / 0)')
    canvas.fillStyle = cloud
    canvas.beginPath()
    canvas.arc(0, 0, haze.rx, 0, 2 * Math.PI)
    canvas.fill()
    canvas.restore()
  }

  canvas.lineCap = 'round'
  for (const needle of pattern.needles) {
    const grown = easeOut(part(time, needle.start, needle.duration))
    if (grown === 0) continue
    const { y0, y1, w0, w1, a0, a1 } = needle
    const from = { x: across(needle, needle.x0), y: y0 * stretch }
    const to = {
      x: from.x + (needle.x1 - needle.x0) * grown,
      y: from.y + (y1 - y0) * stretch * grown,
    }
    canvas.beginPath()
    canvas.moveTo(from.x, from.y)
    canvas.lineTo(to.x, to.y)
    canvas.lineWidth = 2.8 * w0
    canvas.strokeStyle = `rgb(190 218 248 / ${0.16 * a0})`
    canvas.stroke()
    const ice = canvas.createLinearGradient(from.x, from.y, to.x, to.y)
    ice.addColorStop(0, `rgb(240 248 255 / ${a0})`)
    ice.addColorStop(1, `rgb(214 233 252 / ${a0 + (a1 - a0) * grown})`)
    canvas.lineWidth = (w0 + w1) / 2
    canvas.strokeStyle = ice
    canvas.stroke()
  }

  for (const tip of pattern.tips) {
    const opacity = tip.opacity * part(time, tip.start, 0.35)
    canvas.fillStyle = `rgb(246 251 255 / ${opacity})`
    canvas.fillRect(across(tip, tip.x) - tip.size / 2, tip.y * stretch - tip.size / 2, tip.size, tip.size)
  }

  for (const grain of pattern.grains) {
    const { size, isSquare } = grain
    const opacity = grain.opacity * (1 - (1 - part(time, grain.start, 0.45)) ** 2)
    const [x, y] = [across(grain, grain.x), grain.y * stretch]
    canvas.fillStyle = `rgb(232 243 255 / ${opacity})`
    if (isSquare) canvas.fillRect(x, y, size, size)
    else {
      canvas.beginPath()
      canvas.arc(x, y, size / 2, 0, 2 * Math.PI)
      canvas.fill()
    }
  }
}
