// Adds the firewall rule that phones need to reach the listener on Windows. The user has to agree to that.
import { execFile } from 'node:child_process'

export const PHONE_MIC_FIREWALL_RULE = 'Nuv Phone Mic'

/** Exit code of the script that requests administrator rights, when the user refuses them. */
const FIREWALL_ELEVATION_DENIED_CODE = 1223
const TOOL_TIMEOUT_MS = 120_000

export interface ToolResult {
  code: number
  output: string
}
export type RunTool = (
  program: string,
  args: string[],
  options?: { windowsVerbatimArguments?: boolean },
) => Promise<ToolResult>

export type FirewallResult = 'present' | 'added' | 'failed' | 'denied'

export async function ensureFirewallRule(
  programPath: string,
  run: RunTool = runTool,
): Promise<FirewallResult> {
  if (await hasFirewallRule(programPath, run)) return 'present'
  const command = buildFirewallRuleCommand(programPath)
  if (!command) return 'failed'
  const { code } = await runElevated(command, run)
  if (code === FIREWALL_ELEVATION_DENIED_CODE) return 'denied'
  return code === 0 && (await hasFirewallRule(programPath, run)) ? 'added' : 'failed'
}

async function hasFirewallRule(programPath: string, run: RunTool): Promise<boolean> {
  // Code page 65001 makes `netsh` print UTF-8.
  const command = `"chcp 65001 >nul & netsh advfirewall firewall show rule name="${PHONE_MIC_FIREWALL_RULE}" verbose"`
  const { output } = await run('cmd.exe', ['/d', '/s', '/c', command], { windowsVerbatimArguments: true })
  return firewallRuleMatches(output, PHONE_MIC_FIREWALL_RULE, programPath)
}

/**
 * Builds the command that adds the rule. `null` if the path is empty or has characters that aren't safe in
 * quotes.
 */
function buildFirewallRuleCommand(programPath: string): string | null {
  if (!programPath || /["%\r\n]/.test(programPath)) return null
  const rule = `name="${PHONE_MIC_FIREWALL_RULE}"`
  return [
    `netsh advfirewall firewall delete rule ${rule}`,
    `netsh advfirewall firewall add rule ${rule} dir=in action=allow program="${programPath}" protocol=TCP remoteip=localsubnet profile=private,public enable=yes`,
  ].join(' & ')
}

function runElevated(command: string, run: RunTool): Promise<ToolResult> {
  const script = [
    "$ErrorActionPreference = 'Stop'",
    'try {',
    `  $p = Start-Process -FilePath 'cmd.exe' -ArgumentList '/c ${command.replaceAll("'", "''")}' -Verb RunAs -Wait -PassThru -WindowStyle Hidden`,
    '  exit $p.ExitCode',
    `} catch { exit ${FIREWALL_ELEVATION_DENIED_CODE} }`,
  ].join('\n')
  const encoded = Buffer.from(script, 'utf16le').toString('base64')
  return run('powershell.exe', [
    '-NoProfile',
    '-NonInteractive',
    '-ExecutionPolicy',
    'Bypass',
    '-EncodedCommand',
    encoded,
  ])
}

/**
 * Whether the output of `netsh` lists a firewall rule with this name and program. The labels are in the
 * user's language, so only the values are compared.
 */
export function firewallRuleMatches(output: string, ruleName: string, programPath: string): boolean {
  const name = ruleName.trim().toLowerCase()
  const program = normalizeFirewallProgram(programPath)
  if (!program) return false
  return output
    .replace(/\r\n?/g, '\n')
    .split(/\n[ \t]*\n/)
    .some(block => {
      const values = block.split('\n').flatMap(line => /[:：](.*)/.exec(line)?.[1]?.trim() || [])
      return (
        values.some(value => value.toLowerCase() === name) &&
        values.some(value => normalizeFirewallProgram(value) === program)
      )
    })
}

function normalizeFirewallProgram(path: string): string {
  return path.trim().replace(/^"/, '').replace(/"$/, '').replaceAll('/', '\\').toLowerCase()
}

const runTool: RunTool = (program, args, options) =>
  new Promise(resolve => {
    const settings = { ...options, windowsHide: true, timeout: TOOL_TIMEOUT_MS, encoding: 'utf8' } as const
    execFile(program, args, settings, (error, output) => {
      const code = error ? (typeof error.code === 'number' ? error.code : 1) : 0
      resolve({ code, output })
    })
  })
