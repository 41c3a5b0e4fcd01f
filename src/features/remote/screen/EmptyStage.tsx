// Why there is no picture.
import { ActivityIndicator, StyleSheet, View } from 'react-native'
import { useT } from '@/i18n'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { space, VIEWER_COLORS } from '@/ui/theme/theme'
import type { RemoteSessionValue } from '../session/useRemoteSession'
import { StageButton } from '../stage/StageButton'

export function EmptyStage({
  notice: { icon, spinner, text, retry },
  onRetry,
}: {
  notice: RemoteSessionValue['emptyNotice']
  onRetry: () => void
}) {
  const t = useT()
  return (
    <View style={styles.notice}>
      {icon && (
        <View style={styles.icon}>
          <Icon name={icon} size={28} color={VIEWER_COLORS.content} />
        </View>
      )}
      {spinner && <ActivityIndicator aria-hidden color={VIEWER_COLORS.content} />}
      <AppText style={styles.words}>{text}</AppText>
      {retry && <StageButton look="primary" label={t('Retry')} onPress={onRetry} />}
    </View>
  )
}

const styles = StyleSheet.create({
  notice: { alignItems: 'center', gap: space.xl, maxWidth: 320, paddingHorizontal: space.xl },
  icon: { opacity: 0.72 },
  words: { color: VIEWER_COLORS.content, textAlign: 'center' },
})
