// Defines the bridge's functions in a page, and replaces some of the browser's, such as `window.open`. Runs
// in the page's own world, before its first script.

/** Defines the functions in the page that the bridge publishes from its own JavaScript world. */
export function installPublishedFunctions() {
  const callbacks = new Map()
  const promises = new Map()
  let lastCallback = 0
  let answer

  const hear = (event, listener) => {
    addEventListener(`shell:${event}`, given => listener(/** @type {CustomEvent} */ (given).detail))
  }

  const call = (name, path, args) => {
    const given = []
    const sent = args.map(value => {
      if (typeof value !== 'function') return { value }
      callbacks.set(`${name}:${++lastCallback}`, value)
      given.push(`${name}:${lastCallback}`)
      return { callback: lastCallback }
    })
    dispatchEvent(new CustomEvent(`shell:call:${name}`, { detail: { path, args: sent } }))
    const { value, error, promise, function: ended } = answer
    answer = undefined
    if (error !== undefined) throw new Error(error)
    if (promise)
      return new Promise((resolve, reject) => promises.set(`${name}:${promise}`, { resolve, reject }))
    if (!ended) return value
    // Return a function that ends the page's subscription to a bridge event and deletes its callbacks.
    return () => {
      dispatchEvent(new CustomEvent(`shell:call:${name}`, { detail: { ended } }))
      for (const callback of given) callbacks.delete(callback)
    }
  }

  const build = (name, shape, path) =>
    Object.freeze(
      Object.fromEntries(
        Object.entries(shape).map(([key, member]) => {
          const memberPath = [...path, key]
          const value =
            member === true ? (...args) => call(name, memberPath, args) : build(name, member, memberPath)
          return [key, value]
        }),
      ),
    )

  hear('publish', ({ name, shape }) => {
    if (!(name in globalThis)) {
      Object.defineProperty(globalThis, name, { value: build(name, shape, []), enumerable: true })
    }
  })
  hear('answer', given => (answer = given))
  hear('callback', ({ name, callback, payload }) => callbacks.get(`${name}:${callback}`)?.(...payload))
  hear('settled', ({ name, promise, value, error }) => {
    const waiting = promises.get(`${name}:${promise}`)
    promises.delete(`${name}:${promise}`)
    if (error === undefined) waiting?.resolve(value)
    else waiting?.reject(new Error(error))
  })
  dispatchEvent(new CustomEvent('shell:page-ready'))
}

/**
 * Replaces `window.open`: the application gets the address, and no window opens. Outside sites can still load
 * an address in place of the page, and open pop-ups with which they keep working, as for a sign-in.
 */
export function installWindowWishes({ mayOpenPopUps = false, mayClose = true } = {}) {
  const { open } = globalThis
  // Disable `window.close`: a site must not close a page that the user has opened.
  if (!mayClose && window === top) globalThis.close = () => {}
  globalThis.open = (address = '', name = '', features = '') => {
    const isHere = /^_(self|top|parent)$/i.test(name)
    if (mayOpenPopUps && (isHere || isPopUp(String(address), features))) {
      return open(address, name, features || 'popup')
    }
    const detail = address ? new URL(address, document.baseURI).href : 'about:blank'
    dispatchEvent(new CustomEvent('shell:window-wanted', { detail }))
    return null
  }
}

/**
 * Delays each alert, confirm and prompt until the application has taken a still image of the page, because
 * the browser's dialog then covers the page.
 */
export function announceQuestions() {
  for (const kind of ['alert', 'confirm', 'prompt']) {
    globalThis[kind] = new Proxy(globalThis[kind], {
      apply(ask, self, question) {
        dispatchEvent(new Event('shell:question'))
        return Reflect.apply(ask, self, question)
      },
    })
  }
}

/**
 * Whether a site will go on working with the new window: it has a size of its own, or is empty until the site
 * loads something in it.
 */
const isPopUp = (address, features) =>
  !/noopener|noreferrer/i.test(features) &&
  (/width|height|popup/i.test(features) || ['', 'about:blank'].includes(address))

/**
 * Lets players load sound of the application's own URL schemes from the page's host: from another origin it
 * would be silent in an audio graph. The page still reads the address that it has set. `fetch` also uses the
 * page's host, since it doesn't know these schemes.
 *
 * @param {{ schemes: string[], mediaAddress: string }} options
 */
export function installMediaAddresses({ schemes, mediaAddress }) {
  const toPlayed = address => {
    const text = String(address)
    return schemes.some(scheme => text.startsWith(`${scheme}://`))
      ? mediaAddress + encodeURIComponent(text)
      : text
  }
  const toWritten = address =>
    address?.startsWith(mediaAddress) ? decodeURIComponent(address.slice(mediaAddress.length)) : address

  const mapProperty = (prototype, name) => {
    const { get, set, ...rest } = /** @type {PropertyDescriptor} */ (
      Object.getOwnPropertyDescriptor(prototype, name)
    )
    Object.defineProperty(prototype, name, {
      ...rest,
      get() {
        return toWritten(get?.call(this))
      },
      set(address) {
        set?.call(this, toPlayed(address))
      },
    })
  }

  for (const prototype of [HTMLMediaElement.prototype, HTMLSourceElement.prototype]) {
    mapProperty(prototype, 'src')
    Object.assign(prototype, {
      setAttribute(name, value) {
        Element.prototype.setAttribute.call(
          this,
          name,
          name.toLowerCase() === 'src' ? toPlayed(value) : value,
        )
      },
      getAttribute(name) {
        return toWritten(Element.prototype.getAttribute.call(this, name))
      },
    })
  }
  mapProperty(HTMLMediaElement.prototype, 'currentSrc')

  const { Audio, fetch } = globalThis
  globalThis.fetch = (target, options) =>
    fetch(target instanceof Request ? target : toPlayed(target), options)
  globalThis.Audio = /** @type {typeof Audio} */ (
    new Proxy(Audio, {
      construct: (target, args) => new target(...args.slice(0, 1).map(toPlayed)),
    })
  )
}
