// Gives a page that has its navigator's own header what every page says there.
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { type ReactNode, use } from 'react'
import { View } from 'react-native'
import { themedStyles } from '../theme/theme'
import { PageNoticeContext } from './pageNotice'

interface UnderHeaderProps {
  /** The page begins below its header, not behind it. */
  opaque?: boolean
  children: ReactNode
}

/** The notice takes its place as if the header were taller. */
export function UnderHeader({ opaque = false, children }: UnderHeaderProps) {
  const styles = useStyles()
  const notice = use(PageNoticeContext)
  const header = use(HeaderHeightContext) ?? 0
  const strip = (place: object) =>
    notice && <View style={[styles.strip, place, { height: notice.height }]}>{notice.element}</View>
  return (
    <HeaderHeightContext value={opaque || !notice ? header : header + notice.height}>
      {opaque && strip({})}
      {children}
      {!opaque && strip({ position: 'absolute', top: header })}
    </HeaderHeightContext>
  )
}

const useStyles = themedStyles(() => ({
  strip: {
    left: 0,
    right: 0,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: 24,
    pointerEvents: 'box-none',
  },
}))
