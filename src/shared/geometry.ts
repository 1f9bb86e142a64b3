/*
 * Zod schemas of a point and a rectangle, with types inferred from them.
 */
import { z } from 'zod'

export const pointSchema = z.object({ x: z.number(), y: z.number() })
export type Point = z.infer<typeof pointSchema>

export const rectangleSchema = pointSchema.extend({ width: z.number(), height: z.number() })
export type Rectangle = z.infer<typeof rectangleSchema>
