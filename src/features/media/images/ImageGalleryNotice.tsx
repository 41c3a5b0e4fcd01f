// Explains why the gallery is empty, and offers what the user can do about it.
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { useRemote } from '@/features/connection/useRemote'
import { useT } from '@/i18n'
import { describeMediaError, isMediaSignInNeeded } from '@/tarn/media/mediaErrors'
import { valueOr } from '@/tarn/unavailableResponseParts'
import { PillButton } from '@/ui/forms/PillButton'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TRUNCATED_TEXT } from '@/ui/text/centeredTextStyles'
import { space, useColors } from '@/ui/theme/theme'

export function ImageGalleryNotice({ text, children }: { text: string; children?: ReactNode }) {
  const { muted } = useColors()
  return (
    <View style={CONTAINER_STYLE}>
      <Icon name="images" size={32} color={muted} />
      <AppText tone="inkSecondary" numberOfLines={2} style={CENTERED_TRUNCATED_TEXT}>
        {text}
      </AppText>
      {children}
    </View>
  )
}

interface EmptyImageGalleryProps {
  failure: unknown
  onRetry: () => void
  onCreateNew: () => void
}

export function EmptyImageGallery({ failure, onRetry, onCreateNew }: EmptyImageGalleryProps) {
  const t = useT()
  if (!failure) {
    return (
      <ImageGalleryNotice text={t('No images or videos yet')}>
        <PillButton label={t('Create one')} onPress={onCreateNew} />
      </ImageGalleryNotice>
    )
  }
  const retry = <PillButton label={t('Retry')} onPress={onRetry} />
  if (isMediaSignInNeeded(failure)) return <SignInNotice>{retry}</SignInNotice>
  return <ImageGalleryNotice text={describeMediaError(failure, 'load')}>{retry}</ImageGalleryNotice>
}

/**
 * Asks the user to sign in. An enterprise API key isn't enough, because the media service requires a personal account.
 */
function SignInNotice({ children }: { children: ReactNode }) {
  const t = useT()
  // If the account can't be read, the notice asks the user to sign in, which is necessary in any case.
  const { name, contact } = valueOr(useRemote('account.overview').data?.account, null) ?? {}
  const hasKey = [name, contact].some(
    label => label === 'Enterprise API key' || label === t('Enterprise API key'),
  )
  return (
    <ImageGalleryNotice
      text={hasKey ? t('Enterprise API key requires a personal account') : t('Sign in required')}
    >
      {children}
    </ImageGalleryNotice>
  )
}

const CONTAINER_STYLE = {
  flex: 1,
  alignItems: 'center',
  justifyContent: 'center',
  gap: space.lg,
  padding: space.xxl,
  paddingBottom: space.xxxl * 4,
} as const
