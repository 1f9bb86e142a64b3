// Table of the outside sites that the parallel search can ask.
import { type DealerSourceId, isDealerBrowserSourceId } from '../settings/vocabulary'

/** Whether a site is a chat service or a search engine. Dictated questions are reworded for each kind. */
export type DealerSourceKind = 'ai' | 'search'

interface DealerSite {
  name: string
  kind: DealerSourceKind
  /** Address of the site for a pane. The encoded query is appended if `urlSubmitsQuery` is true. */
  pane: string
  /** False if the address can't carry the query, so that a script has to type it into the page. */
  urlSubmitsQuery: boolean
  /** Address for the user's own browser, if it differs from the one for a pane. */
  browser?: string
}

const search = (name: string, pane: string, browser?: string): DealerSite => ({
  name,
  kind: 'search',
  pane,
  urlSubmitsQuery: true,
  browser,
})
const chat = (name: string, pane: string): DealerSite => ({
  name,
  kind: 'ai',
  pane,
  urlSubmitsQuery: pane.endsWith('='),
})

export const DEALER_SOURCE_REGISTRY: Record<DealerSourceId, DealerSite> = {
  google: search('Google', 'https://www.google.com/webhp?q=', 'https://www.google.com/search?q='),
  chatgpt: chat('ChatGPT', 'https://chatgpt.com/?hints=search&q='),
  perplexity: chat('Perplexity', 'https://www.perplexity.ai/search?q='),
  gemini: chat('Gemini', 'https://gemini.google.com/app'),
  grok: chat('Grok', 'https://grok.com/?q='),
  baidu: search('百度', 'https://m.baidu.com/s?wd=', 'https://www.baidu.com/s?wd='),
  sogou: search('搜狗', 'https://www.sogou.com/web?query='),
  zhihu: search('知乎', 'https://www.zhihu.com/search?type=content&q='),
  yandex: search('Yandex', 'https://yandex.com/search/?text='),
  xiaohongshu: search('小红书', 'https://www.xiaohongshu.com/search_result?keyword='),
  duckduckgo: search('DuckDuckGo', 'https://duckduckgo.com/?q='),
  bilibili: search('哔哩哔哩', 'https://search.bilibili.com/all?keyword='),
  douyin: search('抖音', 'https://www.douyin.com/search/'),
  kimi: chat('Kimi', 'https://www.kimi.com/'),
  doubao: chat('豆包', 'https://www.doubao.com/'),
  qwen: chat('通义千问', 'https://chat.qwen.ai/'),
  deepseek: chat('DeepSeek', 'https://chat.deepseek.com/'),
}

/** Chat services whose pages are much alike: one script types the query into any of them. */
export const GENERIC_CHAT_SOURCES: readonly DealerSourceId[] = ['kimi', 'doubao', 'qwen', 'deepseek']

export function dealerPaneUrl(id: DealerSourceId, query: string): string {
  const { pane, urlSubmitsQuery } = DEALER_SOURCE_REGISTRY[id]
  return urlSubmitsQuery ? pane + encodeURIComponent(query) : pane
}

/** Returns the address for the user's own browser. `null` for a site that opens only in panes. */
export function dealerBrowserUrl(id: DealerSourceId, query: string): string | null {
  const { pane, browser = pane } = DEALER_SOURCE_REGISTRY[id]
  return isDealerBrowserSourceId(id) ? browser + encodeURIComponent(query) : null
}
