/** The browser remembers that it could not load a file: only a new page can try again. */
export class CodeNotLoaded extends Error {}

/** For `lazy`: what fails to load can be told from what fails to work. */
export function loadedCode<Module>(load: () => Promise<Module>): () => Promise<Module> {
  return () =>
    load().catch(error => {
      throw new CodeNotLoaded('A part of the window could not be loaded', { cause: error })
    })
}
