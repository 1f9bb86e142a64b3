/*
 * Lets the user pick a search service and, for any service but the built-in `nuv`, enter its API
 * key and test it. The choice goes to `settings`, and the select shows the provider from the saved
 * config, so it moves only once the change is saved. Each service has its own draft and stored
 * key, but all share one test result, which `selectSearchProvider` clears on a change.
 */
import { SEARCH_SERVICES } from '#shared/agent/search-services'
import {
  OWN_SEARCH_PROVIDERS,
  type OwnSearchProvider,
  type SearchProviderId,
} from '#shared/settings/vocabulary'
import { useI18n } from '../../base/i18n'
import { Select } from '../../widgets/Select'
import { SettingRow } from '../../widgets/SettingRow'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import type { AgentModelSettings, AgentModelSettingsState } from './model-settings'
import { SecretKeyInput } from './SecretKeyInput'
import { TestRow } from './TestRow'

/** For each search service: the site where users get an API key, and what such a key looks like. */
const KEY_SOURCES: Record<OwnSearchProvider, { site: string; keyPlaceholder: string }> = {
  tavily: { site: 'app.tavily.com', keyPlaceholder: 'tvly-…' },
  brave: { site: 'api-dashboard.search.brave.com', keyPlaceholder: 'BSA…' },
  exa: { site: 'dashboard.exa.ai', keyPlaceholder: 'xxxxxxxx-…' },
}

interface WebSearchGroupProps {
  state: AgentModelSettingsState
  settings: AgentModelSettings
}

/** The settings for the service with which the agent searches the web. */
export function WebSearchGroup({ state, settings }: WebSearchGroupProps) {
  const { t } = useI18n()
  const { config } = state
  // Until the config is loaded this falls back to `nuv`, so the select has a valid value and the
  // key rows stay hidden.
  const provider = config?.search.provider ?? 'nuv'
  // Changes what `nuv` means here. With the user's own model it reads as "not selected", and
  // `selectSearchProvider` refuses it, so picking it leaves the select where it was. Otherwise it
  // is the default that needs no key.
  const hasOwnModel = config?.source === 'byok'
  return (
    <SettingsGroup title={t('网络搜索')}>
      <SettingRow
        label={t('搜索服务')}
        hint={hasOwnModel ? t('自带 Key 时不能用 Nuvra 搜索，需要选一个搜索服务并填写 Key。') : undefined}
      >
        <Select
          ariaLabel={t('搜索服务')}
          value={provider}
          onChange={chosen => settings.selectSearchProvider(chosen as SearchProviderId)}
        >
          <option value="nuv">{hasOwnModel ? t('未选择') : t('Nuvra 默认（无需密钥）')}</option>
          {OWN_SEARCH_PROVIDERS.map(id => (
            <option key={id} value={id}>
              {SEARCH_SERVICES[id].label}
            </option>
          ))}
        </Select>
      </SettingRow>
      {config && provider !== 'nuv' && (
        <SearchKeyRows
          provider={provider}
          configuredMask={config.search.keys[provider].masked}
          isSealable={config.encryptionAvailable}
          {...{ state, settings, hasOwnModel }}
        />
      )}
    </SettingsGroup>
  )
}

/**
 * Takes a provider without `nuv`: the check before the rows are rendered narrows the type, which
 * is what makes the lookups in `keys` and `KEY_SOURCES` complete.
 */
interface SearchKeyRowsProps extends WebSearchGroupProps {
  provider: OwnSearchProvider
  configuredMask: string | null
  /**
   * False when the system can't encrypt. It disables the key field but not the test button.
   */
  isSealable: boolean
  hasOwnModel: boolean
}

/**
 * Drafts are looked up by provider, so a key typed for `tavily` never appears in the field for
 * `exa`. The hint depends on the model's source, because searches fall back to the built-in
 * service only when the user hasn't brought a model.
 */
function SearchKeyRows(props: SearchKeyRowsProps) {
  const { provider, configuredMask, isSealable, hasOwnModel, state, settings } = props
  const { t } = useI18n()
  const { site, keyPlaceholder } = KEY_SOURCES[provider]
  const label = t('{{name}} API Key', { name: SEARCH_SERVICES[provider].label })
  return (
    <>
      <SettingRow
        label={label}
        hint={
          hasOwnModel
            ? t('在 {{site}} 申请。', { site })
            : t('在 {{site}} 申请；未填写时搜索仍走 Nuvra 后端。', { site })
        }
      >
        <SecretKeyInput
          label={label}
          configuredMask={configuredMask}
          draft={state.keys[provider] ?? ''}
          placeholder={keyPlaceholder}
          disabled={!isSealable}
          onDraftChange={key => settings.writeKey(provider, key)}
          onSave={() => void settings.saveKey(provider)}
        />
      </SettingRow>
      <TestRow probe={state.searchProbe} variant="secondary" onTest={() => void settings.testSearch()}>
        {t('测试')}
      </TestRow>
    </>
  )
}
