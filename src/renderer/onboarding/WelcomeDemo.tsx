/*
 * Draws a still or moving dictation scene: a note card whose last item is the spoken line, the
 * HUD, and the keys of the user's hotkey below. The flag from useDemoPlays puts data-still on the
 * root once playing stops. The hotkey goes through welcomeKeys, so a combination gets one kbd per
 * key.
 */
import type { CSSProperties } from 'react'
import { useI18n } from '../base/i18n'
import { useSettings } from '../base/settings-draft/settings'
import { OnboardingDemoHud } from './OnboardingDemoHud'
import { useDemoPlays } from './useDemoPlays'
import { welcomeKeys } from './welcome-keys'
import './WelcomeDemo.css'

/** An animation of a dictation: the user's own hotkey is pressed, pressed again, and the text appears. */
export function WelcomeDemo() {
  const { t } = useI18n()
  // With both hotkeys empty, welcomeKeys receives an empty string and returns a single dash.
  const hotkey = useSettings(settings => settings.hotkey || settings.hotkeySecondary)
  const isPlaying = useDemoPlays()
  // Kept in a variable because it is both shown and counted. The spread counts code points, so
  // this text, untranslated, sets --steps to 14.
  const spokenLine = t('下午三点和设计组过一下引导页')
  return (
    <div className="welcome" data-still={!isPlaying || undefined}>
      <div className="welcome__scene" aria-hidden>
        <div className="welcome__card">
          <header>
            <i />
            <i />
            <i />
            <span>{t('周会纪要')}</span>
          </header>
          <h2>{t('本周待办')}</h2>
          <ul>
            <li>{t('首页文案定稿')}</li>
            <li>{t('新版安装包发 Windows 测试')}</li>
            <li>
              <span
                className="welcome__spoken"
                style={{ '--steps': [...spokenLine].length } as CSSProperties}
              >
                {spokenLine}
              </span>
            </li>
          </ul>
        </div>
        <OnboardingDemoHud />
      </div>
      <div className="welcome__keys">
        {welcomeKeys(hotkey, t).map(key => (
          <kbd key={key}>{key}</kbd>
        ))}
      </div>
    </div>
  )
}
