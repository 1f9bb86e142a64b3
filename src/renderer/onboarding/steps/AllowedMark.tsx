import { Check } from 'lucide-react'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'

/** In the place of the button that asks for a permission. */
export function AllowedMark() {
  const { t } = useI18n()
  return (
    <Button size="sm" variant="ghost" className="setup__allowed" disabled>
      <Check aria-hidden />
      {t('已开启')}
    </Button>
  )
}
