export interface CatalogEntry {
  /** The bundle's id on macOS; on Windows the name of the executable file, in lower case. */
  identifier: string
  name: string
  /** The application's bundle or its executable file. */
  path: string
}
