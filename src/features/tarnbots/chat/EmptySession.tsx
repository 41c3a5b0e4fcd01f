// Shown in the chat with a Tarnbot before the first message.
import { View } from 'react-native'
import { TarnbotAvatar } from '@/features/roster/TarnbotAvatar'
import { GreetingPage } from '@/features/shell/frame/GreetingPage'
import { useT } from '@/i18n'
import type { Tarnbot } from '@/tarn/adapter/workspaceCatalog'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { space } from '@/ui/theme/theme'

/**
 * Takes only the three fields that it draws, so the caller can keep one greeting element while
 * other data of the Tarnbot changes, such as its status. The mascot is passed on as the avatar's
 * icon, and the name goes into the heading.
 */
export function EmptySession({ tarnbot }: { tarnbot: Pick<Tarnbot, 'name' | 'mascot' | 'color'> }) {
  const t = useT()
  return (
    <GreetingPage>
      <View style={{ alignItems: 'center', gap: space.xl }}>
        <TarnbotAvatar icon={tarnbot.mascot} color={tarnbot.color} size={48} />
        <AppText variant="hero" tone="ink" role="heading" style={CENTERED_TEXT}>
          {t('Say hi to {name}', { name: tarnbot.name })}
        </AppText>
      </View>
    </GreetingPage>
  )
}
