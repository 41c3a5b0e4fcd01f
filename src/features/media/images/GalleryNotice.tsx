// Why the gallery shows nothing, and what can be done about it.
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { useRemote } from '@/features/connection/useRemote'
import { useT } from '@/i18n'
import { describeMediaError, isSignInNeeded } from '@/tarn/media/mediaErrors'
import { ifRead } from '@/tarn/unread'
import { PillButton } from '@/ui/forms/PillButton'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_CUT_TEXT } from '@/ui/text/centered'
import { space, useColors } from '@/ui/theme/theme'

/**
 * The text is cut after two lines. Buttons are passed as children and appear below it.
 */
export function GalleryNotice({ text, children }: { text: string; children?: ReactNode }) {
  const { muted } = useColors()
  return (
    <View style={WHOLE}>
      <Icon name="images" size={32} color={muted} />
      <AppText tone="inkSecondary" numberOfLines={2} style={CENTERED_CUT_TEXT}>
        {text}
      </AppText>
      {children}
    </View>
  )
}

interface NothingListedProps {
  /**
   * Only its truthiness decides between an empty gallery and a failed load, so any falsy value
   * means that loading went well.
   */
  failure: unknown
  onRetry: () => void
  onCreateNew: () => void
}

/**
 * Chooses between three notices: nothing made yet, sign-in needed, or a description of the error.
 * Only the first offers to create something, the other two offer a retry.
 */
export function NothingListed({ failure, onRetry, onCreateNew }: NothingListedProps) {
  const t = useT()
  if (!failure) {
    return (
      <GalleryNotice text={t('No images or videos yet')}>
        <PillButton label={t('Create one')} onPress={onCreateNew} />
      </GalleryNotice>
    )
  }
  const retry = <PillButton label={t('Retry')} onPress={onRetry} />
  if (isSignInNeeded(failure)) return <SignInNeeded>{retry}</SignInNeeded>
  return <GalleryNotice text={describeMediaError(failure, 'load')}>{retry}</GalleryNotice>
}

/** A company's key signs the computer in for its agents, but not for pictures. */
function SignInNeeded({ children }: { children: ReactNode }) {
  const t = useT()
  // The computer wants a sign-in in any case.
  const { name, contact } = ifRead(useRemote('account.overview').data?.account, null) ?? {}
  // The label may be in either field, in English or in the user's language, so both fields are
  // compared with both texts. While the account is missing, both fields are undefined, nothing
  // matches, and the plain sign-in text is shown.
  const hasKey = [name, contact].some(
    word => word === 'Enterprise API key' || word === t('Enterprise API key'),
  )
  return (
    <GalleryNotice
      text={hasKey ? t('Enterprise API key requires a personal account') : t('Sign in required')}
    >
      {children}
    </GalleryNotice>
  )
}

/**
 * The bottom padding is meant to outweigh the padding on the other sides, which lifts the centered
 * content above the middle.
 */
const WHOLE = {
  flex: 1,
  alignItems: 'center',
  justifyContent: 'center',
  gap: space.lg,
  padding: space.xxl,
  paddingBottom: space.xxxl * 4,
} as const
