// The package declares another name, and the whole DOM, which the main process has not.
declare module '@mixmark-io/domino' {
  interface PageNode {
    previousSibling: PageNode | null
    nextSibling: PageNode | null
    remove(): void
  }

  export interface PageElement extends PageNode {
    localName: string
    textContent: string
    outerHTML: string
    parentElement: PageElement | null
    getAttribute(name: string): string | null
    setAttribute(name: string, value: string): void
    replaceWith(text: string): void
    closest(selector: string): PageElement | null
    querySelectorAll(selector: string): ArrayLike<PageElement>
  }

  export function createDocument(html: string, isWhole: boolean): { title: string; body: PageElement }
}
