// Header button in the chats of a hub. Opens the hub's overview.
import { useRouter } from 'expo-router'
import { useT } from '@/i18n'
import { CircleButton } from '@/ui/glass/CircleButton'
import { sizes } from '@/ui/theme/theme'

interface HubOverviewButtonProps {
  hubId: string
  /** True if a chat of the hub is waiting for the user. */
  hasWaitingChat: boolean
}

export function HubOverviewButton({ hubId, hasWaitingChat }: HubOverviewButtonProps) {
  const t = useT()
  const router = useRouter()
  return (
    <CircleButton
      icon="tasks"
      label={t('Overview')}
      size={sizes.touch}
      badge={hasWaitingChat}
      onPress={() => router.push({ pathname: '/hubs/[hubId]', params: { hubId } })}
    />
  )
}
