// What a Tarnbot's chat shows before anything was said in it.
import { ScrollView, View } from 'react-native'
import { useSessionInsets } from '@/features/shell/frame/sessionLayout'
import { UnlessTyping } from '@/features/shell/frame/UnlessTyping'
import { useT } from '@/i18n'
import type { Tarnbot } from '@/tarn/adapter/records'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centered'
import { space } from '@/ui/theme/theme'
import { TarnbotAvatar } from '../TarnbotAvatar'

export function EmptySession({ tarnbot }: { tarnbot: Pick<Tarnbot, 'name' | 'mascot' | 'color'> }) {
  const t = useT()
  const { top, bottom, settled } = useSessionInsets()
  return (
    <ScrollView
      style={{ opacity: settled ? 1 : 0 }}
      contentContainerStyle={{
        flexGrow: 1,
        justifyContent: 'center',
        paddingTop: top,
        paddingBottom: bottom,
        paddingHorizontal: space.xxl,
      }}
      alwaysBounceVertical
      keyboardDismissMode="interactive"
      keyboardShouldPersistTaps="handled"
      showsVerticalScrollIndicator={false}
    >
      <UnlessTyping>
        <View style={{ alignItems: 'center', gap: space.xl }}>
          <TarnbotAvatar icon={tarnbot.mascot} color={tarnbot.color} size={48} />
          <AppText variant="hero" tone="ink" role="heading" style={CENTERED_TEXT}>
            {t('Say hi to {name}', { name: tarnbot.name })}
          </AppText>
        </View>
      </UnlessTyping>
    </ScrollView>
  )
}
