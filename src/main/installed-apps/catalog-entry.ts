export interface CatalogEntry {
  /**
   * What the runtime program calls the application in front: the bundle's id on macOS; on Windows the name of the
   * executable file, in lower case; on Linux the class of its windows.
   */
  identifier: string
  name: string
  /** The application's bundle or its executable file; on Linux the file of its icon, empty where there is none. */
  path: string
}
