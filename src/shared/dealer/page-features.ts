/**
 * Classes, links and ids of the elements in an outside site. The content filters look up by them which
 * elements to hide.
 */
export interface PageFeatures {
  classes: string[]
  hrefs: string[]
  ids: string[]
}
