/** Thrown when code of the page can't be loaded. Chromium remembers that, so only a reload can try again. */
export class CodeNotLoaded extends Error {}

/** Wraps a loader for React's `lazy`, so that a failure to load code differs from an error in that code. */
export function loadedCode<Module>(load: () => Promise<Module>): () => Promise<Module> {
  return () =>
    load().catch(error => {
      throw new CodeNotLoaded('A part of the window could not be loaded', { cause: error })
    })
}
