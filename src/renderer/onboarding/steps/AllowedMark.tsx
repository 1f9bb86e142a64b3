import { Check } from 'lucide-react'
import { useI18n } from '../../base/i18n'
import { Button } from '../../widgets/Button'

/** Shows that a permission is granted, in place of the button that requests it. */
export function AllowedMark() {
  const { t } = useI18n()
  return (
    <Button size="sm" variant="ghost" className="setup__allowed" disabled>
      <Check aria-hidden />
      {t('已开启')}
    </Button>
  )
}
