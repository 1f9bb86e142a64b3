import type { WebSocket } from 'ws'
import { z } from 'zod'
import type { CloseReason, DownFrame, UpFrame } from '../../phone/protocol'

const id = z.string().min(1).max(200)
const secret = z.base64().length(44)
const text = z.string().max(200)

/** Validates what devices send, because anybody on the network can send anything. */
const upFrameSchema: z.ZodType<UpFrame> = z.discriminatedUnion('type', [
  z.object({
    type: z.literal('pair'),
    code: text,
    device: z.object({
      deviceId: id,
      kind: z.enum(['phone', 'watch']),
      parentDeviceId: id.nullable(),
      name: text,
      model: text,
    }),
  }),
  z.object({ type: z.literal('hello'), deviceId: id, nonce: secret }),
  z.object({ type: z.literal('proof'), proof: secret }),
  z.object({ type: z.literal('status'), available: z.boolean() }),
  z.object({ type: z.literal('start'), captureId: id }),
  z.object({ type: z.literal('stop'), captureId: id }),
  z.object({ type: z.literal('cancel'), captureId: id, reason: z.enum(['background', 'hidden']).optional() }),
  z.object({ type: z.literal('refuse'), captureId: id, code: z.enum(['phone_busy', 'phone_mic_denied']) }),
])

/** Parses a frame; `null` when the message isn't a valid one. */
export function readFrame(message: unknown): UpFrame | null {
  try {
    return upFrameSchema.parse(JSON.parse(String(message)))
  } catch {
    return null
  }
}

export function sendFrame(socket: WebSocket, frame: DownFrame): void {
  if (socket.readyState === socket.OPEN) socket.send(JSON.stringify(frame))
}

export function hangUp(socket: WebSocket, reason: CloseReason): void {
  sendFrame(socket, { type: 'closed', reason })
  socket.close()
}
