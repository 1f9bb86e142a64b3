// Lets scripts that the application runs in the frames of outside sites send it messages. Like them, it runs
// in an isolated JavaScript world, which the site can't see.

/**
 * Defines `askShell`, by which the script asks the application.
 *
 * @param {string} channel
 */
export function installFrameHost(channel) {
  const waiting = new Map()
  let lastQuestion = 0

  globalThis.askShell = message =>
    new Promise(resolve => {
      waiting.set(++lastQuestion, resolve)
      const question = { id: lastQuestion, message, url: location.href, isMainFrame: self === top }
      globalThis[channel](JSON.stringify(question))
    })
  globalThis.shellAnswers = (question, answer) => {
    waiting.get(question)?.(answer)
    waiting.delete(question)
  }
}
