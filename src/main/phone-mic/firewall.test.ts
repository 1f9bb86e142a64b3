/*
 * Checks how the firewall rule for phones is recognised in the output of `netsh` and how it is
 * added. `machine` stands in for Windows: it answers queries from its `hasRule` state and records
 * each script that would ask for administrator rights, so tests can count the questions and read
 * the command.
 */
import { expect, test } from 'vitest'
import { ensureFirewallRule, firewallRuleMatches, type RunTool } from './firewall'

const program = 'C:\\Program Files\\Nuvra\\nuv-runtime.exe'

// Output of `netsh`, written by hand after its documentation, not recorded.
const english = `
Rule Name:                            Nuv Phone Mic
----------------------------------------------------------------------
Enabled:                              Yes
Direction:                            In
Program:                              C:\\Program Files\\Nuvra\\nuv-runtime.exe
Action:                               Allow
Ok.
`.replaceAll('\n', '\r\n')
/**
 * Labels are translated, and the path differs in quotes, slashes and case, so a match can't rely
 * on any of these.
 */
const chinese = `
规则名称：                            NUV PHONE MIC
程序：                                "c:/program files/nuvra/NUV-RUNTIME.exe"
操作：                                允许
`
/**
 * Name and path both occur, but in different rules, separated by a line of mere white space.
 */
const inTwoRules = `Rule Name: Nuv Phone Mic\nProgram: C:\\other.exe\n \t\nRule Name: Other\nProgram: ${program}\n`

test.each([
  ['English', english, true],
  ['Chinese', chinese, true],
  ['name and program of two rules', inTwoRules, false],
  ['no rule', 'No rules match the specified criteria.', false],
])('%s', (_, output, matches) => {
  expect(firewallRuleMatches(output, 'Nuv Phone Mic', program)).toBe(matches)
  expect(firewallRuleMatches(output, 'Nuv Phone Mic', '')).toBe(false)
})

/** Simulates a Windows computer on which the user grants or refuses administrator rights. */
function machine({ hasRule = false, elevation = 0, takesRule = true }) {
  const scripts: string[] = []
  const run: RunTool = async (tool, args) => {
    if (tool === 'cmd.exe') return { code: 0, output: hasRule ? english : '' }
    // The script is the last argument, as Base64 of UTF-16LE text, the form PowerShell takes for
    // encoded commands.
    scripts.push(Buffer.from(args.at(-1)!, 'base64').toString('utf16le'))
    // With `takesRule: false` the tool reports success but no rule appears, which must still count
    // as 'failed'.
    hasRule = elevation === 0 && takesRule
    return { code: elevation, output: '' }
  }
  return { run, scripts }
}

test.each([
  ['present', { hasRule: true }, 0],
  ['added', {}, 1],
  ['denied', { elevation: 1223 }, 1],
  ['failed', { elevation: 1 }, 1],
  ['failed', { takesRule: false }, 1],
])('the firewall rule is %s: %j', async (result, state, questions) => {
  const { run, scripts } = machine(state)
  expect(await ensureFirewallRule(program, run)).toBe(result)
  expect(scripts).toHaveLength(questions)
})

test('the rule lets in only the local network, and a program path cannot add commands', async () => {
  const { run, scripts } = machine({})
  await ensureFirewallRule("C:\\Ann's\\nuv-runtime.exe", run)
  expect(scripts[0]).toContain(
    `program="C:\\Ann''s\\nuv-runtime.exe" protocol=TCP remoteip=localsubnet profile=private,public enable=yes' -Verb RunAs`,
  )
  // A double quote would end the quoted program path, and `cmd.exe` expands percent signs. Such
  // paths fail before any script runs, so the count stays at 1.
  for (const path of ['', 'C:\\a" & calc & ".exe', 'C:\\%TEMP%\\a.exe', 'C:\\a\r\nb']) {
    expect(await ensureFirewallRule(path, run)).toBe('failed')
  }
  expect(scripts).toHaveLength(1)
})
