// Gives a page that has its navigator's own header what every page says there.
import { HeaderHeightContext } from 'expo-router/react-navigation'
import { type ReactNode, use } from 'react'
import { View } from 'react-native'
import { themedStyles } from '../theme/theme'
import { PageNoticeContext } from './pageNotice'

interface WithPageNoticeProps {
  /** The page begins below its header, not behind it. */
  hasOpaqueHeader?: boolean
  children: ReactNode
}

/** The notice takes its place as if the header were taller. */
export function WithPageNotice({ hasOpaqueHeader = false, children }: WithPageNoticeProps) {
  const styles = useStyles()
  const notice = use(PageNoticeContext)
  const headerHeight = use(HeaderHeightContext) ?? 0
  const renderNotice = (place: object) =>
    notice && <View style={[styles.strip, place, { height: notice.height }]}>{notice.element}</View>
  return (
    <HeaderHeightContext value={hasOpaqueHeader || !notice ? headerHeight : headerHeight + notice.height}>
      {hasOpaqueHeader && renderNotice({})}
      {children}
      {!hasOpaqueHeader && renderNotice({ position: 'absolute', top: headerHeight })}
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
