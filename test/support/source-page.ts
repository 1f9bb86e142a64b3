import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { build, type Rollup } from 'vite'
import { Browser } from '../../platform/desktop/chromium/browser'

/** An empty page of a real browser, without a window, in which one module of the sources was loaded. */
export class SourcePage {
  private constructor(
    private readonly browser: Browser,
    private readonly profileFolder: string,
    private readonly evaluate: (expression: string) => Promise<unknown>,
  ) {}

  static async open(moduleFile: string): Promise<SourcePage> {
    const code = await bundle(moduleFile)
    const profileFolder = await mkdtemp(path.join(tmpdir(), 'nuvra-page-'))
    const browser = Browser.launch({ name: 'nuvra-test', profileFolder, display: null })
    const shell = browser.connection.browser
    const { targetId } = await shell.send('Target.createTarget', { url: 'about:blank' })
    const { sessionId } = await shell.send('Target.attachToTarget', { targetId, flatten: true })
    const page = browser.connection.session(sessionId)
    const evaluate = async (expression: string) => {
      const answer = await page.send('Runtime.evaluate', {
        expression,
        awaitPromise: true,
        returnByValue: true,
      })
      if (answer.exceptionDetails) throw new Error(answer.exceptionDetails.exception?.description)
      return answer.result.value as unknown
    }
    await evaluate(code)
    return new SourcePage(browser, profileFolder, evaluate)
  }

  /** Calls an exported function of the module. Arguments and answer cross as JSON. */
  call(name: string, ...args: unknown[]): Promise<unknown> {
    return this.evaluate(`loadedModule[${JSON.stringify(name)}](...${JSON.stringify(args)})`)
  }

  async close(): Promise<void> {
    await this.browser.close()
    await rm(this.profileFolder, { recursive: true, force: true, maxRetries: 5 })
  }
}

async function bundle(moduleFile: string): Promise<string> {
  const outputs = (await build({
    configFile: false,
    logLevel: 'error',
    build: {
      write: false,
      minify: false,
      lib: { entry: moduleFile, formats: ['iife'], name: 'loadedModule' },
    },
  })) as Rollup.RollupOutput[]
  return outputs[0]!.output[0].code
}
