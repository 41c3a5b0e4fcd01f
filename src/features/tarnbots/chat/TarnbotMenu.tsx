// Menu in the header of a chat with a Tarnbot.
import { useT } from '@/i18n'
import { GlassMenu } from '@/ui/menus/GlassMenu'

/**
 * Connects three callbacks of the parent to the entries of a menu labelled "More". The component
 * keeps no state and adds no question of its own before onReset or onDelete, so a confirmation has
 * to come from the parent.
 */
interface TarnbotMenuProps {
  onDetails: () => void
  onReset: () => void
  onDelete: () => void
}

export function TarnbotMenu({ onDetails, onReset, onDelete }: TarnbotMenuProps) {
  const t = useT()
  return (
    <GlassMenu
      label={t('More')}
      align="end"
      popoverWidth={208}
      actions={[
        { label: t('View details'), icon: 'info', onPress: onDetails },
        { label: t('Restart'), icon: 'refresh', onPress: onReset },
        {
          label: t({ en: 'Delete assistant', zh: '删除助手' }),
          icon: 'trash',
          destructive: true,
          onPress: onDelete,
        },
      ]}
    />
  )
}
