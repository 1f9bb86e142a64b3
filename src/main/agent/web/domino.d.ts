// Types of the package that parses HTML. Its own ones declare another module name, and use the types of the
// DOM, which the main process doesn't have.
declare module '@mixmark-io/domino' {
  interface PageNode {
    nodeType: number
    textContent: string
    parentElement: PageElement | null
    previousSibling: PageNode | null
    nextSibling: PageNode | null
    before(...nodes: PageNode[]): void
    after(...nodes: PageNode[]): void
    replaceWith(...nodes: (PageNode | string)[]): void
    remove(): void
  }

  export interface PageElement extends PageNode {
    localName: string
    innerHTML: string
    outerHTML: string
    childNodes: ArrayLike<PageNode>
    children: ArrayLike<PageElement>
    previousElementSibling: PageElement | null
    nextElementSibling: PageElement | null
    getAttribute(name: string): string | null
    setAttribute(name: string, value: string): void
    removeAttribute(name: string): void
    appendChild(node: PageNode): void
    insertAdjacentHTML(place: 'beforeend' | 'beforebegin' | 'afterend', html: string): void
    closest(selector: string): PageElement | null
    matches(selector: string): boolean
    querySelector(selector: string): PageElement | null
    querySelectorAll(selector: string): ArrayLike<PageElement>
  }

  export function createDocument(
    html: string,
    isWhole: boolean,
  ): { title: string; body: PageElement; createElement(name: string): PageElement }
}
