/*
 * Shows the app's version with the update button, cards with links, and the dialogs that two of
 * the cards open. Which cards appear depends on the build settings, so a build without a website
 * or a support address simply has fewer. The feedback mail is put together only on a click, from
 * the version, the user's address, the browser and recent failures.
 */
import { type ReactNode, useId, useState } from 'react'
import { buildSettings } from '#shared/build-settings'
import { useDesktopApi } from '../../base/BridgeGate'
import { useI18n } from '../../base/i18n'
import { useSnapshot } from '../../base/snapshots'
import { Button } from '../../widgets/Button'
import { ControlHint } from '../../widgets/control-hint'
import { SettingsGroup } from '../../widgets/SettingsGroup'
import { ReleaseNotesDialog } from '../release-notes/ReleaseNotesDialog'
import { feedbackMailUrl } from './feedback-mail'
import { OpenSourceNoticeDialog } from './OpenSourceNoticeDialog'
import { UpdateButton } from './UpdateButton'
import './AboutTab.css'

/**
 * A missing `webOrigin` hides both the website and the changelog card, a missing `supportEmail`
 * the contact card, and a missing `makerName` the footer. The card for open-source notices doesn't
 * depend on them.
 */
const { version, webOrigin, supportEmail, makerName } = buildSettings

export function AboutTab() {
  const { t } = useI18n()
  // Falls back to an empty string, so the mail can also be written when no address is known.
  const email = useSnapshot(({ auth }) => auth.email ?? '')
  // One value for both dialogs, so they can't be open together. The release notes start at the
  // running version.
  const [dialog, setDialog] = useState<'closed' | 'oss' | 'release_notes'>('closed')
  const close = () => setDialog('closed')
  const api = useDesktopApi()
  const writeMail = async () => {
    // The failures are an extra: when they can't be read, the list is empty and the mail still
    // opens.
    const failures = await api.getRecentFailures().catch(() => [])
    // `t` is passed along because the helper is a plain function and can't call the hook itself.
    window.open(feedbackMailUrl(supportEmail, { version, email, browser: navigator, failures }, t))
  }

  return (
    <>
      <section className="about-hero">
        <img src="/icon.png" alt="" width={64} height={64} />
        <div>
          <h3>Nuvra</h3>
          <p className="selectable">
            {t('版本')} {version}
          </p>
        </div>
        <UpdateButton />
      </section>

      <SettingsGroup title={t('相关链接')} cardClassName="settings-group__card--plain">
        <div className="about-links">
          {webOrigin && (
            <LinkCard title={t('官网')} hint={t('Nuvra 是什么。')}>
              <LinkButton url={`${webOrigin}/`}>{t('打开')}</LinkButton>
            </LinkCard>
          )}
          {webOrigin && (
            <LinkCard title={t('更新日志')} hint={t('本版本及历史版本的变更。')}>
              <Button onClick={() => setDialog('release_notes')}>{t('查看')}</Button>
            </LinkCard>
          )}
          <LinkCard title={t('开源软件声明')} hint={t('Nuvra 使用的开源组件与许可证。')}>
            <Button onClick={() => setDialog('oss')}>{t('查看')}</Button>
          </LinkCard>
          {supportEmail && (
            <LinkCard
              title={t('联系我们')}
              hint={t('问题、Bug 反馈与建议：{{email}}', { email: supportEmail })}
            >
              <Button role="link" onClick={writeMail}>
                {t('发邮件')}
              </Button>
            </LinkCard>
          )}
        </div>
      </SettingsGroup>

      {makerName && (
        <p className="about-footer">
          {t('{{maker}} 是一家 AI 产品工作室。', { maker: makerName })}{' '}
          {t('© {{year}} {{maker}} 保留所有权利。', { year: new Date().getFullYear(), maker: makerName })}
        </p>
      )}

      {dialog === 'oss' && <OpenSourceNoticeDialog onClose={close} />}
      {dialog === 'release_notes' && <ReleaseNotesDialog initialVersion={version} onClose={close} />}
    </>
  )
}

/**
 * Lays out one card: the text on one side and its control, given as `children`, on the other.
 */
function LinkCard({ title, hint, children }: { title: string; hint: string; children: ReactNode }) {
  // Passing the id of the title and hint to `ControlHint` links them to the control, which matters
  // because several buttons have the same label. `useId` keeps the ids of the cards apart.
  const textId = useId()
  return (
    <section className="about-link">
      <div id={textId}>
        <h4>{title}</h4>
        <p>{hint}</p>
      </div>
      <ControlHint value={textId}>{children}</ControlHint>
    </section>
  )
}

/** Opens an address in the user's program for it, such as the browser. */
function LinkButton({ url, children }: { url: string; children: string }) {
  // This is a button element that opens an address, so the role makes screen readers announce it
  // as a link.
  return (
    <Button role="link" onClick={() => window.open(url)}>
      {children}
    </Button>
  )
}
