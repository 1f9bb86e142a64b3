/** By what an outside site's elements are known, for the filters that name elements to hide. */
export interface PageFeatures {
  classes: string[]
  hrefs: string[]
  ids: string[]
}
