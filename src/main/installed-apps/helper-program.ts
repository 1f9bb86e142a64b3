import { execFile } from 'node:child_process'
import { promisify } from 'node:util'

const MAX_OUTPUT_BYTES = 10 * 1024 * 1024
const SAMPLE_BYTES = 200

/** Runs a tool of the operating system and resolves to its output. */
export async function runHelperProgram(program: string, args: string[]): Promise<string> {
  const { stdout } = await promisify(execFile)(program, args, {
    encoding: 'buffer',
    maxBuffer: MAX_OUTPUT_BYTES,
    windowsHide: true,
  })
  return stdout.toString(looksLikeUtf16(stdout) ? 'utf16le' : 'utf8')
}

/**
 * Whether the output is UTF-16, which some tools print whatever encoding is requested. In Latin text every
 * other byte is zero then.
 */
function looksLikeUtf16(output: Buffer): boolean {
  const sample = output.subarray(0, SAMPLE_BYTES)
  const zeros = sample.filter(byte => byte === 0).length
  return sample.length >= 2 && zeros > sample.length / 4
}
