import { CircleCheck, Download, RefreshCw, TriangleAlert } from 'lucide-react'
import type { ResolvedUiLanguage, Translate } from '#shared/i18n/translate'
import type { UpdateInfo, UpdateState } from '#shared/updates/records'
import type { ToastOptions } from '../widgets/toast-stack'
import type { ToastControls } from '../widgets/toasts'
import { shortVersion, splitReleaseTitle } from './release-title'

export interface UpdateToastActions {
  install(): void
  download(): void
  viewChangelog(): void
  /** Opens the release notes of a version in the window. */
  showReleaseNote(version: string): void
}

const NEWS_AT_START: readonly UpdateState[] = ['available', 'downloading', 'downloaded']

/** Errors are shown for longer than a toast's usual time, because they take longer to read. */
const ERROR_MS = 10_000

/** Shows toasts about the state of the updater. */
export class UpdateToasts {
  readonly #toast: ToastControls
  #last: UpdateInfo | null = null
  /** The toast for the current state. The toast for the next state replaces it. */
  #current: { id: number; state: UpdateState } | null = null
  #ready: number | null = null

  constructor(toast: ToastControls) {
    this.#toast = toast
  }

  follow(update: UpdateInfo, actions: UpdateToastActions, t: Translate, language: ResolvedUiLanguage): void {
    const last = this.#last
    if (update === last) return
    this.#last = update
    if (update.isFirstRunAfterUpdate && !last?.isFirstRunAfterUpdate) {
      this.#welcome(update, actions, t, language)
    }

    const isNews = last ? update.state !== last.state || isHidden(last) : NEWS_AT_START.includes(update.state)
    if (isHidden(update)) {
      this.#dismissCurrent()
    } else if (isNews) {
      this.#dismissCurrent()
      this.#announce(update, actions, t)
    } else if (this.#current?.state === 'downloading' && update.progress !== last?.progress) {
      this.#toast.update(this.#current.id, downloadToast(update, t))
    }
  }

  /**
   * Dismisses the toasts about the current state. Called when the page stops following the updater: nothing
   * else would remove them.
   */
  stop(): void {
    this.#dismissCurrent()
    this.#dismissReady()
    this.#last = null
  }

  #announce(update: UpdateInfo, { download, install }: UpdateToastActions, t: Translate): void {
    const { state, version, error, downloadUrl, updateRequired } = update
    if (state === 'up-to-date') {
      this.#toast.show(t('已是最新版本'), {
        subtitle: t('你正在使用最新版本的 Nuvra'),
        icon: <CircleCheck />,
      })
    }
    // While an update is required, the overlay that covers the window shows the state instead.
    if (updateRequired) return
    if (state === 'checking') {
      this.#show(state, t('正在检查更新'), { icon: <RefreshCw />, closable: false })
    }
    if (state === 'available') {
      this.#show(state, t('发现新版本 {{version}}', { version }), {
        icon: <Download />,
        autoDismiss: false,
        action: { label: t('下载更新'), onClick: download },
      })
    }
    if (state === 'downloading') {
      const { message, ...options } = downloadToast(update, t)
      this.#show(state, message, { ...options, icon: <Download />, closable: false })
    }
    if (state === 'downloaded') {
      this.#dismissReady()
      this.#ready = this.#toast.show(t('{{version}} 已就绪', { version: version || t('新版本') }), {
        subtitle: t('重启即可完成更新'),
        icon: <CircleCheck />,
        closable: false,
        action: { label: t('重启更新'), onClick: install },
      })
    }
    if (state === 'error') {
      this.#toast.show(t('检查更新失败'), {
        subtitle: error ? t(error) : t('请检查你的网络连接'),
        icon: <TriangleAlert />,
        iconVariant: 'warn',
        autoDismissMs: ERROR_MS,
        action: downloadUrl
          ? { label: t('手动下载'), onClick: () => void window.open(downloadUrl) }
          : undefined,
      })
    }
  }

  /**
   * At the first start of a new version: opens its release notes. Shows a toast instead if it has none, or if
   * the next update is already required.
   */
  #welcome(
    update: UpdateInfo,
    { showReleaseNote, viewChangelog }: UpdateToastActions,
    t: Translate,
    language: ResolvedUiLanguage,
  ): void {
    if (update.hasReleaseNote && !update.updateRequired) {
      showReleaseNote(update.installedVersion)
      return
    }
    const { name, summary } = releaseNameOf(update, language)
    this.#toast.show(name ? t('已更新到 {{name}}', { name }) : t('更新完成'), {
      subtitle: summary,
      icon: <CircleCheck />,
      action: { label: t('查看更新内容'), onClick: viewChangelog },
    })
  }

  #show(state: UpdateState, message: string, options: ToastOptions): void {
    this.#current = { id: this.#toast.show(message, options), state }
  }

  #dismissCurrent(): void {
    if (this.#current) this.#toast.dismiss(this.#current.id)
    this.#current = null
  }

  #dismissReady(): void {
    if (this.#ready !== null) this.#toast.dismiss(this.#ready)
    this.#ready = null
  }
}

/** A download in the background is mentioned only when it is finished. */
const isHidden = ({ backgroundDownload, state }: UpdateInfo) => backgroundDownload && state !== 'downloaded'

function downloadToast({ version, progress }: UpdateInfo, t: Translate) {
  const name = version || t('新版本')
  return progress > 0
    ? {
        message: t('正在下载更新'),
        subtitle: `${name} · ${Math.min(100, Math.round(progress))}%`,
        progress,
      }
    : { message: t('正在准备更新…'), subtitle: name, progress }
}

/** Returns the name and the summary of a release. A release without a name is called by its version. */
export function releaseNameOf(
  update: Pick<UpdateInfo, 'releaseTitle' | 'releaseTitleEn' | 'installedVersion'>,
  language: ResolvedUiLanguage,
): { name: string; summary: string } {
  const { name, summary } = splitReleaseTitle(
    (language === 'en' ? update.releaseTitleEn : update.releaseTitle).trim(),
  )
  const version = shortVersion(update.installedVersion)
  return { name: name || (version && `Nuvra ${version}`), summary }
}
