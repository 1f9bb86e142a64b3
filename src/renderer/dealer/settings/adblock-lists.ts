import type { AdblockListId } from '#shared/settings/vocabulary'

interface FilterList {
  id: AdblockListId
  /** `name`, `description` and the `label` of a group are translation keys. */
  name: string
  description: string
}

/** The filter lists that the user can choose from, by group. The setting stores them in this order. */
export const ADBLOCK_FILTER_LISTS: { label: string; lists: FilterList[] }[] = [
  {
    label: '广告',
    lists: [
      { id: 'easylist', name: 'EasyList', description: '通用广告（西方站为主）' },
      { id: 'easylist-china', name: 'EasyList China', description: '中文站广告（百度 / 京东 / 淘宝）' },
      {
        id: 'qelm-annoyance',
        name: 'QELM 烦恼项',
        description: '中文站烦恼项与顽固广告（AdGuard 中文过滤器）',
      },
    ],
  },
  { label: '追踪', lists: [{ id: 'easyprivacy', name: 'EasyPrivacy', description: '追踪器与分析' }] },
  {
    label: 'Cookie 提示',
    lists: [{ id: 'easylist-cookie', name: 'EasyList Cookie', description: 'Cookie 提示自动拒绝' }],
  },
]
