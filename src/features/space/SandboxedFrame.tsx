// Shows an HTML page that an agent has made, isolated from the app. `html` must come from `buildSandboxedAppHtml`.
import { useState } from 'react'
import { ActivityIndicator, View } from 'react-native'
import { useT } from '@/i18n'
import { WebFrame } from '@/platform/webFrame'
import { PageHiddenWhileTypingNotice } from '@/ui/PageHiddenWhileTypingNotice'
import { AppText } from '@/ui/text/AppText'
import { space, themedStyles, useColors } from '@/ui/theme/theme'

interface SandboxedFrameProps {
  html: string
  /** By default, the frame fills the available space. */
  height?: number
}

/**
 * A `height` of 0 counts as none, so the frame then fills the space as well. The loading view
 * comes after the frame and is positioned over it, so the page can load underneath.
 */
export function SandboxedFrame({ html, height }: SandboxedFrameProps) {
  const t = useT()
  const styles = useStyles()
  const { muted } = useColors()
  // Holds the page that loaded last, not just a flag. When `html` changes, the two differ again,
  // so the loading view returns by itself until `onLoad` reports the new page.
  const [loadedHtml, setLoadedHtml] = useState('')
  return (
    <View style={height ? { width: '100%', height } : { flex: 1 }}>
      <WebFrame
        page={{ html }}
        title={t('Preview')}
        scripts
        typingFallback={<PageHiddenWhileTypingNotice />}
        onLoad={() => setLoadedHtml(html)}
      />
      {loadedHtml !== html && (
        <View style={styles.loading}>
          <ActivityIndicator color={muted} />
          <AppText variant="secondary" tone="muted">
            {t('Loading interactive view…')}
          </AppText>
        </View>
      )}
    </View>
  )
}

/**
 * `inset: 0` stretches the loading view over the whole frame, and without pointer events it
 * doesn't catch touches meant for what lies below.
 */
const useStyles = themedStyles(colors => ({
  loading: {
    position: 'absolute',
    inset: 0,
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.md,
    backgroundColor: colors.paper,
    pointerEvents: 'none',
  },
}))
